/*
 * A pull on a handle becomes one factor per axis and a way, the shift that keeps the opposite side
 * still. transform derives both from the sizes at the start of the drag, and applyDelta adjusts
 * them for tutorial, proportion and symmetry before choosing how to apply them. Objects are
 * changed through their position and scale, while regions, separate parts and selections scaled
 * along the gizmo's own axes have their points moved. Factors are totals measured from the start
 * shape, so a later call replaces an earlier one. The module's vectors are scratch space that
 * several methods overwrite.
 */
import { type Matrix4, Vector3 } from 'three';
import { LEAST_LENGTH } from '../../base/numbers';
import { inWorld, type MovePoint, moveGroups, moveObjects, moveRegion } from '../drag/movePoints';
import { TUTORIAL_KEEP } from '../snapping/tutorialSnapping';
import type { Transformations } from '../transformations';
import { type AvailableAxes, HandleSet } from './handleSet';
import type { HandleDirection } from './handleTables';
import { sideVector } from './sideVectors';

export type ScaleMode = 'size' | 'percentage';

const AXES = ['x', 'y', 'z'] as const;
const LARGEST = 1e6;
const NOISE = 1e-6;
const LEAST_SIZE = 0.01;

const size = new Vector3();
const side = new Vector3();
const shift = new Vector3();
const local = new Vector3();
const target = new Vector3();

/** Resizes the selection; the side opposite to the handle stays. */
export class ScaleGizmos extends HandleSet {
  _scaleMode: ScaleMode = 'size';
  /** By how much the drag has scaled along each axis. */
  readonly factors = new Vector3(1, 1, 1);

  constructor(transformations: Transformations) {
    super(transformations, 'scale');
  }

  setMode(mode: ScaleMode): void {
    this._scaleMode = mode;
  }

  override updateDimensions(): void {
    // Sizes are measured anew even during a drag. Percentages go back to 100 only between drags,
    // since transform writes them while one is running.
    if (this._scaleMode === 'size') this._dimensions.copy(this.measureSize());
    else if (!this._transformations._transforming) this._dimensions.setScalar(100);
  }

  /** The size of what is selected, along the axes that the set works in. */
  measureSize(): Vector3 {
    const controller = this._transformations;
    if (this._manualTransformationDirection) return controller.getDirectionalDimensions();
    if (this._localTransformation) return controller.getLocalDimensions();
    // Separate parts have no common size, so zeros stand in for it.
    return this._individualTransformation ? size.set(0, 0, 0) : size.copy(controller._surroundingBox.size());
  }

  override transform(): void {
    const { _selectedGizmo, _parameters, _regionParameters } = this._transformations;
    if (!_selectedGizmo) return;
    const { factors } = this;
    const { direction } = _selectedGizmo;
    const { x: u, y: v } = this.dragOffset();
    const base = this.hasFrame ? _regionParameters._localSize : _parameters._size;
    const isFree = direction === 'XZfree';
    sideVector(direction, side);
    const isDiagonal = side.x !== 0 && side.z !== 0;
    // A handle with an x side follows the horizontal pull alone, even on a diagonal; without one,
    // the vertical pull counts. The sign of the side makes an outward pull positive.
    const pulled = isFree ? u + v : side.x === 0 ? v * (side.y + side.z) : u * side.x;
    // A diagonal handle takes the geometric mean of its two sides: 4 by 9 counts as 6.
    const baseLength = isFree ? base.length() : isDiagonal ? Math.sqrt(base.x * base.z) : Math.abs(side.dot(base));
    const least = this.#findLeast(this._scaleMode === 'size' ? baseLength : 100);
    const length = Math.max(least, this.snap(pulled));
    // For a side of 200, a pull of 50 gives 1.25 when working in sizes and 1.5 when working in
    // percent.
    const factor = Math.max(0, this._scaleMode === 'size' ? 1 + length / baseLength : 1 + length / 100);
    for (const axis of AXES) {
      factors[axis] = isFree || side[axis] !== 0 ? factor : 1;
      const growth = (factors[axis] - 1) * base[axis];
      // Scaling about the centre moves both sides by half the growth, so shifting by that half
      // puts the far side back: -100 to 100 at 1.25 becomes -125 to 125, then -100 to 150.
      // Separate parts differ in size, so they get only the sign here and work out their own half
      // later.
      shift[axis] = isFree ? 0 : this._individualTransformation ? side[axis] : (side[axis] * growth) / 2;
    }
    size.copy(_parameters._size).multiply(factors);
    // Written as a negation so that NaN is turned away too, as when a side of zero length makes
    // the factor infinite or undefined.
    if (!(Math.max(size.x, size.y, size.z) <= LARGEST)) return;
    this.applyDelta(factors, shift, true);
    if (!this.hasFrame) this.drawWay(shift);
    if (this._scaleMode === 'percentage') this._dimensions.copy(factors).multiplyScalar(100);
    this.announce();
  }

