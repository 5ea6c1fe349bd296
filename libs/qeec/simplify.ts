import { MeshoptSimplifier, type SimplifierFlags } from 'meshoptimizer';
import { areaOf, enclosedVolume } from '../../kernel/base/solids/enclosed';
import { boxOf, isClosed, largestExtent } from '../../kernel/base/solids/triangles';
import { PointTable } from '../../kernel/base/weld';
import type { TriangleMessage } from '../native/geometry';
import { readIndex } from '../native/geometry';
import { bytesOf, readArray } from '../native/messages';
import type { SimplifierInput } from './messages';
import { makeRounding } from './rounding';
import { collapseKeepingTopology } from './topologyCollapse';
import { unfold } from './unfolding';

/** By how much one stage thins the mesh: stages are what progress is told from. */
const STAGE_FACTOR = 4;
/** For callers to whom only the number of triangles counts. */
const ANY_MOVE = 1e9;
/**
 * How far a thin solid may give way, in volumes for each unit of its surface, and for the root of the wanted share: its
 * length says little about what it can spare.
 */
const GIVE_OF_THIN = 1.7;

interface Triangles {
  positions: Float32Array;
  index: Uint32Array;
}

export const startSimplifier = (): Promise<void> => MeshoptSimplifier.ready;

/** Joins corners at one place, since only triangles with common corners have edges to collapse. */
function weld({ vertices, faceIndices, bytesPerIndex }: TriangleMessage): Triangles {
  const source = readArray(Float32Array, vertices);
  const corners = faceIndices.length > 0 ? readIndex(faceIndices, bytesPerIndex) : undefined;
  // Without an index, some six triangles share each corner.
  const cells = new PointTable(source.length / (corners ? 3 : 18));
  const toCell = makeRounding(source);
  const sourceToPoint = new Uint32Array(source.length / 3);
  const positions = new Float32Array(source.length);
  for (let vertex = 0; vertex < sourceToPoint.length; vertex++) {
    const at = vertex * 3;
    const known = cells.size;
    const point = cells.add(toCell(source[at]), toCell(source[at + 1]), toCell(source[at + 2]));
    if (point === known) for (let axis = 0; axis < 3; axis++) positions[point * 3 + axis] = source[at + axis];
    sourceToPoint[vertex] = point;
  }
  const count = corners?.length ?? sourceToPoint.length;
  const index = new Uint32Array(count - (count % 3));
  let kept = 0;
  for (let corner = 0; corner < index.length; corner += 3) {
    const a = sourceToPoint[corners ? corners[corner] : corner];
    const b = sourceToPoint[corners ? corners[corner + 1] : corner + 1];
    const c = sourceToPoint[corners ? corners[corner + 2] : corner + 2];
    if (a === b || b === c || c === a) continue;
    index[kept++] = a;
    index[kept++] = b;
    index[kept++] = c;
  }
  return { positions: positions.slice(0, cells.size * 3), index: index.slice(0, kept) };
}

/** In the units of the mesh. */
function findLargestMove({ positions, index }: Triangles, { largestMove }: SimplifierInput): number {
  const size = largestExtent(boxOf(positions));
  if (!largestMove) return ANY_MOVE * size;
  const mesh = { positions: Float64Array.from(positions), triangles: index };
  const thickness = Math.abs(enclosedVolume(mesh)) / areaOf(mesh);
  return Math.min(largestMove * size, GIVE_OF_THIN * Math.sqrt(largestMove) * (thickness || Number.POSITIVE_INFINITY));
}

function collapse({ positions, index }: Triangles, target: number, largestMove: number, input: SimplifierInput) {
  const flags: SimplifierFlags[] = ['ErrorAbsolute', ...(input.preserveBoundary ? (['LockBorder'] as const) : [])];
  if (!input.optimalPlacement) {
    return MeshoptSimplifier.simplify(index, positions, 3, target * 3, largestMove, flags)[0];
  }
  const [attributes, weights]: [Float32Array, number[]] = [new Float32Array(0), []];
  const update = MeshoptSimplifier.simplifyWithUpdate;
  const [count] = update(index, positions, 3, attributes, 0, weights, null, target * 3, largestMove, flags);
  return index.slice(0, count);
}

/** Leaves out the vertices that no triangle uses any more. */
function compact({ positions, index }: Triangles): Triangles {
  const oldToNew = new Int32Array(positions.length / 3).fill(-1);
  const kept = new Float32Array(positions.length);
  let count = 0;
  const renumbered = index.map((vertex) => {
    if (oldToNew[vertex] < 0) {
      kept.set(positions.subarray(vertex * 3, vertex * 3 + 3), count * 3);
      oldToNew[vertex] = count++;
    }
    return oldToNew[vertex];
  });
  return { positions: kept.slice(0, count * 3), index: renumbered };
}

const pack = ({ positions, index }: Triangles): TriangleMessage => ({
  vertices: bytesOf(positions),
  faceIndices: bytesOf(index),
  bytesPerIndex: 4,
});

/** Corners that the index keeps apart, as along the seams of a picture, stay apart. */
const takeAsIndexed = ({ vertices, faceIndices, bytesPerIndex }: TriangleMessage): Triangles => ({
  positions: readArray(Float32Array, vertices),
  index: Uint32Array.from(readIndex(faceIndices, bytesPerIndex)),
});

/** The index with one vertex for each place: along the seams of a picture several lie at one. */
function closeSeams(positions: Float32Array, ...indices: readonly Uint32Array[]): Uint32Array[] {
  const places = new PointTable(positions.length / 3);
  const firstOfPlace: number[] = [];
  const toFirst = new Uint32Array(positions.length / 3);
  for (let vertex = 0; vertex < toFirst.length; vertex++) {
    const place = places.add(positions[vertex * 3], positions[vertex * 3 + 1], positions[vertex * 3 + 2]);
    toFirst[vertex] = firstOfPlace[place] ??= vertex;
  }
  return indices.map((index) => index.map((vertex) => toFirst[vertex]));
}

/** Thins the mesh to the wanted number of triangles, telling on the way how many are left. */
export function simplify(input: SimplifierInput, report: (triangles: number) => void): TriangleMessage {
  const isIndexed = input.mesh.faceIndices.length > 0;
  const mesh = input.preserveTopology && isIndexed ? takeAsIndexed(input.mesh) : weld(input.mesh);
  // Some ways to collapse write into the mesh.
  const wholeIndex = mesh.index.slice();
  const wanted = Math.max(0, Math.floor(input.targetSimplices));
  const largestMove = findLargestMove(mesh, input);
  if (input.preserveTopology && !isIndexed)
    return pack(compact(collapseKeepingTopology(mesh, wanted, { ...input, largestMove }, report)));
  for (let left = mesh.index.length / 3; left > wanted; ) {
    mesh.index = collapse(mesh, Math.max(wanted, Math.ceil(left / STAGE_FACTOR)), largestMove, input);
    const reached = mesh.index.length / 3;
    report(reached);
    if (reached === left) break;
    left = reached;
  }
  if (!input.normalCheck || isClosed(mesh.index)) return pack(compact(mesh));
  const [thinned, whole] = input.preserveTopology
    ? closeSeams(mesh.positions, mesh.index, wholeIndex)
    : [mesh.index, wholeIndex];
  const isTorn = !isClosed(thinned) && isClosed(whole);
  return pack(isTorn ? unfold({ ...mesh, index: thinned }) : compact(mesh));
}
