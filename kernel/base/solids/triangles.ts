import { extendArray } from '../arrays';

export interface Triangles {
  /** x, y, z for each vertex. */
  positions: Float64Array;
  /** Three vertices for each triangle, counter-clockwise seen from outside. */
  triangles: Uint32Array;
}

export interface TracedTriangles extends Triangles {
  /** For each triangle the one that it is a piece of, among those that the work began with. */
  sources: Uint32Array;
}

/** A corner is a place in the list of triangles; it also stands for the side that leads from it to the next. */
export const nextCorner = (corner: number): number => (corner % 3 === 2 ? corner - 2 : corner + 1);
export const previousCorner = (corner: number): number => (corner % 3 === 0 ? corner + 2 : corner - 1);
export const triangleOf = (corner: number): number => (corner / 3) | 0;

/** Throws on what no algorithm can work with. */
export function checkNumbers({ positions, triangles }: Triangles): void {
  if (positions.length % 3 !== 0 || triangles.length % 3 !== 0) {
    throw new Error('The lists of a mesh must hold three numbers for each vertex and for each triangle.');
  }
  for (let at = 0; at < positions.length; at++) {
    if (!Number.isFinite(positions[at])) throw new Error(`The vertex ${triangleOf(at)} of a mesh has no finite place.`);
  }
  for (let at = 0; at < triangles.length; at++) {
    if (triangles[at] * 3 >= positions.length)
      throw new Error(`A mesh names the vertex ${triangles[at]}, which it lacks.`);
  }
}

/** The sides at each edge as a ring: every side names another at its edge, a lone one itself. */
export function ringSides(triangles: Uint32Array): Int32Array {
  const vertexAmount = triangles.reduce((highest, vertex) => Math.max(highest, vertex), 0) + 1;
  // The sides whose edges have the same lower end are chained, the last one first: that takes no table of edges.
  const lastSides = new Int32Array(vertexAmount).fill(-1);
  const earlierSides = new Int32Array(triangles.length);
  for (let side = 0; side < triangles.length; side++) {
    const lowerEnd = Math.min(triangles[side], triangles[nextCorner(side)]);
    earlierSides[side] = lastSides[lowerEnd];
    lastSides[lowerEnd] = side;
  }
  const ring = new Int32Array(triangles.length);
  /** By the upper end of an edge: the side that was met there last, and the lower end for which. */
  const metSides = new Int32Array(vertexAmount);
  const metFor = new Int32Array(vertexAmount).fill(-1);
  for (let lowerEnd = 0; lowerEnd < vertexAmount; lowerEnd++) {
    for (let side = lastSides[lowerEnd]; side >= 0; side = earlierSides[side]) {
      const upperEnd = Math.max(triangles[side], triangles[nextCorner(side)]);
      const met = metFor[upperEnd] === lowerEnd ? metSides[upperEnd] : side;
      ring[side] = met === side ? side : ring[met];
      ring[met] = side;
      metSides[upperEnd] = side;
      metFor[upperEnd] = lowerEnd;
    }
  }
  return ring;
}

/** For each side the one that runs against it; nothing unless every edge has exactly these two. */
export function pairSides(triangles: Uint32Array): Int32Array | undefined {
  const ring = ringSides(triangles);
  const isPaired = ring.every((other, side) => ring[other] === side && triangles[other] !== triangles[side]);
  return isPaired ? ring : undefined;
}

export const isClosed = (triangles: Uint32Array): boolean => pairSides(triangles) !== undefined;

export function sideBySide(first: TracedTriangles, second: TracedTriangles): TracedTriangles {
  const shifted = second.triangles.map((vertex) => vertex + first.positions.length / 3);
  return {
    positions: extendArray(first.positions, second.positions),
    triangles: extendArray(first.triangles, shifted),
    sources: extendArray(first.sources, second.sources),
  };
}

export function asOneMesh(...meshes: readonly Triangles[]): Triangles {
  const lengthOf = (list: keyof Triangles) => meshes.reduce((sum, mesh) => sum + mesh[list].length, 0);
  const positions = new Float64Array(lengthOf('positions'));
  const triangles = new Uint32Array(lengthOf('triangles'));
  let [vertices, corners] = [0, 0];
  for (const mesh of meshes) {
    positions.set(mesh.positions, vertices * 3);
    for (const vertex of mesh.triangles) triangles[corners++] = vertex + vertices;
    vertices += mesh.positions.length / 3;
  }
  return { positions, triangles };
}

