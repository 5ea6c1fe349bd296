import { Vector3 } from 'three';
import type { Geometry } from '../geometry/contracts';
import { NO_ID } from '../geometry/layout';
import { cornersOfFace, endsOfEdge } from '../geometry/meshElements';
import { facesOfEdge } from '../region/elements';
import { isQuad } from '../region/loops';
import { compactMesh } from './compaction';
import { edgesOfVertex } from './edgeWalks';
import { FaceRewriter } from './faceRewriter';
import type { MeshArrays } from './meshArrays';
import { farCorner } from './offsets';
import { normalOf, type PlaceOf } from './polygonFilling';

/** The faces on either side of an edge that go into one, and the vertices that go. */
interface Merge {
  faces: [number, number];
  corners: number[];
  dropped: number[];
}

const side = new Vector3();

const otherOf = ([a, b]: readonly [number, number], known: number): number => (a === known ? b : a);
const isOpen = (geometry: Geometry, edge: number): boolean => facesOfEdge(geometry, edge).includes(NO_ID);
const cornerOff = (geometry: Geometry, face: number, vertices: readonly number[]): number =>
  cornersOfFace(geometry, face).find((corner) => !vertices.includes(corner)) ?? NO_ID;

function countQuads(geometry: Geometry, edge: number): number {
  return facesOfEdge(geometry, edge).filter((face) => isQuad(geometry, face)).length;
}

/** Two triangles always go into one quad; two quads only where their edge runs from border to border. */
export function canEdgeBeRemoved(geometry: Geometry, edge: number): boolean {
  if (isOpen(geometry, edge)) return false;
  const quads = countQuads(geometry, edge);
  if (quads !== 2) return quads === 0;
  return endsOfEdge(geometry, edge).every((vertex) => {
    const others = edgesOfVertex(geometry, vertex).filter((id) => id !== edge);
    return others.length === 2 && others.every((id) => isOpen(geometry, id));
  });
}

/** The other edge of an end that has only two; both go together. */
export function findSecondEdge(geometry: Geometry, edge: number): number {
  const lonely = endsOfEdge(geometry, edge).find((vertex) => edgesOfVertex(geometry, vertex).length === 2);
  if (lonely === undefined || isOpen(geometry, edge) || countQuads(geometry, edge) === 0) return NO_ID;
  return edgesOfVertex(geometry, lonely).find((id) => id !== edge) ?? NO_ID;
}

export interface EdgeLoopData {
  canLoopBeRemoved: boolean;
  /** The loop's edges from one end to the other; a closed loop names the picked edge first and last. */
  edges: number[];
}

/** How a line of edges goes on at a vertex: along the next one, or with a last one between two triangles. */
interface Continuation {
  next: number;
  last: number;
}

/** Follows the line of edges through the given one, both ways, and finds out whether all of it can be dissolved. */
class LoopWalk {
  canBeRemoved: boolean;
  readonly #scanned = new Set<number>();

  constructor(
    private readonly geometry: Geometry,
    private readonly start: number,
  ) {
    this.canBeRemoved = countQuads(geometry, start) !== 1;
  }

  /** The edges beyond one end of the first, until the line ends or comes round. */
  walkFrom(end: number): number[] {
    const found: number[] = [];
    let [vertex, current] = [end, this.start];
    do {
      const { next, last } = this.#goOn(vertex, current);
      if (next === NO_ID) return last === NO_ID ? found : [...found, last];
      found.push(next);
      vertex = otherOf(endsOfEdge(this.geometry, next), vertex);
      current = next;
    } while (current !== this.start);
    return found;
  }

  #goOn(vertex: number, current: number): Continuation {
    const ring = edgesOfVertex(this.geometry, vertex);
    const { next, last } = ring.length > 4 ? { next: NO_ID, last: NO_ID } : this.#findOpposite(ring, current);
    const passing = next === NO_ID ? current : next;
    const isCorner = ring.length === 3 && ring.some((id) => id !== passing && !isOpen(this.geometry, id));
    const isDeadEnd = ring.length >= 4 && next === NO_ID && last === NO_ID;
    if (isCorner || isDeadEnd) this.canBeRemoved = false;
    return { next, last: ring.length === 4 ? last : NO_ID };
  }

  /** Among the edges of a vertex, the one that shares no face with the current. */
  #findOpposite(ring: Uint32Array, current: number): Continuation {
    const { geometry } = this;
    const passed = facesOfEdge(geometry, current);
    let last = NO_ID;
    for (const id of ring) {
      if (id === current || this.#scanned.has(id)) continue;
      if (id !== this.start) this.#scanned.add(id);
      if (facesOfEdge(geometry, id).some((face) => face !== NO_ID && passed.includes(face))) continue;
      const quads = countQuads(geometry, id);
      if (quads === 2) return { next: id, last };
      if (quads === 1 || isOpen(geometry, id)) {
        this.canBeRemoved = false;
        break;
      }
      last = id;
    }
    return { next: NO_ID, last };
  }
}

