import type { PlainPoint } from '../../kernel/geometry/contracts';
import type { Reply } from '../core/network/RPC';

/** One object of a picture. Matrices are 16 numbers, column by column. */
export interface SnapshotEntry {
  /** x, y, z per point. */
  position: Float64Array | Float32Array;
  matrix: ArrayLike<number>;
  /** The box of its dimensions, in its own space. */
  dimensionsBB: { min: PlainPoint; max: PlainPoint } | null;
}

export interface ProjectionRequest {
  objects: readonly SnapshotEntry[];
  projectionMatrix: ArrayLike<number>;
  matrixWorld: ArrayLike<number>;
}

/** Corners as lists of two or three numbers. */
export interface SnapshotBounds {
  min: number[];
  max: number[];
}

/** The extent in the scene, and the objects back, so that their points need to be copied for the worker only once. */
export interface SnapshotExtent extends SnapshotBounds {
  objects: readonly SnapshotEntry[];
}

type Matrix = ArrayLike<number>;

function multiply(a: Matrix, b: Matrix): Float64Array {
  const product = new Float64Array(16);
  for (let column = 0; column < 4; column++) {
    for (let row = 0; row < 4; row++) {
      for (let k = 0; k < 4; k++) product[column * 4 + row] += a[k * 4 + row] * b[column * 4 + k];
    }
  }
  return product;
}

/** Of a matrix that only turns and moves, as a camera's does. */
function invertPlacement(m: Matrix): Float64Array {
  const inverse = Float64Array.of(m[0], m[4], m[8], 0, m[1], m[5], m[9], 0, m[2], m[6], m[10], 0, 0, 0, 0, 1);
  for (let row = 0; row < 3; row++) {
    inverse[12 + row] = -(m[row * 4] * m[12] + m[row * 4 + 1] * m[13] + m[row * 4 + 2] * m[14]);
  }
  return inverse;
}

const axisOf = (m: Matrix, row: number, x: number, y: number, z: number) =>
  m[row] * x + m[row + 4] * y + m[row + 8] * z + m[row + 12];

/** Runs over every point, and over the corners of the box of dimensions. */
function visitPoints({ position, dimensionsBB }: SnapshotEntry, visit: (x: number, y: number, z: number) => void) {
  for (let at = 0; at < position.length; at += 3) visit(position[at], position[at + 1], position[at + 2]);
  if (!dimensionsBB) return;
  const corners = [dimensionsBB.min, dimensionsBB.max];
  for (const { x } of corners) for (const { y } of corners) for (const { z } of corners) visit(x, y, z);
}

function boundsOf(entries: readonly SnapshotEntry[]): SnapshotBounds {
  const min = [Number.POSITIVE_INFINITY, Number.POSITIVE_INFINITY, Number.POSITIVE_INFINITY];
  const max = min.map((value) => -value);
  for (const entry of entries) {
    visitPoints(entry, (x, y, z) => {
      for (let axis = 0; axis < 3; axis++) {
        const at = axisOf(entry.matrix, axis, x, y, z);
        if (at < min[axis]) min[axis] = at;
        if (at > max[axis]) max[axis] = at;
      }
    });
  }
  return { min, max };
}

/** In the picture, from -1 to 1 both ways. */
function projectedBoundsOf({ objects, projectionMatrix, matrixWorld }: ProjectionRequest): SnapshotBounds {
  const min = [1, 1];
  const max = [-1, -1];
  const view = multiply(projectionMatrix, invertPlacement(matrixWorld));
  for (const entry of objects) {
    const toScreen = multiply(view, entry.matrix);
    let isBefore = false;
    let isBehind = false;
    visitPoints(entry, (x, y, z) => {
      const depth = axisOf(toScreen, 3, x, y, z);
      isBefore ||= depth > 0;
      isBehind ||= depth <= 0;
      if (depth <= 0) return;
      for (let axis = 0; axis < 2; axis++) {
        const at = Math.min(1, Math.max(-1, axisOf(toScreen, axis, x, y, z) / depth));
        if (at < min[axis]) min[axis] = at;
        if (at > max[axis]) max[axis] = at;
      }
    });
    // The camera stands within it.
    if (isBefore && isBehind) return { min: [-1, -1], max: [1, 1] };
  }
  return { min, max };
}

/** False of what lies beside the picture, or behind the camera. */
export const isInPicture = ({ min, max }: SnapshotBounds): boolean =>
  min.every((at) => at < 1) && max.every((at) => at > -1);

/** Arrays of geometries never share their memory with other threads. */
export const pointsOf = (entries: readonly SnapshotEntry[]): ArrayBuffer[] =>
  entries.map(({ position }) => position.buffer as ArrayBuffer);

/** What a picture of objects needs to know of their points; the same in the worker and in the page. */
export const ObjectSnapshotWorker = {
  computeBoundingBox: (objects: readonly SnapshotEntry[], reply: Reply) =>
    reply({ ...boundsOf(objects), objects } satisfies SnapshotExtent, pointsOf(objects)),
  computeProjectionBoundingBox: (request: ProjectionRequest, reply: Reply) => reply(projectedBoundsOf(request)),
};
