/*
 * Swells objects or regions by pushing their points along their normals, with a weight that falls
 * to zero at a radius around a centre. transform turns the pointer's way into an amount and a
 * side, and applyDelta picks one of three ways to apply them: to whole objects, to a region, or to
 * each vertex group around its own origin. Each describes its push as centre, radius, facing and a
 * rule for the way, from which #pushPoints makes the function that moves single points. The
 * module's scratch vectors are overwritten from point to point, so nothing may keep a reference to
 * them.
 */
import { Vector3 } from 'three';
import { EPSILON } from '../../base/constants';
import { inWorld, type MovePoint, moveGroups, moveObjects, moveRegion } from '../drag/movePoints';
import type { Transformations } from '../transformations';
import { type AvailableAxes, HandleSet } from './handleSet';
import type { HandleDirection } from './handleTables';
import { sideVector } from './sideVectors';

/**
 * Keeps the division by the radius finite when every measured point lies on the centre.
 */
const LEAST_RADIUS = 0.1;

const amount = new Vector3();
const side = new Vector3();
const normal = new Vector3();
const push = new Vector3();
const start = new Vector3();

/** 1 at the centre and 0 at the rim, level at both. */
const falloff = (share: number) => 1 - 4 * share ** 3 + 3 * share ** 4;

/** How the points of one object are pushed. */
interface Push {
  /**
   * Has to be in the same space as the points that are pushed, since their distance to it is taken
   * directly.
   */
  center: Vector3;
  radius: number;
  /** Points whose normals look away from it stay; zero when all move. */
  facing: Vector3;
  /** Normals of a shape that lies square to the push say nothing, so all count alike. */
  ignoresNormals: boolean;
  /** Turns a normal into the way at full weight, in place. */
  toWay(normal: Vector3): void;
}

/** Swells the selection, most around the origin. */
export class InflateGizmos extends HandleSet {
  constructor(transformations: Transformations) {
    super(transformations, 'inflate');
  }

  override transform(): void {
    const direction = this._transformations._selectedGizmo?.direction;
    const { x: u, y: v } = this.dragOffset();
    sideVector(direction, side);
    // The free handle adds both parts of the drag: an offset of (3, 2) gives (5, 5, 5). Other
    // handles scale their side vector by one part, v where the side has no x and u where it has.
    if (direction === 'XZfree') amount.setScalar(u + v);
    else amount.copy(side).multiplyScalar(side.x === 0 ? v : u);
    this.applyDelta(amount, side, true);
    // Copied after applyDelta, because the tutorial may snap the amount in place and the shown
    // values should match what was applied.
    this._dimensions.copy(amount);
    this._transformations._ruler.updateTransformationLine();
    this.announce();
  }

  /**
   * Without a side, as the defaults allow, facing is zero outside a frame of its own and points
   * are not sorted out by their normals. Individual transformation takes precedence over the
   * selection mode.
   */
  override applyDelta(total: Vector3, towards = new Vector3(), isDragged = false): void {
    const controller = this._transformations;
    if (controller._isTutorialMode && isDragged) this.snapToTutorialDimensions(total);
    // One NaN or infinite part makes the sum non-finite, so such input leaves before a point is
    // moved.
    if (!Number.isFinite(total.x + total.y + total.z)) return;
    if (this._individualTransformation) this.applyToRegionIndividual(total, towards);
    else if (controller.getSelectionMode() === 'object') this.applyToMesh(total, towards);
    else this.applyToRegion(total, towards);
  }

  snapToTutorialDimensions(total: Vector3): void {
    const { _tutorialDimensions: target } = this._transformations;
    // The tolerance is a tenth of the target's length or two steps, whichever is larger. A target
    // of length 30 with a step of 1 catches totals less than 3 away.
    if (target.distanceTo(total) < Math.max(0.1 * target.length(), 2 * this._stepSize)) total.copy(target);
  }

