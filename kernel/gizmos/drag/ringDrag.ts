import { MathUtils, Vector3 } from 'three';
import type { GizmoAxes } from '../gizmoFrame';
import { HandleSet } from '../handles/handleSet';

/** Rounding noise must not start a turn: angles go up to the next step. */
const NOISE = 1e-6;

const from = new Vector3();
const to = new Vector3();
const ahead = new Vector3();

/** Sets whose handles are rings: a drag along one is an angle about its axis. */
export abstract class RingGizmos extends HandleSet {
  /** The ring's centre and where it was taken, on the plane of the drag. */
  readonly _projectedRotationPivot = new Vector3();
  readonly _projectedStartPoint = new Vector3();

  get ringAxis(): Vector3 {
    const { _selectedGizmo, _gizmoAxisDirections } = this._transformations;
    const letter = _selectedGizmo?.direction[0].toLowerCase() ?? 'y';
    return _gizmoAxisDirections[`_${letter}Axis` as keyof Pick<GizmoAxes, '_xAxis' | '_yAxis' | '_zAxis'>];
  }

  override setRotationPlane(): void {
    if (this._transformations._selectedGizmo) this._planeRotation.copy(this.ringAxis);
  }

  /** Clockwise as the ring's axis shows it, in degrees between -180 and 180. */
  protected readAngle(): number {
    const { _projectedPoint, _projectionPlane } = this._transformations;
    from.subVectors(this._projectedStartPoint, this._projectedRotationPivot).normalize();
    to.subVectors(_projectedPoint, this._projectedRotationPivot).normalize();
    ahead.crossVectors(from, _projectionPlane._normal);
    const angle = MathUtils.radToDeg(Math.acos(MathUtils.clamp(from.dot(to), -1, 1)));
    return ahead.dot(to) < 0 ? -angle : angle;
  }

  protected roundUp(angle: number): number {
    const step = this._stepSize;
    return step > 0 ? Math.ceil(angle / step - NOISE) * step + 0 : angle;
  }

  /** The turn about the ring's own axis, in radians. */
  protected spread(angle: number, out: Vector3): Vector3 {
    const { _selectedGizmo, _projectionPlane } = this._transformations;
    out.copy(_selectedGizmo?.userData.planeNormal ?? out.set(0, 0, 0)).multiplyScalar(angle);
    return this.ringAxis.dot(_projectionPlane._normal) < 0 ? out.negate() : out;
  }

  /** Turns the protractor's hand to the target that a tutorial's step has reached. */
  protected showTutorialAngle({ x, y, z }: Vector3): void {
    this._transformations._ruler.updateRotationCircle(-MathUtils.degToRad(x || y || z));
  }
}