  override applyDelta(given: Vector3, way = new Vector3(), isDragged = false): void {
    const controller = this._transformations;
    const isPlain = !this.hasFrame && !this._individualTransformation;
    // This comes before the proportion step, which may replace the snapped factors by a single
    // one.
    if (controller._isTutorialMode && isPlain && isDragged) this.snapToTutorialDimensions(given, way);
    if (this._proportion && !this._individualTransformation) this.handleProportion(given);
    if (!Number.isFinite(given.x + given.y + given.z)) return;
    // Without the way, the centre stays and both sides move. A new vector is used because the
    // caller still draws the way it passed in.
    const kept = this._symmetry ? new Vector3() : way;
    if (this._individualTransformation) this.applyToRegionIndividual(given, kept, isDragged);
    else if (controller.getSelectionMode() === 'object' && !this._manualTransformationDirection) {
      this.applyToMesh(given, kept);
    } else this.applyToRegion(given, kept);
  }

  /** The factor farthest from 1 leads. */
  handleProportion(given: Vector3): void {
    // Factors 1.1, 0.5 and 1 all become 0.5. On a tie, the earlier axis wins.
    const leading = AXES.map((axis) => given[axis]).reduce((a, b) => (Math.abs(b - 1) > Math.abs(a - 1) ? b : a));
    given.setScalar(leading);
  }

  snapToTutorialDimensions(given: Vector3, way: Vector3): void {
    const { _parameters, _tutorialDimensions, _selectedGizmo } = this._transformations;
    const { _size: before } = _parameters;
    for (const axis of AXES) {
      target[axis] = _tutorialDimensions[axis] === TUTORIAL_KEEP ? before[axis] : _tutorialDimensions[axis];
    }
    const reach = Math.max(0.1 * target.distanceTo(_parameters._dimensions), 2 * this._stepSize);
    if (target.distanceTo(size.copy(before).multiply(given)) >= reach) return;
    for (const axis of AXES) {
      const half = (target[axis] - before[axis]) / 2;
      // No factor can give size to a flat axis, so it keeps 1.
      given[axis] = before[axis] === 0 ? 1 : target[axis] / before[axis];
      // The way keeps its direction but takes the snapped length: from 100 to 120 with a way of
      // -9, it becomes -10.
      if (_selectedGizmo?.direction !== 'XZfree') way[axis] = half * way[axis] > 0 ? half : -half;
    }
  }

  /** Objects are scaled about the centre of the selection; the way alone keeps one side in place. */
  applyToMesh(given: Vector3, way: Vector3): void {
    const { _objects, _matrices, _center } = this._transformations._parameters;
    for (const [index, object] of _objects.entries()) {
      _matrices[index].decompose(object.position, object.quaternion, object.scale);
      object.scale.multiply(given);
      // The position is scaled as an offset from the centre, so gaps between objects grow along
      // with the objects.
      object.position.sub(_center).multiply(given).add(_center).add(way);
      object.updateMatrix();
      object.updateMatrixWorld();
    }
  }