/** Whether each new face looks where those looked that it takes the place of. */
function keepSides(geometry: Geometry, merges: readonly Merge[]): boolean {
  const normals = geometry.getFaceNormals();
  const placeOf: PlaceOf = (vertex, out) => out.fromArray(geometry.getVertices(), vertex * 3);
  return merges.every(({ faces, corners }) => {
    const normal = normalOf(corners, placeOf);
    return faces.reduce((sum, face) => sum + normal.dot(side.fromArray(normals, face * 3)), 0) > 0;
  });
}

/** The line of edges through the given one, between quads, and whether all of it can be dissolved. */
export function findRemovableLoop(geometry: Geometry, edge: number): EdgeLoopData {
  if (isOpen(geometry, edge)) return { canLoopBeRemoved: false, edges: [] };
  const walk = new LoopWalk(geometry, edge);
  const [a, b] = endsOfEdge(geometry, edge);
  const forward = walk.walkFrom(a);
  const isWhole = forward.at(-1) === edge || countQuads(geometry, edge) === 0;
  const back = isWhole ? [] : walk.walkFrom(b);
  const edges = [...back.reverse(), edge, ...forward];
  const canLoopBeRemoved = walk.canBeRemoved && edges.length > 1 && keepSides(geometry, mergeLoop(geometry, edges));
  return { canLoopBeRemoved, edges };
}

/** Makes a quad of two triangles. It begins at an end of their edge, along which it is drawn: so it keeps its shape. */
function mergeTriangles(geometry: Geometry, edge: number): Merge {
  const faces = facesOfEdge(geometry, edge);
  const ends = endsOfEdge(geometry, edge);
  const corners = [...cornersOfFace(geometry, faces[0])];
  const apex = cornerOff(geometry, faces[1], ends);
  const start = corners.findIndex((corner, at) => ends.includes(corner) && !ends.includes(corners[(at + 1) % 3]));
  const [from, far, to] = [0, 1, 2].map((step) => corners[(start + step) % 3]);
  return { faces, corners: [from, far, to, apex], dropped: [] };
}

/** Either end of the edge moves to the corner beyond it. */
function mergeQuads(geometry: Geometry, edge: number): Merge {
  const faces = facesOfEdge(geometry, edge);
  const ends = endsOfEdge(geometry, edge);
  const beyond = new Map(ends.map((end) => [end, farCorner(geometry, faces[1], end, otherOf(ends, end))]));
  const corners = Array.from(cornersOfFace(geometry, faces[0]), (corner) => beyond.get(corner) ?? corner);
  return { faces, corners, dropped: [...ends] };
}

/** Two triangles at a vertex in the middle of the loop's end become one. */
function mergeAtPole(geometry: Geometry, edge: number, neighbour: number): Merge {
  const faces = facesOfEdge(geometry, edge);
  const ends = endsOfEdge(geometry, edge);
  const dropped = ends.filter((end) => endsOfEdge(geometry, neighbour).includes(end));
  const apex = cornerOff(geometry, faces[1], ends);
  const corners = Array.from(cornersOfFace(geometry, faces[0]), (corner) => (dropped.includes(corner) ? apex : corner));
  return { faces, corners, dropped };
}

function mergeAroundVertex(geometry: Geometry, edge: number, second: number): Merge {
  const faces = facesOfEdge(geometry, edge);
  const ends = [...endsOfEdge(geometry, edge), ...endsOfEdge(geometry, second)];
  const shared = ends.find((vertex, at) => ends.indexOf(vertex) !== at) ?? NO_ID;
  const [kept, other] = isQuad(geometry, faces[0]) ? faces : [faces[1], faces[0]];
  const apex = cornerOff(geometry, other, ends);
  const corners = Array.from(cornersOfFace(geometry, kept), (corner) => (corner === shared ? apex : corner));
  return { faces, corners: corners.filter((corner) => corner !== NO_ID), dropped: [shared] };
}

function mergeLoop(geometry: Geometry, edges: readonly number[]): Merge[] {
  const used = edges[0] === edges.at(-1) ? edges.slice(0, -1) : edges;
  return used.map((edge, at) => {
    const neighbour = at === 0 ? used[1] : used[at - 1];
    return countQuads(geometry, edge) === 0 ? mergeAtPole(geometry, edge, neighbour) : mergeQuads(geometry, edge);
  });
}

function dissolve(geometry: Geometry, merges: readonly Merge[]): MeshArrays {
  const rewriter = new FaceRewriter(geometry);
  for (const { faces, corners } of merges) {
    rewriter.replaceFace(faces[0], [corners]);
    rewriter.replaceFace(faces[1], []);
  }
  const dropped = merges.flatMap((merge) => merge.dropped);
  return compactMesh(rewriter.finish(), dropped, geometry._groupObject);
}

export const removeEdgeFromMesh = (geometry: Geometry, edge: number): MeshArrays =>
  dissolve(geometry, [countQuads(geometry, edge) === 0 ? mergeTriangles(geometry, edge) : mergeQuads(geometry, edge)]);

export const removeTwoEdgesFromMesh = (geometry: Geometry, edge: number, second: number): MeshArrays =>
  dissolve(geometry, [mergeAroundVertex(geometry, edge, second)]);

export const removeLoopEdgesFromMesh = (geometry: Geometry, edges: readonly number[]): MeshArrays =>
  dissolve(geometry, mergeLoop(geometry, edges));
