/*
 * Flattens a selection by clamping its points between limits along three axes, rather than by
 * scaling them. A drag becomes an amount for each axis and a vector that tells which sides are
 * pressed. From these and a box, either in world axes or in the gizmo's frame, `#flatten` builds a
 * function for single points, which the helpers from `movePoints` apply to objects, regions or
 * separate groups. A negative amount presses a high side inwards and a positive one a low side;
 * when sides move in pairs only its size matters.
 */
import { type Matrix4, Vector3 } from 'three';
import { inWorld, type MovePoint, moveGroups, moveObjects, moveRegion } from '../drag/movePoints';
import { TUTORIAL_KEEP } from '../snapping/tutorialSnapping';
import type { Transformations } from '../transformations';
import { type AvailableAxes, HandleSet } from './handleSet';
import type { HandleDirection } from './handleTables';
import { sideVector } from './sideVectors';

const AXES = ['x', 'y', 'z'] as const;
const WORLD_AXES = [new Vector3(1, 0, 0), new Vector3(0, 1, 0), new Vector3(0, 0, 1)];

const amount = new Vector3();
const side = new Vector3();
const target = new Vector3();

/** What the points are pressed into: a box about its centre, along three axes. */
interface Press {
  size: Vector3;
  center: Vector3;
  /**
   * Matched to the x, y and z of `size` by position, and expected to be of unit length, since
   * places along them are plain dot products.
   */
  axes: readonly Vector3[];
}

/** Presses the selection flat against the sides of its box. */
export class FlattenGizmos extends HandleSet {
  constructor(transformations: Transformations) {
    super(transformations, 'flatten');
  }

  override updateDimensions(): void {
    const controller = this._transformations;
    // During a drag of separate groups the dimensions stay as they were.
    if (controller._transforming && this._individualTransformation) return;
    if (this._manualTransformationDirection) this._dimensions.copy(controller.getDirectionalDimensions());
    else if (this._localTransformation) this._dimensions.copy(controller.getLocalDimensions());
    else this._dimensions.copy(controller._surroundingBox.size());
  }

  override transform(): void {
    const direction = this._transformations._selectedGizmo?.direction;
    const { x: u, y: v } = this.dragOffset();
    if (direction === 'XZfree') {
      side.set(1, 1, 1);
      // The free handle adds both parts of the drag and presses all three axes by the same amount.
      amount.setScalar(u + v);
    } else {
      sideVector(direction, side);
      // The drag has two parts: x takes the first, y and z take the second, and axes the handle
      // doesn't press get none.
      for (const axis of AXES) amount[axis] = side[axis] === 0 ? 0 : axis === 'x' ? u : v;
    }
    this.applyDelta(amount, side, true);
    this._transformations._ruler.updateTransformationLine();
    this.announce();
  }

