import type { Geometry } from '../geometry/contracts';
import { NO_ID } from '../geometry/layout';
import { endsOfEdge } from '../geometry/meshElements';
import { cornersOfFace, facesOfEdge } from '../region/elements';
import { isQuad } from '../region/loops';
import { compactMesh } from './compaction';
import { edgesOfVertex } from './edgeWalks';
import { FaceRewriter } from './faceRewriter';
import type { MeshArrays } from './meshArrays';
import { farCorner } from './offsets';

/** The faces on either side of an edge that go into one, and the vertices that go. */
interface Merge {
  faces: [number, number];
  corners: number[];
  dropped: number[];
}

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
  /** From one end to the other; a closed loop names the picked edge first and last. */
  edges: number[];
}

const NO_LOOP: EdgeLoopData = { canLoopBeRemoved: false, edges: [] };

/** The line of edges through the given one, between quads, and whether all of it can be dissolved. */
export function findRemovableLoop(geometry: Geometry, edge: number): EdgeLoopData {
  if (isOpen(geometry, edge)) return NO_LOOP;
  const loop: EdgeLoopData = { canLoopBeRemoved: countQuads(geometry, edge) !== 1, edges: [edge] };
  const isTriangleWalk = countQuads(geometry, edge) === 0;
  const scanned = new Set<number>();

  /** The edges that a walk meets, until it ends. */
  const walkFrom = (firstVertex: number): number[] => {
    const found: number[] = [];
    let [vertex, current] = [firstVertex, edge];
    for (;;) {
      const ring = edgesOfVertex(geometry, vertex);
      if (ring.length > 4) {
        loop.canLoopBeRemoved = false;
        return found;
      }
      const passed = facesOfEdge(geometry, current);
      let [next, closing] = [NO_ID, NO_ID];
      for (const id of ring) {
        if (id === current || scanned.has(id)) continue;
        if (id !== edge) scanned.add(id);
        if (facesOfEdge(geometry, id).some((face) => face !== NO_ID && passed.includes(face))) continue;
        const quads = countQuads(geometry, id);
        if (quads === 0 && !isOpen(geometry, id)) {
          closing = id;
          continue;
        }
        if (isOpen(geometry, id) || quads === 1) loop.canLoopBeRemoved = false;
        else next = id;
        break;
      }
      if (next === NO_ID) {
        if (ring.length === 4 && closing !== NO_ID) found.push(closing);
        else if (ring.length === 4) loop.canLoopBeRemoved = false;
      }
      if (ring.length === 3) {
        const passing = next === NO_ID ? current : next;
        if (ring.some((id) => id !== passing && !isOpen(geometry, id))) loop.canLoopBeRemoved = false;
      }
      if (next === NO_ID) return found;
      found.push(next);
      if (next === edge) return found;
      vertex = otherOf(endsOfEdge(geometry, next), vertex);
      current = next;
    }
  };

  const [a, b] = endsOfEdge(geometry, edge);
  const forward = walkFrom(a);
  const back = isTriangleWalk || forward.at(-1) === edge ? [] : walkFrom(b);
  loop.edges = [...back.reverse(), edge, ...forward];
  return loop;
}

/** Begins at an end of the edge, along which a quad is drawn: so a bent or hollow one keeps its shape. */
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

export function removeLoopEdgesFromMesh(geometry: Geometry, edges: readonly number[]): MeshArrays {
  const used = edges[0] === edges.at(-1) ? edges.slice(0, -1) : edges;
  const merges = used.map((edge, at) => {
    const neighbour = at === 0 ? used[1] : used[at - 1];
    return countQuads(geometry, edge) === 0 ? mergeAtPole(geometry, edge, neighbour) : mergeQuads(geometry, edge);
  });
  return dissolve(geometry, merges);
}
