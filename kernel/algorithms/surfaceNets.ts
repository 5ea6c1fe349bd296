import { GrowingNumbers } from '../base/growingNumbers';
import { THREEkv } from '../base/namespace';
import { type LongOperation, runSteps } from '../base/slices';
import type { Band } from '../base/voxels/band';
import type { BitGrid, Dimensions } from '../base/voxels/bitGrid';
import { CUBE_EDGES, castNet, EDGE_TABLE, placeByDistances } from '../base/voxels/nets';

/** A point on the surface would otherwise weigh infinitely much. */
const HEAVIEST = 1e15;

/** One bit for each voxel; all else is known only near the surface, or large grids would take gigabytes. */
interface VoxelGrid {
  dims: Dimensions;
  inside: BitGrid;
  distanceField: Band;
  /** Three numbers for each triangle that the distance field names. */
  colors: Float32Array;
  materials: Float32Array;
}

export type Bounds = readonly [lower: readonly number[], upper: readonly number[]];

export interface Surface {
  vertices: Float64Array;
  /** Quads only. */
  faces: Int32Array;
  materials: Float32Array;
  colors: Float32Array;
}

const sums = new Float64Array(3);

/** Appends the mean over the cell's corners, in which the nearer ones weigh more. */
function appendBlend(
  band: Band,
  values: Float32Array,
  x: number,
  y: number,
  z: number,
  out: GrowingNumbers<Float32Array>,
): void {
  let total = 0;
  sums.fill(0);
  for (let corner = 0; corner < 8; corner++) {
    const cornerX = x + (corner & 1);
    const cornerY = y + ((corner >> 1) & 1);
    const cornerZ = z + (corner >> 2);
    const weight = Math.min(1 / band.distanceAt(cornerX, cornerY, cornerZ), HEAVIEST);
    const triangle = band.triangleAt(cornerX, cornerY, cornerZ);
    for (let part = 0; part < 3; part++) sums[part] += values[triangle * 3 + part] * weight;
    total += weight;
  }
  // Only a cell at a point that was filled in can be far from the surface; it looks like the one before it.
  for (let part = 0; part < 3; part++)
    out.push(total > 0 ? sums[part] / total : (out.at(out.length - 3) ?? values[part]));
}

/** Nothing when the operation was aborted. */
async function computeSurface(
  grid: VoxelGrid,
  [lower, upper]: Bounds = [[0, 0, 0], grid.dims],
  operation: LongOperation = {},
): Promise<Surface | undefined> {
  const [colors, materials] = [new GrowingNumbers(new Float32Array(0)), new GrowingNumbers(new Float32Array(0))];
  const place = SurfaceNets.BLOCK ? undefined : placeByDistances(grid.distanceField);
  const scale = grid.dims.map((count, axis) => (upper[axis] - lower[axis]) / count);
  const steps = castNet(grid.inside, { origin: lower, scale }, (x, y, z, mask, offset) => {
    place?.(x, y, z, mask, offset);
    appendBlend(grid.distanceField, grid.colors, x, y, z, colors);
    appendBlend(grid.distanceField, grid.materials, x, y, z, materials);
  });
  const net = await runSteps(steps, operation);
  return net && { vertices: net.vertices, faces: net.quads, colors: colors.finish(), materials: materials.finish() };
}

export const SurfaceNets = {
  /** Puts every vertex at the lower corner of its cell. */
  BLOCK: false,
  cubeEdges: CUBE_EDGES,
  edgeTable: EDGE_TABLE,
  computeSurface,
};

declare module '../base/namespace' {
  interface KernelMembers {
    SurfaceNets: typeof SurfaceNets;
  }
}

THREEkv.SurfaceNets = SurfaceNets;