/** Whether two corners of the triangle are one. */
export function isEmpty({ triangles }: Triangles, triangle: number): boolean {
  const [a, b, c] = [triangles[triangle * 3], triangles[triangle * 3 + 1], triangles[triangle * 3 + 2]];
  return a === b || b === c || c === a;
}

/** Writes the triangle's normal, as long as twice its area, and answers that length. */
export function writeNormal({ positions, triangles }: Triangles, triangle: number, normal: Float64Array): number {
  const a = triangles[triangle * 3] * 3;
  const b = triangles[triangle * 3 + 1] * 3;
  const c = triangles[triangle * 3 + 2] * 3;
  const ux = positions[b] - positions[a];
  const uy = positions[b + 1] - positions[a + 1];
  const uz = positions[b + 2] - positions[a + 2];
  const vx = positions[c] - positions[a];
  const vy = positions[c + 1] - positions[a + 1];
  const vz = positions[c + 2] - positions[a + 2];
  normal[0] = uy * vz - uz * vy;
  normal[1] = uz * vx - ux * vz;
  normal[2] = ux * vy - uy * vx;
  return Math.sqrt(normal[0] * normal[0] + normal[1] * normal[1] + normal[2] * normal[2]);
}

export function squaredDistance(positions: Float64Array, from: number, to: number): number {
  const x = positions[to * 3] - positions[from * 3];
  const y = positions[to * 3 + 1] - positions[from * 3 + 1];
  const z = positions[to * 3 + 2] - positions[from * 3 + 2];
  return x * x + y * y + z * z;
}

/** Writes the lowest x, y, z of the triangle, then the highest. */
export function writeBox({ positions, triangles }: Triangles, triangle: number, box: Float64Array): void {
  for (let axis = 0; axis < 3; axis++) {
    const a = positions[triangles[triangle * 3] * 3 + axis];
    const b = positions[triangles[triangle * 3 + 1] * 3 + axis];
    const c = positions[triangles[triangle * 3 + 2] * 3 + axis];
    box[axis] = Math.min(a, b, c);
    box[axis + 3] = Math.max(a, b, c);
  }
}

/** The lowest x, y, z of all points, then the highest. */
export function boxOf(positions: ArrayLike<number>): Float64Array {
  const box = Float64Array.of(Infinity, Infinity, Infinity, -Infinity, -Infinity, -Infinity);
  for (let at = 0; at < positions.length; at++) {
    const axis = at % 3;
    if (positions[at] < box[axis]) box[axis] = positions[at];
    if (positions[at] > box[axis + 3]) box[axis + 3] = positions[at];
  }
  return box;
}

export const largestExtent = (box: Float64Array): number => Math.max(box[3] - box[0], box[4] - box[1], box[5] - box[2]);

export function boxesMeet(first: Float64Array, second: Float64Array, margin: number): boolean {
  for (let axis = 0; axis < 3; axis++) {
    if (first[axis] > second[axis + 3] + margin || second[axis] > first[axis + 3] + margin) return false;
  }
  return true;
}

export function turnTriangle(triangles: Uint32Array, triangle: number): void {
  const second = triangles[triangle * 3 + 1];
  triangles[triangle * 3 + 1] = triangles[triangle * 3 + 2];
  triangles[triangle * 3 + 2] = second;
}

/** The named triangles with the vertices that they use. */
function takeTriangles(mesh: TracedTriangles, taken: Uint32Array): TracedTriangles {
  const oldToNewVertex = new Int32Array(mesh.positions.length / 3).fill(-1);
  const positions = new Float64Array(Math.min(mesh.positions.length, taken.length * 9));
  const triangles = new Uint32Array(taken.length * 3);
  let vertices = 0;
  for (let corner = 0; corner < triangles.length; corner++) {
    const old = mesh.triangles[taken[triangleOf(corner)] * 3 + (corner % 3)];
    if (oldToNewVertex[old] < 0) {
      for (let axis = 0; axis < 3; axis++) positions[vertices * 3 + axis] = mesh.positions[old * 3 + axis];
      oldToNewVertex[old] = vertices++;
    }
    triangles[corner] = oldToNewVertex[old];
  }
  return { positions: positions.slice(0, vertices * 3), triangles, sources: taken.map((old) => mesh.sources[old]) };
}

export function keepTriangles(mesh: TracedTriangles, isKept: (triangle: number) => boolean): TracedTriangles {
  const kept = new Uint32Array(mesh.sources.length);
  let amount = 0;
  for (let triangle = 0; triangle < kept.length; triangle++) if (isKept(triangle)) kept[amount++] = triangle;
  return takeTriangles(mesh, kept.subarray(0, amount));
}
