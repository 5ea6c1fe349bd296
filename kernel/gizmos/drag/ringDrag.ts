import { MathUtils, Vector3 } from 'three';
import type { ViewCamera } from '../../scene/viewCamera';
import type { GizmoAxes } from '../gizmoFrame';
import { HandleSet } from '../handles/handleSet';

/** Rounding noise must not start a turn: angles go up to the next step. */
const NOISE = 1e-6;
/** The sine of 10°: a ring that is seen flatter is turned by the pointer's way along it. */
const EDGE_ON = 0.17;

const sight = new Vector3();
const radius = new Vector3();
const from = new Vector3();
const to = new Vector3();
const ahead = new Vector3();

/** The direction in which the camera sees a point. */
function lookAt(point: Vector3, camera: ViewCamera, out: Vector3): Vector3 {
  if (!camera.inPerspectiveMode) return camera.getWorldDirection(out);
  return out.subVectors(point, camera.position).normalize();
}

/** What has to be added to an angle for the nearest one that differs by whole turns. */
export const nearestTurn = (degrees: number): number => 360 * Math.round(degrees / 360);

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

  /** Moves a point under the pointer into the plane of the ring: where it shows from the ring's middle counts. */
  projectPointer(point: Vector3, camera: ViewCamera): void {
    const { _projectionPlane: plane } = this._transformations;
    const middle = this._projectedRotationPivot;
    const depth = lookAt(middle, camera, sight).dot(plane._normal);
    if (Math.abs(depth) < EDGE_ON) {
      plane.projectPoint(point);
      return;
    }
    const fall = lookAt(point, camera, sight).dot(plane._normal);
    radius.subVectors(point, middle);
    // Multiplied by the fall, which is nothing at the plane's horizon: the direction is the same.
    point.copy(radius).multiplyScalar(fall).addScaledVector(sight, -radius.dot(plane._normal));
    point.multiplyScalar(Math.sign(depth)).add(middle);
  }

  /** Clockwise as the ring's axis shows it, in degrees between -180 and 180. */
  protected readAngle(): number {
    const { _projectedPoint, _projectionPlane } = this._transformations;
    from.subVectors(this._projectedStartPoint, this._projectedRotationPivot).normalize();
    to.subVectors(_projectedPoint, this._projectedRotationPivot).normalize();
    ahead.crossVectors(from, _projectionPlane._normal);
    return MathUtils.radToDeg(Math.atan2(ahead.dot(to), from.dot(to)));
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
    this._transformations._ruler.updateRotationCircle(x || y || z);
  }
}
