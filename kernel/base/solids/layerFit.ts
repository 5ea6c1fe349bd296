import { ExtendedTriangle } from 'three-mesh-bvh';
import { squaredDistance, type Triangles, writeNormal } from './triangles';

/** A closed surface, and where its vertices are on a layer at that distance inside: the space between is its wall. */
export interface Wall extends Triangles {
  layer: Float64Array;
  thickness: number;
}

export const FITS = 0;
/** It ends so far beside its triangle that the plane tells nothing. */
export const BESIDE = 1;
export const MISPLACED = 2;
type Fit = typeof FITS | typeof BESIDE | typeof MISPLACED;

export interface JudgedWall extends Wall {
  /** By triangle. */
  fits: Uint8Array;
}

/** In millimetres: a triangle lower than this looks anywhere. */
const SLIVER = 1e-4;
/** The least cosine between a triangle and its copy on the layer: what is turned further passes through its neighbours. */
const SAME_WAY = 0.5;
/** Of the thickness: so much nearer is a vertex whose faces find no common one. */
export const UNEVEN = 0.1;

const outside = new ExtendedTriangle();
const inside = new ExtendedTriangle();
const normal = new Float64Array(3);
const layerNormal = new Float64Array(3);

export function isSliver(
  { positions, triangles }: Triangles,
  triangle: number,
  doubleArea: number,
  height = SLIVER,
): boolean {
  const [a, b, c] = [triangles[triangle * 3], triangles[triangle * 3 + 1], triangles[triangle * 3 + 2]];
  const longest = Math.max(
    squaredDistance(positions, a, b),
    squaredDistance(positions, b, c),
    squaredDistance(positions, c, a),
  );
  return doubleArea * doubleArea <= height * height * longest;
}

/** Whether a side runs the other way on the layer. */
function isTurned({ positions, layer }: Wall, from: number, to: number): boolean {
  let product = 0;
  for (let axis = 0; axis < 3; axis++)
    product +=
      (positions[to * 3 + axis] - positions[from * 3 + axis]) * (layer[to * 3 + axis] - layer[from * 3 + axis]);
  return product <= 0;
}

function depthOf({ positions, layer }: Wall, vertex: number, doubleArea: number): number {
  let depth = 0;
  for (let axis = 0; axis < 3; axis++)
    depth += normal[axis] * (positions[vertex * 3 + axis] - layer[vertex * 3 + axis]);
  return depth / doubleArea;
}

/** The distance between a triangle and its copy on the layer, which may end beside it. */
function measureGap({ positions, layer, triangles }: Wall, triangle: number): number {
  for (const [at, corner] of (['a', 'b', 'c'] as const).entries()) {
    outside[corner].fromArray(positions, triangles[triangle * 3 + at] * 3);
    inside[corner].fromArray(layer, triangles[triangle * 3 + at] * 3);
  }
  outside.needsUpdate = true;
  inside.needsUpdate = true;
  return outside.distanceToTriangle(inside);
}

/**
 * Where a layer has a triangle: it belongs at the thickness from its plane, or further, and looks the same way unless the
 * layer has passed through itself. Runs once for each triangle of large meshes.
 */
export function judgeFit(wall: Wall, triangle: number): Fit {
  const { triangles, layer, thickness } = wall;
  const doubleArea = writeNormal(wall, triangle, normal);
  if (isSliver(wall, triangle, doubleArea)) return FITS;
  const [a, b, c] = [triangles[triangle * 3], triangles[triangle * 3 + 1], triangles[triangle * 3 + 2]];
  const onLayer = { positions: layer, triangles };
  const layerArea = writeNormal(onLayer, triangle, layerNormal);
  if (!isSliver(onLayer, triangle, layerArea)) {
    const product = normal[0] * layerNormal[0] + normal[1] * layerNormal[1] + normal[2] * layerNormal[2];
    if (product < SAME_WAY * doubleArea * layerArea) return MISPLACED;
    if (isTurned(wall, a, b) || isTurned(wall, b, c) || isTurned(wall, c, a)) return MISPLACED;
  }
  const least = thickness * (1 - UNEVEN);
  const depth = Math.min(depthOf(wall, a, doubleArea), depthOf(wall, b, doubleArea), depthOf(wall, c, doubleArea));
  if (depth >= least) return FITS;
  return measureGap(wall, triangle) < least ? MISPLACED : BESIDE;
}
