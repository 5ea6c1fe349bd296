/*
 * Bends objects or picked regions by turning their points further the higher they lie above a
 * pivot. A drag is read as angles, possibly snapped to a tutorial's target, and turned into a
 * function that moves one point in world space; the helpers from `movePoints` then run it over the
 * selection. The bending plane decides which axis counts as height and which two the bend can lean
 * towards. Both ways of bending divide by the height, so selections without any are left alone
 * before that.
 */
import { MathUtils, Vector3 } from 'three';
import { inWorld, type MovePoint, moveGroups, moveObjects, moveRegion } from '../drag/movePoints';
import { tintTutorialCube } from '../snapping/tutorialSnapping';
import type { Transformations } from '../transformations';
import { type Axis, planeAxes } from './bendingPlanes';
import { HandleSet } from './handleSet';

const bend = new Vector3();
/**
 * Scratch space that the point functions overwrite for each point, so nothing may hold on to these
 * vectors between points.
 */
const slice = new Vector3();
const swung = new Vector3();

/** Bends the selection along one axis, by angles in degrees towards the other two. */
export class BendGizmos extends HandleSet {
  constructor(transformations: Transformations) {
    super(transformations, 'bend', 'xz');
  }

  /**
   * Chooses how whole objects bend: laid on a circle when on, slice by slice when off. Regions and
   * individual groups are bent by slices either way.
   */
  setDynamicOrigin(on: boolean): void {
    this._dynamicOrigin = on;
  }

  override transform(): void {
    this.readWay(bend);
    if (this._transformations._selectedGizmo?.direction === 'XZfree') bend.setY(0);
    else this.limitToHandle(bend);
    // Snapping writes into `bend` itself, so this has to come before the line and the dimensions
    // are taken from it.
    this.applyDelta(bend, undefined, true);
    this.drawWay(bend);
    this._dimensions.copy(bend);
    this.announce();
  }

  override applyDelta(total: Vector3, _extra?: Vector3, isDragged = false): void {
    const controller = this._transformations;
    const { _parameters, _origin } = controller;
    if (controller._isTutorialMode && isDragged) this.snapToTutorialDimensions(total);
    // One sum is enough to test all three, as NaN or an infinity in any of them leaves it
    // non-finite.
    if (!Number.isFinite(total.x + total.y + total.z)) return;
    const { height } = planeAxes(this._bendingPlane);
    if (this._individualTransformation) this.applyToRegionIndividual(total);
    else if (controller.getSelectionMode() === 'object') {
      // All objects share the height of the whole selection, so they bend as one piece.
      const length = _parameters._size[height];
      if (length === 0) return;
      const move = this._dynamicOrigin ? this.#layOnCircle(total, length) : this.#turnSlices(total, _origin, length);
      moveObjects(controller, 'start', (_, index) => inWorld(_parameters._matrices[index], move));
    } else {
      moveRegion(controller, 'start', (object) => {
        // Here each object is measured by itself. In three.js the bounding box is null until it
        // has been computed; such an object counts as having no height and its points stay where
        // they are.
        const box = object.geometry.boundingBox;
        const length = box ? (box.max[height] - box.min[height]) * object.scale[height] : 0;
        return length === 0 ? () => {} : inWorld(object.matrix, this.#turnSlices(total, _origin, length));
      });
    }
  }

  snapToTutorialDimensions(total: Vector3): void {
    const { _tutorialDimensions: target, _parameters, _selectedGizmo } = this._transformations;
    // Within a tenth of the way from the starting dimensions to the target, but at least two
    // steps. From 0 to 90 with a step of 1 the reach is 9, so 82 snaps to 90.
    const reach = Math.max(0.1 * target.distanceTo(_parameters._dimensions), 2 * this._stepSize);
    const isNear = target.distanceTo(total) < reach;
    if (isNear) total.copy(target);
    if (_selectedGizmo?.direction === 'XZfree') tintTutorialCube(isNear);
  }

  applyToRegionIndividual(total: Vector3): void {
    const { height } = planeAxes(this._bendingPlane);
    moveGroups(this._transformations, 'start', ({ start, origin }, { matrix }) => {
      const length = start.max[height] - start.min[height];
      if (length === 0) return undefined;
      // The origin is cloned because `applyMatrix4` would change the group's own vector.
      return inWorld(matrix, this.#turnSlices(total, origin.clone().applyMatrix4(matrix), length));
    });
  }

  /** Each slice turns about its own middle, which swings about the pivot by half the angle. */
  #turnSlices(total: Vector3, pivot: Vector3, length: number): MovePoint {
    const { height, within } = planeAxes(this._bendingPlane);
    return (point) => {
      slice.copy(pivot)[height] = point[height];
      // With 90 degrees over a height of 10, a point 5 above the pivot turns by 45 degrees. The
      // middle of its slice swings by 22.5, from (0, 5) to about (1.91, 4.62) across and up.
      const share = MathUtils.degToRad(point[height] - pivot[height]) / length;
      swung.copy(slice);
      for (const axis of within) {
        if (total[axis] === 0) continue;
        const half = (total[axis] * share) / 2;
        const [cos, sin] = [Math.cos(half), Math.sin(half)];
        turnTowards(swung, pivot, axis, height, cos, sin);
        // The double-angle formulas give the cosine and sine of the full angle from those of the
        // half.
        turnTowards(point, slice, axis, height, cos * cos - sin * sin, 2 * sin * cos);
      }
      // So far the point has only turned within its slice; this carries it along with the slice's
      // middle.
      point.add(swung).sub(slice);
    };
  }

  /** The line through the pivot becomes an arc and keeps its length. */
  #layOnCircle(total: Vector3, length: number): MovePoint {
    const { height, within } = planeAxes(this._bendingPlane);
    const pivot = this._transformations._origin;
    const center = pivot.clone();
    // An angle of zero would ask for a circle of infinite radius.
    const bent = within.filter((axis) => total[axis] !== 0);
    // The arc keeps the length, so the radius is length over angle: 10 at 90 degrees gives about
    // 6.37, and the top of the line ends at (6.37, 6.37).
    for (const axis of bent) center[axis] += length / MathUtils.degToRad(total[axis]);
    return (point) => {
      // Taken before the loop, which overwrites the height.
      const share = (point[height] - center[height]) / length;
      for (const axis of bent) {
        const angle = -MathUtils.degToRad(total[axis] * share);
        const radius = point[axis] - center[axis];
        point[axis] = center[axis] + Math.cos(angle) * radius;
        point[height] = center[height] + Math.sin(angle) * radius;
      }
    };
  }
}

/** Turns a point so that the height's positive side goes towards the axis' positive side. */
function turnTowards(point: Vector3, center: Vector3, axis: Axis, height: Axis, cos: number, sin: number): void {
  // Both offsets are read first, since the assignments below replace the coordinates they come
  // from.
  const across = point[axis] - center[axis];
  const up = point[height] - center[height];
  point[axis] = center[axis] + across * cos + up * sin;
  point[height] = center[height] + up * cos - across * sin;
}