  override applyDelta(total: Vector3, pressed = new Vector3(), isDragged = false): void {
    const controller = this._transformations;
    const { _parameters, _regionParameters: region, _gizmoAxisDirections: axes } = controller;
    // Changes `total` in place, so it has to run before the amount is stored and used.
    if (controller._isTutorialMode && isDragged) this.snapToTutorialDimensions(total);
    if (!Number.isFinite(total.x + total.y + total.z)) return;
    _parameters._tdelta.copy(total);
    if (this._individualTransformation) {
      this.applyToRegionIndividual(total, pressed);
      return;
    }
    const press: Press = this.hasFrame
      ? { size: region._localSize, center: this.#frameCenter(), axes: [axes._xAxis, axes._yAxis, axes._zAxis] }
      : { size: _parameters._size, center: _parameters._center, axes: WORLD_AXES };
    const flatten = this.#flatten(press, total, pressed);
    if (controller.getSelectionMode() === 'object') {
      moveObjects(controller, 'start', (_, index) => inWorld(_parameters._matrices[index], flatten));
    } else moveRegion(controller, 'start', ({ matrix }) => inWorld(matrix, flatten));
  }

  snapToTutorialDimensions(total: Vector3): void {
    const { _parameters, _tutorialDimensions, _selectedGizmo } = this._transformations;
    const { _dimensions: start } = _parameters;
    const isPaired = this._symmetry || _selectedGizmo?.direction === 'XZfree';
    for (const axis of AXES) {
      const wanted = _tutorialDimensions[axis];
      // The wanted change in size, negative for a shrink, and zero on an axis that is to be kept.
      target[axis] = (wanted === TUTORIAL_KEEP ? start[axis] : wanted) - start[axis];
    }
    // Paired sides both move, so the size changes by twice the amount.
    const reached = total.clone().multiplyScalar(isPaired ? 2 : 1);
    // Going from 10 to 6 the target is -4. A paired drag of -1.9 has reached 3.8, which leaves
    // -0.2; that is within a fifth of the target, so the amount becomes -4 and is then halved to
    // -2.
    const missing = new Vector3(...AXES.map((axis) => target[axis] + Math.abs(reached[axis])));
    if (missing.length() >= Math.max(0.2 * target.length(), 2 * this._stepSize)) return;
    // Keeps the sign of the drag, which tells the side that is being pressed.
    for (const axis of AXES) total[axis] = target[axis] * total[axis] > 0 ? target[axis] : -target[axis];
    if (isPaired) total.multiplyScalar(0.5);
  }

  applyToRegionIndividual(total: Vector3, pressed: Vector3): void {
    moveGroups(this._transformations, 'start', ({ start }, { matrix }) => {
      // Cloned, as `applyMatrix4` works in place. The result is aligned to the world axes, so for
      // a turned object it can be larger than the group itself.
      const box = start.clone().applyMatrix4(matrix as Matrix4);
      const press = { size: box.getSize(new Vector3()), center: box.getCenter(new Vector3()), axes: WORLD_AXES };
      return inWorld(matrix, this.#flatten(press, total, pressed));
    });
  }

  protected override isAvailable(direction: HandleDirection, axes: AvailableAxes): boolean {
    return direction === 'XZfree' || super.isAvailable(direction, axes);
  }

  /** The middle between the bounds along the gizmo's axes, which are measured from its origin. */
  #frameCenter(): Vector3 {
    const { _regionParameters: region, _gizmoAxisDirections: axes } = this._transformations;
    const middle = new Vector3().addVectors(region._localMin, region._localMax).multiplyScalar(0.5);
    // Cloned because `addScaledVector` would otherwise move the region's own centre.
    return region._localCenter
      .clone()
      .addScaledVector(axes._xAxis, middle.x)
      .addScaledVector(axes._yAxis, middle.y)
      .addScaledVector(axes._zAxis, middle.z);
  }

  /**
   * Holds the points between the lowest and the highest place along each axis. A single side can go as far as the
   * opposite one, two that move together meet in the middle.
   */
  #flatten({ size, center, axes }: Press, total: Vector3, pressed: Vector3): MovePoint {
    // A zero vector, the default in `applyDelta`, means that no side was named and counts as all
    // of them.
    const pressesAll = AXES.every((axis) => pressed[axis] !== 0) || pressed.lengthSq() === 0;
    const single = AXES.find((axis) => pressed[axis] !== 0);
    // Before a film comes to this change, its points may lie outside of the box.
    const moved = AXES.filter((axis) => total[axis] !== 0 && (pressesAll || axis === single));
    const limits = moved.map((axis) => {
      const half = size[axis] / 2;
      const isPaired = pressesAll || this._symmetry;
      const way = total[axis];
      // Capped at half the size so that paired sides stop in the middle. For a size of 10 and an
      // amount of -3, a pair holds points within -2 and 2, while a single high side only lowers
      // the upper limit to 2. At -12 the pair ends at 0 and the single side at -5, the opposite
      // one.
      const inner = half - Math.min(Math.abs(way), half);
      const isLow = pressed[axis] < 0;
      return {
        along: axes[AXES.indexOf(axis)],
        low: isPaired ? -inner : isLow && way > 0 ? Math.min(-half + way, half) : Number.NEGATIVE_INFINITY,
        high: isPaired ? inner : !isLow && way < 0 ? Math.max(half + way, -half) : Number.POSITIVE_INFINITY,
      };
    });
    // The limits are worked out once, but `center` is read again for each point and must not
    // change while the points are moved.
    return (point) => {
      for (const { along, low, high } of limits) {
        // Points already between the limits stay put; those beyond are moved along this axis just
        // as far as the limit.
        const place = target.subVectors(point, center).dot(along);
        if (place < low) point.addScaledVector(along, low - place);
        else if (place > high) point.addScaledVector(along, high - place);
      }
    };
  }
}
