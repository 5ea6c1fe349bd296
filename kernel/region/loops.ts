import type { Geometry, ProfileGeometry } from '../geometry/contracts';
import { cornerCountOf, NO_ID } from '../geometry/layout';
import { edgeIdsOfFace, endsOfEdge, rangeOf } from '../geometry/meshElements';
import { findEdgePath } from '../profile/edgePaths';
import { facesOfEdge } from './elements';

/** The elements that two picks lead to. Both ways start at the first pick; a loop that needs one way has no `back`. */
export interface Loop {
  forward: number[];
  back: number[];
}

/** How a loop is thinned out. */
export interface LoopPattern {
  fullSelection: boolean;
  segmentBased: boolean;
  step: number;
  gap: number;
  segmentsAmount: number;
  selectRatio: number;
}

/** `length` is what the segments share between them. */
export function thinOut(ids: readonly number[], pattern: LoopPattern, length = ids.length): number[] {
  if (pattern.fullSelection) return [...ids];
  const segments = pattern.segmentsAmount || 1;
  const taken = pattern.segmentBased ? pattern.selectRatio || 1 : pattern.step;
  const period = Math.max(pattern.segmentBased ? Math.ceil(length / segments) : taken + pattern.gap, 1);
  const lastStart = pattern.segmentBased ? (segments - 1) * period : ids.length;
  return ids.filter((_, place) => place - Math.min(place - (place % period), lastStart) < taken);
}

/** From the far end of the way back, through the first pick, to the end of the way forward. */
export const inLoopOrder = ({ forward, back }: Loop): number[] => [...new Set([...back].reverse().concat(forward))];

export const isQuad = (geometry: Geometry, face: number): boolean =>
  face !== NO_ID && cornerCountOf(geometry.getFaces(), face) === 4;

/** Loops and rings run along quads. */
export function canStartEdgeLoop(geometry: Geometry, edge: number): boolean {
  const faces = facesOfEdge(geometry, edge);
  return faces.some((face) => isQuad(geometry, face)) || faces.every((face) => face === NO_ID);
}

const findSharedVertex = (geometry: Geometry, edge: number, other: number): number | undefined =>
  endsOfEdge(geometry, edge).find((vertex) => endsOfEdge(geometry, other).includes(vertex));

const findSharedQuad = (geometry: Geometry, edge: number, other: number): number | undefined =>
  facesOfEdge(geometry, edge).find((face) => isQuad(geometry, face) && facesOfEdge(geometry, other).includes(face));

const otherOf = ([first, second]: [number, number], known: number): number => (first === known ? second : first);

function findOppositeEdge(geometry: Geometry, face: number, edge: number): number | undefined {
  if (!isQuad(geometry, face)) return undefined;
  return edgeIdsOfFace(geometry, face).find((other) => findSharedVertex(geometry, edge, other) === undefined);
}

/** The faces of a strip, from the one beyond an edge of `start` on; a triangle is the last. */
function* walkFaces(geometry: Geometry, start: number, firstEdge: number): Generator<number> {
  let face = start;
  for (let edge: number | undefined = firstEdge; edge !== undefined; edge = findOppositeEdge(geometry, face, edge)) {
    face = otherOf(facesOfEdge(geometry, edge), face);
    if (face === NO_ID) return;
    yield face;
  }
}

/** The edges that lie across a strip, from the one opposite `start` in that face on. */
function* walkRing(geometry: Geometry, start: number, firstFace: number): Generator<number> {
  let face = firstFace;
  let edge = findOppositeEdge(geometry, face, start);
  while (edge !== undefined) {
    yield edge;
    face = otherOf(facesOfEdge(geometry, edge), face);
    edge = findOppositeEdge(geometry, face, edge);
  }
}

/** The edge that goes straight on at a vertex: it lies on no quad with the given one. */
function findContinuation(geometry: Geometry, edge: number, vertex: number): number | undefined {
  const goesOn = (other: number) =>
    other !== edge &&
    endsOfEdge(geometry, other).includes(vertex) &&
    findSharedQuad(geometry, edge, other) === undefined;
  for (const face of rangeOf(geometry.getVertexFaceStartCount(), geometry.getVertexFaceIds(), vertex)) {
    const found = isQuad(geometry, face) ? edgeIdsOfFace(geometry, face).find(goesOn) : undefined;
    if (found !== undefined) return found;
  }
  return undefined;
}

function* walkEdges(geometry: Geometry, start: number, firstVertex: number): Generator<number> {
  let vertex = firstVertex;
  let edge = findContinuation(geometry, start, vertex);
  while (edge !== undefined) {
    yield edge;
    vertex = otherOf(endsOfEdge(geometry, edge), vertex);
    edge = findContinuation(geometry, edge, vertex);
  }
}

interface Way {
  ids: number[];
  isClosed: boolean;
}

/** Follows a walk to its end, to the goal, or until it meets something visited. */
function follow(start: number, walk: Iterable<number>, goal = NO_ID, visited = new Set<number>()): Way {
  const ids = [start];
  for (const id of walk) {
    if (id === start) return { ids, isClosed: true };
    if (visited.has(id)) break;
    ids.push(id);
    if (id === goal) break;
    visited.add(id);
  }
  return { ids, isClosed: false };
}

