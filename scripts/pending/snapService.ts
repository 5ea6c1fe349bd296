/*
 * Fits a group of objects into the workspace: it measures their common box, shrinks the group if
 * an axis is too long, then shifts it inside. The same matrices are applied to each object, so
 * their arrangement is kept. The answer is how far the group's centre on the floor moved.
 */
import { Matrix4, Vector3 } from 'three';
import type { SceneObject } from '../../kernel/geometry/contracts';
import { Services } from '../core/services';
import { standIn } from './standIn';

/** Keeps objects inside the workspace. */
interface PendingSnap {
  /** Moves objects back in, shrinks them where they are larger than the workspace, and answers by how much they moved. */
  adjustObjectPositionToGridSize(objects: SceneObject | readonly SceneObject[], extra?: unknown): Vector3 | false;
}

declare module '../core/services' {
  interface ServiceMap {
    snapService: PendingSnap;
  }
}

/**
 * An overshoot of 0.01 or less counts as inside, so rounding does not cause a correction.
 */
const TOLERANCE = 0.01;
const AXES = ['y', 'x', 'z'] as const;

function apply(correction: Matrix4, objects: readonly SceneObject[]): void {
  for (const object of objects) {
    // Position, rotation or scale may have changed since the matrix was last composed; without
    // this, the old matrix would overwrite them.
    object.updateMatrix();
    const { position, scale } = object;
    // Premultiplying applies the correction after the object's own transform. Decomposing writes
    // the result back, so a later `updateMatrix` keeps it.
    object.matrix.premultiply(correction).decompose(position, object.quaternion, scale);
    object.updateMatrixWorld();
  }
}

function adjustObjectPositionToGridSize(given: SceneObject | readonly SceneObject[]): Vector3 {
  const objects = 'uuid' in given ? [given] : [...given];
  const { mainService, threejsService } = Services;
  const grid = mainService.getGrid();
  // A size of 200 spans -100 to 100, or 0 to 200 when set from the origin; y starts at 0 either
  // way.
  const low = grid.setFromOrigin ? 0 : -grid.size / 2;
  const bounds = { x: [low, low + grid.size], y: [0, grid.size], z: [low, low + grid.size] };
  const measure = () => threejsService.getObjectsContainerBox(objects);

  let box = measure();
  const center = box.getCenter(new Vector3()).setY(0);
  const size = box.getSize(new Vector3());
  const tooBig = AXES.filter((axis) => size[axis] > grid.size + TOLERANCE);
  const correction = new Matrix4();
  if (tooBig.length > 0) {
    // One factor keeps the proportions: a longest side of 400 in a grid of 200 gives 0.5. Scaling
    // about the origin also moves the box, hence the second measurement.
    const factor = grid.size / Math.max(size.x, size.y, size.z);
    correction.makeScale(factor, factor, factor);
    apply(correction, objects);
    box = measure();
  }
  const shift = new Vector3();
  for (const axis of AXES) {
    const [start, end] = bounds[axis];
    // An x or z axis that was too long is centred: bounds of -100 to 100 and a shrunken box from
    // 20 to 220 give (0 - 240) / 2 = -120.
    if (axis !== 'y' && tooBig.includes(axis)) shift[axis] = (start + end - box.min[axis] - box.max[axis]) / 2;
    else if (box.min[axis] < start - TOLERANCE) shift[axis] = start - box.min[axis];
    else if (box.max[axis] > end + TOLERANCE) shift[axis] = end - box.max[axis];
  }
  // A shrunken group must go on even with a zero shift, because the holder still needs its update.
  if (tooBig.length === 0 && shift.lengthSq() === 0) return shift;
  const move = new Matrix4().makeTranslation(shift);
  apply(move, objects);
  mainService.updateHolder();
  // The shift is applied after the scale: a centre at x = 40, a factor of 0.5 and a shift of 10
  // give 30 - 40 = -10. The centre's y is 0, so the y answer is the shift alone.
  return center.clone().applyMatrix4(correction.premultiply(move)).sub(center);
}

Services.addFactory('snapService', () => standIn<PendingSnap>('snapService', { adjustObjectPositionToGridSize }));