  applyToMesh(total: Vector3, towards: Vector3): void {
    const { _parameters } = this._transformations;
    const length = total.length();
    const { facing, way, center } = this.#readFrame(total, towards);
    const radii = _parameters._objects.map((_, index) => this.#measureRadius(index));
    // One radius serves all objects, so they swell as a single body. The previous reach takes part
    // in the maximum, so the radius does not shrink from call to call while _reach is kept.
    const radius = Math.max(LEAST_RADIUS, _parameters._reach, ...radii);
    _parameters._reach = radius;
    moveObjects(this._transformations, 'start', (object, index) => {
      const move = this.#pushPoints(index, !object.geometry.isMesh(), {
        center,
        radius,
        facing,
        ignoresNormals: this.#isSquare(_parameters._avgVertexNormals[index], facing),
        // The length is read after #lead has changed the normal in place. Each remaining way gets
        // the full length: with a total of (0, 10, 0), the normal (0.6, 0.8, 0) becomes (0, 10,
        // 0). A remainder near zero gets 0, or rounding noise would be stretched to full size.
        toWay: (given) => void this.#lead(given, way).setLength(given.length() < EPSILON ? 0 : length),
      });
      return inWorld(_parameters._matrices[index], move);
    });
  }

  applyToRegion(total: Vector3, towards: Vector3): void {
    const { _regionParameters, _parameters } = this._transformations;
    const length = total.length();
    const { facing, way, center } = this.#readFrame(total, towards);
    moveRegion(this._transformations, 'start', (object) => {
      const index = _parameters._objects.indexOf(object);
      const move = this.#pushPoints(index, !object.geometry.isMesh(), {
        center,
        radius: this.#measureRadius(index, _regionParameters._verticesToTransform),
        facing,
        ignoresNormals: this.#isSquare(_regionParameters._normal, facing),
        // Unlike for whole objects, a tilted normal goes less far here: a total of (0, 10, 0) and
        // the normal (0.6, 0.8, 0) give (0, 8, 0).
        toWay: (given) => void this.#lead(given, way).multiplyScalar(length),
      });
      return inWorld(object.matrix, move);
    });
  }

  applyToRegionIndividual(total: Vector3, towards: Vector3): void {
    const { _regionParameters, _parameters } = this._transformations;
    const isFree = towards.lengthSq() === 0 || this._symmetry;
    const way = isFree ? total.clone() : total.clone().multiply(towards);
    moveGroups(this._transformations, 'start', ({ origin, vertexGroup }, object) => {
      const index = _parameters._objects.indexOf(object);
      const center = origin.clone().applyMatrix4(object.matrix);
      const move = this.#pushPoints(index, !object.geometry.isMesh(), {
        center,
        radius: this.#measureRadius(index, vertexGroup, center),
        facing: towards,
        ignoresNormals: this.#isSquare(_regionParameters._normal, towards),
        toWay(given) {
          // The sign has to come from the way alone. Towards (-1, 0, 0) with a total of (5, 0, 0)
          // makes the way (-5, 0, 0); a normal of (-1, 0, 0) would turn that round without the
          // absolute value.
          if (!isFree) given.set(Math.abs(given.x), Math.abs(given.y), Math.abs(given.z));
          given.multiply(way);
        },
      });
      return inWorld(object.matrix, move);
    });
  }

  /**
   * The free handle swells along all axes, so it stays on offer even when x or z is unavailable.
   */
  protected override isAvailable(direction: HandleDirection, axes: AvailableAxes): boolean {
    return direction === 'XZfree' || super.isAvailable(direction, axes);
  }

  #readFrame(total: Vector3, towards: Vector3) {
    const { _gizmoAxisDirections, _regionParameters, _origin } = this._transformations;
    const center = this._manualTransformationDirection ? _regionParameters._localCenter : _origin;
    // These are the live axis vectors, not copies, so callers may read but must not change them.
    if (this.hasFrame) return { facing: _gizmoAxisDirections._yAxis, way: _gizmoAxisDirections._yAxis, center };
    return { facing: towards, way: total.clone().normalize(), center };
  }

  /** Leaves of a normal what goes the way: in a frame of its own one direction, else some of the scene's axes. */
  #lead(given: Vector3, way: Vector3): Vector3 {
    return this.hasFrame ? given.projectOnVector(way) : given.multiply(way);
  }

  /**
   * A flat sheet with average normal (0, 1, 0), pushed along (1, 0, 0), is square to the push. A
   * closed shape whose normals cancel out averages near zero and is judged point by point instead.
   */
  #isSquare(average: Vector3, facing: Vector3): boolean {
    if (this._symmetry || facing.lengthSq() === 0 || average.length() < EPSILON) return false;
    return Math.abs(average.dot(facing)) < EPSILON;
  }

  /**
   * Without ids every vertex of the object counts. Squared distances are compared and the root is
   * taken once at the end.
   */
  #measureRadius(index: number, ids?: readonly number[], center = this._transformations._origin): number {
    const { _positions, _matrices } = this._transformations._parameters;
    const positions = _positions[index];
    let farthest = LEAST_RADIUS ** 2;
    for (let place = 0; place < (ids?.length ?? positions.length / 3); place++) {
      start.fromArray(positions, (ids?.[place] ?? place) * 3).applyMatrix4(_matrices[index]);
      farthest = Math.max(farthest, start.distanceToSquared(center));
    }
    return Math.sqrt(farthest);
  }

  /** Points of sketches have no side of their own: they follow the handle. A normal is never level to the last bit. */
  #pushPoints(index: number, isSketch: boolean, { center, radius, facing, ignoresNormals, toWay }: Push): MovePoint {
    const normals = this._transformations._parameters._vertexNormals[index];
    return (point, vertex) => {
      const share = point.distanceTo(center) / radius;
      // The falloff climbs again past the rim, to 17 at a share of 2, so points outside must be
      // left alone here.
      if (share >= 1) return;
      if (isSketch) normal.copy(facing);
      else normal.fromArray(normals, vertex * 3);
      if (!this._symmetry && normal.dot(facing) < -EPSILON) return;
      if (ignoresNormals) normal.copy(facing);
      toWay(normal);
      // Halfway to the rim the weight is 1 - 0.5 + 0.1875 = 0.6875, so a full way of 10 moves the
      // point by 6.875.
      point.add(push.copy(normal).multiplyScalar(falloff(share)));
    };
  }
}
