/*
 * Readings of the ring become a turn about up to three axes, applied to objects, to a region or to
 * separate parts. During a drag, transform keeps a continuous angle, spreads it over the axes and
 * hands the total to applyDelta, which derives the step since the last call. Objects and separate
 * parts are turned from their start by the total, while a region and its normal are turned onward
 * by the step. The module's turn is shared scratch, set anew just before each use.
 */
import { Euler, MathUtils, Quaternion, Vector3 } from 'three';
import { type MovePoint, moveGroups, moveRegion } from '../drag/movePoints';
import { nearestTurn, RingGizmos } from '../drag/ringDrag';
import type { Transformations } from '../transformations';

const AXES = ['x', 'y', 'z'] as const;

const delta = new Vector3();
const turn = new Quaternion();
const part = new Quaternion();
const angles = new Euler();

/** Turns the selection. */
export class RotationGizmos extends RingGizmos {
  /** The dragged angle as a recorded animation takes it, with its whole turns. */
  readonly _animationDimensions = new Vector3();

  constructor(transformations: Transformations) {
    super(transformations, 'rotate');
  }

  override transform(): void {
    const { _parameters, _ruler } = this._transformations;
    const angle = this.readAngle();
    // The ring's reading starts over after a full circle, so whole turns are added to bring it
    // closest to the previous angle: after 350, a reading of 5 becomes 365.
    _parameters._pangle = angle + nearestTurn(_parameters._pangle - angle);
    const radians = -MathUtils.degToRad(this.#roundTurn(_parameters._pangle));
    this.spread(radians, delta);
    _ruler.updateRotationCircle(radians);
    this.applyDelta(delta, undefined, true);
    for (const axis of AXES) {
      // Rounding must not show -90.00000000000001.
      const degrees = Math.round(MathUtils.radToDeg(delta[axis]) * 1e9) / 1e9 + 0;
      // Adding 0 on the line above turns a negative zero into a plain one. This value keeps whole
      // turns, while the dimensions drop them: 450 is shown as 90.
      this._animationDimensions[axis] = degrees;
      this._dimensions[axis] = (degrees % 360) + 0;
    }
    this.announce();
  }

  override applyDelta(total: Vector3, _extra?: Vector3, isDragged = false): void {
    const controller = this._transformations;
    const { _parameters } = controller;
    if (controller._isTutorialMode && isDragged) this.snapToTutorialDimensions(total);
    if (!Number.isFinite(total.x + total.y + total.z)) return;
    // _tdelta holds the total already applied, so the difference must be taken before it is
    // overwritten.
    const step = new Vector3().subVectors(total, _parameters._tdelta);
    _parameters._tdelta.copy(total);
    if (this._individualTransformation) this.applyToRegionIndividual(total, step);
    else if (controller.getSelectionMode() === 'object') this.applyToMesh(total);
    else this.applyToRegion(step);
  }

  snapToTutorialDimensions(total: Vector3): void {
    const missing = this._transformations._tutorialDimensions.clone().addScaledVector(total, -MathUtils.RAD2DEG);
    // Whole turns do not count as a miss. With a target of 90 and a total of -268 degrees, 358 is
    // missing, which becomes -2, and the total snaps to -270 without unwinding.
    for (const axis of AXES) missing[axis] -= nearestTurn(missing[axis]);
    if (missing.length() >= 2 * this._stepSize) return;
    total.addScaledVector(missing, MathUtils.DEG2RAD);
    this.showTutorialAngle(total);
  }

  applyToMesh(total: Vector3): void {
    const { _objects, _matrices, _pivot } = this._transformations._parameters;
    this.#setTurn(total, this._manualTransformationDirection);
    for (const [index, object] of _objects.entries()) {
      // Starting from the stored matrix keeps repeated calls from adding up.
      _matrices[index].decompose(object.position, object.quaternion, object.scale);
      object.quaternion.premultiply(turn);
      object.position.sub(_pivot).applyQuaternion(turn).add(_pivot);
      object.updateMatrix();
      object.updateMatrixWorld();
    }
  }

  applyToRegion(step: Vector3): void {
    const { _regionParameters, _parameters } = this._transformations;
    this.#setTurn(step, this.hasFrame);
    moveRegion(this._transformations, 'current', ({ matrixWorld }): MovePoint => {
      // The pivot is in world coordinates and the points are in the object's own, so the pivot
      // goes through the inverse matrix. The clone is needed because invert changes the matrix in
      // place.
      const pivot = _parameters._pivot.clone().applyMatrix4(matrixWorld.clone().invert());
      return (point) => void point.sub(pivot).applyQuaternion(turn).add(pivot);
    });
    _regionParameters._normal.applyQuaternion(turn).normalize();
  }

  /** From the start each time: a corner that two parts share would go astray with every step. */
  applyToRegionIndividual(total: Vector3, step: Vector3): void {
    const controller = this._transformations;
    turn.setFromEuler(angles.setFromVector3(total));
    moveGroups(controller, 'start', ({ origin }) => (point) => {
      point.sub(origin).applyQuaternion(turn).add(origin);
    });
    // The normal carries over from call to call, unlike the points above, so it takes only the
    // step.
    if (controller.getSelectionMode() === 'region')
      controller._regionParameters._normal.applyEuler(angles.setFromVector3(step)).normalize();
  }

  /** Steps are counted clockwise from where the ring was taken, whichever way it was turned. */
  #roundTurn(angle: number): number {
    // An angle of 725 wraps to 5; if that rounds to 15, the nearest whole turns bring it back to
    // 735. A step that does not divide 360 may round past the full circle, which then counts as 0.
    const rounded = this.roundUp(((angle % 360) + 360) % 360);
    const reached = rounded > 360 ? 0 : rounded;
    return reached + nearestTurn(angle - reached);
  }

  /** About x, then y, then z: the gizmo's own axes or those of the scene. */
  #setTurn(radians: Vector3, alongGizmo: boolean): void {
    const { _xAxis, _yAxis, _zAxis } = this._transformations._gizmoAxisDirections;
    const gizmoAxes = { x: _xAxis, y: _yAxis, z: _zAxis };
    turn.identity();
    for (const axis of AXES) {
      if (radians[axis] === 0) continue;
      const about = alongGizmo ? gizmoAxes[axis] : new Vector3().setComponent(AXES.indexOf(axis), 1);
      // Multiplying on the right gives x times y times z, the same order as the default Euler
      // order used for separate parts.
      turn.multiply(part.setFromAxisAngle(about, radians[axis]));
    }
  }
}
