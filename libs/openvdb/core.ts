import { runAtOnce } from '../../kernel/base/slices';
import { healWhole, readForeign } from '../../kernel/base/solids/healing';
import { asOneMesh, boxOf } from '../../kernel/base/solids/triangles';
import { measureBand } from '../../kernel/base/voxels/band';
import { advanceOutside, fillPinches, floodOutside } from '../../kernel/base/voxels/flood';
import { findCrossedEdges, type Lattice, toLattice } from '../../kernel/base/voxels/lattice';
import { castNet, placeByDistances, splitQuads } from '../../kernel/base/voxels/nets';

export interface VolumeMesh {
  vertices: Float32Array;
  triangles: Uint32Array;
}

/** Free grid points on every side, so that the outside hangs together. */
const MARGIN = 2;
/** The flood keeps this many voxels off the surface, and so passes no crack narrower than one. */
const FLOOD_RADIUS = 0.5;
/** From where the flood stopped, a point in an inner corner is one step along each axis away. */
const LAST_STEPS = 3;

function layLattice(box: Float64Array, step: number): Lattice {
  const origin = [0, 1, 2].map((axis) => (Math.floor(box[axis] / step) - MARGIN) * step);
  const count = (axis: number) => Math.ceil((box[axis + 3] - origin[axis]) / step) + MARGIN + 1;
  return { origin, step, dims: [count(0), count(1), count(2)] };
}

/** The closed outer surface of whatever the triangles enclose; none when they enclose nothing. */
export function remeshVolume({ vertices, triangles }: VolumeMesh, voxelSize: number): VolumeMesh {
  const { solid, walls } = healWhole(readForeign(vertices, triangles));
  const healed = walls ? asOneMesh(solid, walls) : solid;
  if (healed.triangles.length === 0) return { vertices: new Float32Array(0), triangles: new Uint32Array(0) };
  if (!(voxelSize > 0 && Number.isFinite(voxelSize))) throw new Error(`A voxel cannot have the size ${voxelSize}.`);
  const lattice = layLattice(boxOf(healed.positions), voxelSize);
  const mesh = toLattice(healed, lattice);
  const band = runAtOnce(measureBand(mesh, lattice.dims));
  const crossed = runAtOnce(findCrossedEdges(mesh, lattice.dims));
  const near = band.findPointsWithin(FLOOD_RADIUS);
  const outside = runAtOnce(floodOutside(crossed, near));
  for (let step = 0; step < LAST_STEPS; step++) advanceOutside(outside, crossed, near);
  const inside = runAtOnce(fillPinches(outside.invert(), crossed));
  const frame = { origin: lattice.origin, scale: [voxelSize, voxelSize, voxelSize] };
  const net = runAtOnce(castNet(inside, frame, placeByDistances(band)));
  return { vertices: new Float32Array(net.vertices), triangles: splitQuads(net) };
}