/** Of equal ways the later wins. */
function takeShortest(ways: Way[], goal: number): Loop | undefined {
  const arriving = ways.map(({ ids }) => ids).filter((ids) => ids.at(-1) === goal);
  if (arriving.length === 0) return undefined;
  return { forward: arriving.reduce((best, ids) => (ids.length <= best.length ? ids : best)), back: [] };
}

/** Neighbours give the strip from the first on; other faces the shortest strip between them. */
export function findFaceLoop(geometry: Geometry, first: number, second: number): Loop | undefined {
  const entry = edgeIdsOfFace(geometry, second).find((edge) => facesOfEdge(geometry, edge).includes(first));
  if (entry !== undefined) return { forward: follow(first, walkFaces(geometry, first, entry)).ids, back: [first] };
  const visited = new Set<number>();
  const walkOver = (edge: number) => follow(first, walkFaces(geometry, first, edge), second, visited);
  return takeShortest(Array.from(edgeIdsOfFace(geometry, first), walkOver), second);
}

/** Neighbours give the whole line of edges; other edges the shorter way between them. */
export function findEdgeLoop(geometry: Geometry, first: number, second: number): Loop | undefined {
  const ends = endsOfEdge(geometry, first);
  const shared = findSharedVertex(geometry, first, second);
  if (shared === undefined) {
    const ways = ends.map((vertex) => follow(first, walkEdges(geometry, first, vertex), second));
    return takeShortest(ways.reverse(), second);
  }
  if (findSharedQuad(geometry, first, second) !== undefined) return undefined;
  const beyond = follow(second, walkEdges(geometry, second, otherOf(endsOfEdge(geometry, second), shared)), first).ids;
  if (beyond.at(-1) === first) return { forward: [first, ...beyond.slice(0, -1)], back: [] };
  return { forward: [first, ...beyond], back: follow(first, walkEdges(geometry, first, otherOf(ends, shared))).ids };
}

/** Opposite sides of a quad give the whole ring; other edges the shorter way between them. */
export function findEdgeRing(geometry: Geometry, first: number, second: number): Loop | undefined {
  const faces = facesOfEdge(geometry, first);
  const walkOver = (face: number, goal?: number) => follow(first, walkRing(geometry, first, face), goal);
  const shared = findSharedQuad(geometry, first, second);
  if (shared === undefined) return takeShortest([walkOver(faces[0], second), walkOver(faces[1], second)], second);
  if (findSharedVertex(geometry, first, second) !== undefined) return undefined;
  const { ids, isClosed } = walkOver(shared);
  return { forward: ids, back: isClosed ? [] : walkOver(otherOf(faces, shared)).ids };
}

const endsOfLine = (profile: ProfileGeometry, edge: number): [number, number] => {
  const { a, b } = profile.getEdges()[edge];
  return [a, b];
};

/** Neighbours give their whole chain; other edges of one chain what lies between them. */
export function findSketchEdgeLoop(profile: ProfileGeometry, first: number, second: number): Loop | undefined {
  const chain = findEdgePath(profile, second);
  if (!chain.includes(first)) return undefined;
  const areNeighbours = endsOfLine(profile, first).some((vertex) => endsOfLine(profile, second).includes(vertex));
  return { forward: areNeighbours ? chain : findEdgePath(profile, second, first), back: [] };
}

/** The vertices along the chain through an edge, whichever way its edges point. */
function walkChain(profile: ProfileGeometry, edge: number): Way {
  const chain = findEdgePath(profile, edge).map((id) => endsOfLine(profile, id));
  const [a, b] = chain[0];
  const ids = [chain[1]?.includes(a) && !chain[1].includes(b) ? b : a];
  for (const ends of chain) ids.push(otherOf(ends, ids[ids.length - 1]));
  const isClosed = ids[0] === ids.at(-1);
  return { ids: isClosed ? ids.slice(0, -1) : ids, isClosed };
}

function takeShorterSide({ ids, isClosed }: Way, first: number, second: number): number[] {
  const [from, to] = [ids.indexOf(first), ids.indexOf(second)];
  const direction = Math.sign(to - from);
  const direct = Math.abs(to - from);
  const goesRound = isClosed && ids.length - direct < direct;
  const [steps, stride] = goesRound ? [ids.length - direct, -direction] : [direct, direction];
  return Array.from({ length: steps + 1 }, (_, step) => ids[(from + step * stride + ids.length) % ids.length]);
}

/** Neighbours give their whole chain; other vertices of one chain the shorter way between them. */
export function findSketchVertexLoop(profile: ProfileGeometry, first: number, second: number): Loop | undefined {
  const { edgeIds } = profile.getVertices()[first];
  const joining = edgeIds.find((edge) => endsOfLine(profile, edge).includes(second));
  if (joining !== undefined) return { forward: walkChain(profile, joining).ids, back: [] };
  const chain = edgeIds.map((edge) => walkChain(profile, edge)).find(({ ids }) => ids.includes(second));
  return chain && { forward: takeShorterSide(chain, first, second), back: [] };
}
