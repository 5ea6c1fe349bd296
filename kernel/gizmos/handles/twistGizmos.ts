/*
 * The ring's angle becomes a twist in which a point turns by a share of the total, given by its
 * distance from the origin along one axis. transform and typed values meet in applyDelta, which
 * picks the axis and has #wind build the function that moves a point. Each call starts from the
 * start shape, so the angle is always a total. The module's vectors are scratch space, refilled
 * for each use.
 */
import { Euler, MathUtils, Vector3 } from 'three';
import { inWorld, type MovePoint, moveGroups, moveObjects, moveRegion } from '../drag/movePoints';
import { RingGizmos } from '../drag/ringDrag';
import type { Transformations } from '../transformations';
import type { Axis } from './bendingPlanes';

const AXES = ['x', 'y', 'z'] as const;
const LEAST_ANGLE = 1e-4;

const angles = new Vector3();
const turn = new Euler();
const middle = new Vector3();

/** Turns the selection's layers against each other: the farther from the origin, the more. */
export class TwistGizmos extends RingGizmos {
  constructor(transformations: Transformations) {
    super(transformations, 'twist');
  }

  override transform(): void {
    const radians = -MathUtils.degToRad(this.roundUp(this.readAngle()));
    this.spread(radians, angles);
    this._transformations._ruler.updateRotationCircle(radians);
    this.applyDelta(angles, undefined, true);
    for (const axis of AXES) this._dimensions[axis] = Math.round(MathUtils.radToDeg(angles[axis]) * 1e9) / 1e9 + 0;
    this.announce();
  }

  override applyDelta(total: Vector3, _extra?: Vector3, isDragged = false): void {
    const controller = this._transformations;
    const { _parameters, _origin } = controller;
    if (controller._isTutorialMode && isDragged) this.snapToTutorialDimensions(total);
    if (!Number.isFinite(total.x + total.y + total.z)) return;
    _parameters._tdelta.copy(total);
    // Each axis starts from the same shape, so the last one decides.
    const axis = AXES.findLast((candidate) => Math.abs(total[candidate]) > LEAST_ANGLE);
    // Built for the selection as a whole; separate parts ignore it and build their own from their
    // origin and size, so a missing result stops only the other two cases.
    const wind = this.#wind(total, axis, _origin, _parameters._size);
    if (this._individualTransformation) {
      moveGroups(controller, 'start', ({ origin, start }) =>
        this.#wind(total, axis, origin, start.getSize(new Vector3())),
      );
    } else if (!wind) return;
    else if (controller.getSelectionMode() === 'object') {
      moveObjects(controller, 'start', (_, index) => inWorld(_parameters._matrices[index], wind));
    } else moveRegion(controller, 'start', ({ matrix }) => inWorld(matrix, wind));
  }

  snapToTutorialDimensions(total: Vector3): void {
    const { _tutorialDimensions: target } = this._transformations;
    // The target is in degrees and the total in radians, so a copy is converted and the total is
    // left untouched unless it snaps.
    if (target.distanceTo(total.clone().multiplyScalar(MathUtils.RAD2DEG)) >= 2 * this._stepSize) return;
    total.copy(target).multiplyScalar(MathUtils.DEG2RAD);
    this.showTutorialAngle(total);
  }

  /** Undefined where there is no length to twist along. */
  #wind(total: Vector3, axis: Axis | undefined, origin: Vector3, size: Vector3): MovePoint | undefined {
    // With no angle left, points still pass through a function that does nothing, which lets a
    // drag back to zero restore the start shape.
    if (!axis) return () => {};
    const length = size[axis];
    if (length === 0) return undefined;
    return (point) => {
      // With a length of 10 and a total of 90 degrees, a point 5 from the origin turns by 45, and
      // one at -5 by -45.
      const share = (point[axis] - origin[axis]) / length;
      // The centre of the turn is level with the point on the axis through the origin, so the
      // point circles that axis.
      middle.copy(origin)[axis] = point[axis];
      turn.set(total.x * share, total.y * share, total.z * share);
      point.sub(middle).applyEuler(turn).add(middle);
    };
  }
}