  applyToRegion(given: Vector3, way: Vector3): void {
    const controller = this._transformations;
    const scale = this.hasFrame ? this.#scaleAlongAxes(given, way) : this.#scaleAboutOrigin(given, way);
    if (controller.getSelectionMode() === 'region') moveRegion(controller, 'start', scale);
    else moveObjects(controller, 'start', scale);
  }

  applyToRegionIndividual(given: Vector3, way: Vector3, isDragged: boolean): void {
    moveGroups(this._transformations, 'start', ({ start }) => {
      const center = start.getCenter(new Vector3());
      const extent = start.getSize(new Vector3());
      // Dragged values are factors already, whereas other values are sizes or percentages that
      // each part must turn into factors of its own.
      const own = isDragged ? given.clone() : this.#findOwnFactors(given, extent);
      // Half the part's growth, times the sign given in the way. A part of 20 at factor 1.5 grows
      // by 10 and shifts by 5; a way of zero leaves it centred.
      const kept = extent.clone().multiply(own).sub(extent).divideScalar(2).multiply(way);
      return (point) => void point.sub(center).multiply(own).add(center).add(kept);
    });
  }

  protected override isAvailable(direction: HandleDirection, axes: AvailableAxes): boolean {
    if (direction === 'XZfree') return axes.x || axes.y || axes.z;
    // With proportions locked, only the free handle remains.
    return !this._proportion && super.isAvailable(direction, axes);
  }

  /** What makes a part of this extent as large as typed. */
  #findOwnFactors(typed: Vector3, extent: Vector3): Vector3 {
    const own = new Vector3(1, 1, 1);
    for (const axis of AXES) {
      const base = this._scaleMode === 'percentage' ? 100 : extent[axis];
      // A typed zero leaves the axis alone, and so does an extent too small to divide by. Typing
      // 50 for an extent of 20 gives 2.5, or 0.5 in percent.
      if (typed[axis] !== 0 && extent[axis] >= LEAST_LENGTH) own[axis] = typed[axis] / base;
    }
    if (this._proportion) this.handleProportion(own);
    return own;
  }

  /** The farthest inward step that leaves something to pull out again: a fast hand may be past it at once. */
  #findLeast(size: number): number {
    const step = this._stepSize > 0 ? this._stepSize : LEAST_SIZE;
    // For a size of 100 and a step of 30, the limit is -90, which leaves 10. For 90 it is -60,
    // because going to -90 would leave nothing. NOISE keeps a quotient just above 3 from being
    // rounded up to 4.
    return Math.min(0, (1 - Math.ceil(size / step - NOISE)) * step);
  }

  #scaleAboutOrigin(given: Vector3, way: Vector3) {
    const { _localCenter } = this._transformations._regionParameters;
    return ({ matrixWorld }: { matrixWorld: Matrix4 }): MovePoint => {
      const center = _localCenter.clone().applyMatrix4(matrixWorld.clone().invert());
      return (point) => void point.sub(center).multiply(given).add(center).add(way);
    };
  }

  #scaleAlongAxes(given: Vector3, way: Vector3) {
    const { _parameters, _gizmoAxisDirections } = this._transformations;
    const { _xAxis, _yAxis, _zAxis } = _gizmoAxisDirections;
    const center = _parameters._center;
    return ({ matrixWorld }: { matrixWorld: Matrix4 }): MovePoint =>
      inWorld(matrixWorld, (point) => {
        // The offset is split into its parts along the gizmo's axes, scaled there and put together
        // again, so the way is also counted along those axes.
        local.subVectors(point, center);
        const [x, y, z] = [local.dot(_xAxis), local.dot(_yAxis), local.dot(_zAxis)];
        point.copy(center).addScaledVector(_xAxis, x * given.x + way.x);
        point.addScaledVector(_yAxis, y * given.y + way.y).addScaledVector(_zAxis, z * given.z + way.z);
      });
  }
}
