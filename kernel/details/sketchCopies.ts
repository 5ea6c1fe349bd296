import { Vector3 } from 'three';
import type { ProfileEdge, ProfileGeometry } from '../geometry/contracts';
import { isCollinear } from '../geometry/intersectionPlane';
import { otherEnd } from '../profile/edgePaths';
import { wayFrom } from './angles';
import type { LengthTarget, SketchEdit } from './contracts';
import { isNearMiddle } from './offsets';
import { SketchEditor } from './sketchEditor';

/** Two directions count as one line below this sine. */
const PARALLEL = 0.01;
const ROUNDING = 1e-4;

/** Where one vertex of a dragged edge, or of a chain of edges, comes to lie. */
interface CopiedVertex {
  startId: number;
  place: Vector3;
  /** The far end of the neighbour on which it slides; else it is joined to where it comes from. */
  endId?: number;
  sinValue: number;
  /** When it slides on none: its way for a distance of 1. */
  offset?: Vector3;
}

export interface SketchCopy {
  vertices: CopiedVertex[];
  /** Joins the last to the first. */
  isClosed: boolean;
  distance: number;
  snapped: boolean;
  /** Of the dragged elements. */
  group: number;
  isSelected: boolean;
}

/** The direction from the edge to the point, straight across; of no length on the edge's own line. */
export function wayAcross(profile: ProfileGeometry, { a, b }: ProfileEdge, point: Vector3): Vector3 {
  const [start, end] = [profile.getVertices()[a], profile.getVertices()[b]];
  const along = wayFrom(start, end);
  const across = point.clone().sub(start);
  return across.addScaledVector(along, -across.dot(along));
}

/** The neighbour that leans to that side, and of several the one that turns in most. */
function findNeighbour(profile: ProfileGeometry, edge: ProfileEdge, vertex: number, side: Vector3) {
  const vertices = profile.getVertices();
  const inward = wayFrom(vertices[vertex], vertices[otherEnd(edge, vertex)]);
  const neighbours = vertices[vertex].edgeIds
    .map((id) => profile.getEdges()[id])
    .filter((other) => other !== edge)
    .map((other) => {
      const endId = otherEnd(other, vertex);
      const way = wayFrom(vertices[vertex], vertices[endId]);
      const length = vertices[vertex].distanceTo(vertices[endId]);
      return { endId, way, length, turn: way.dot(inward), sinValue: way.clone().cross(inward).length() };
    })
    .filter(({ way, sinValue }) => way.dot(side) > PARALLEL && sinValue > PARALLEL);
  return neighbours.reduce<(typeof neighbours)[number] | undefined>(
    (best, one) => (best && best.turn >= one.turn ? best : one),
    undefined,
  );
}

/** The edge at that distance to one side; its ends slide on neighbours that lean there and are long enough. */
export function copyEdge(
  profile: ProfileGeometry,
  edgeId: number,
  side: Vector3,
  wanted: number,
  maySnap: boolean,
): SketchCopy {
  const edge = profile.getEdges()[edgeId];
  const ends = [edge.a, edge.b].map((vertex) => ({ vertex, neighbour: findNeighbour(profile, edge, vertex, side) }));
  let [distance, miss] = [wanted, 1];
  for (const { neighbour } of maySnap ? ends : []) {
    if (!neighbour) continue;
    const share = wanted / neighbour.sinValue / neighbour.length;
    for (const goal of [0.5, 1]) {
      const isNear = goal === 0.5 ? isNearMiddle(share) : isNearMiddle(share - 0.5);
      if (!isNear || Math.abs(goal - share) >= miss) continue;
      miss = Math.abs(goal - share);
      distance = goal * neighbour.length * neighbour.sinValue;
    }
  }
  const vertices = ends.map(({ vertex, neighbour }): CopiedVertex => {
    const start = profile.getVertices()[vertex];
    const along = neighbour && distance / neighbour.sinValue;
    if (neighbour && along !== undefined && along <= neighbour.length + ROUNDING) {
      const { way, endId, sinValue } = neighbour;
      return { startId: vertex, endId, sinValue, place: start.clone().addScaledVector(way, along) as Vector3 };
    }
    const place = new Vector3().copy(start).addScaledVector(side, distance);
    return { startId: vertex, sinValue: 1, offset: side, place };
  });
  return { vertices, isClosed: false, distance, snapped: miss < 1, group: edge._groupID, isSelected: edge._selected };
}

export interface EdgeChain {
  vertexIds: number[];
  isClosed: boolean;
}

/** The row of selected edges through the given one; undefined when it is alone. It ends where they branch. */
export function findSelectedChain(profile: ProfileGeometry, edgeId: number): EdgeChain | undefined {
  const [vertices, edges] = [profile.getVertices(), profile.getEdges()];
  const first = edges[edgeId];
  if (!first._selected) return undefined;
  const walkFrom = (start: number): number[] => {
    const found: number[] = [];
    let [vertex, current] = [start, first];
    for (;;) {
      const next = vertices[vertex].edgeIds.map((id) => edges[id]).filter((edge) => edge !== current && edge._selected);
      if (next.length !== 1) return found;
      vertex = otherEnd(next[0], vertex);
      found.push(vertex);
      if (next[0] === first) return found;
      current = next[0];
    }
  };
  const forward = walkFrom(first.b);
  // A closed walk comes back over the first edge.
  if (forward.length > 1 && forward.at(-1) === first.b) return { vertexIds: forward, isClosed: true };
  const back = walkFrom(first.a).reverse();
  const vertexIds = [...back, first.a, first.b, ...forward];
  return vertexIds.length > 2 ? { vertexIds, isClosed: false } : undefined;
}

/** Between them lies the plane in which an edge is dragged. A straight chain leaves it open, so all vertices count. */
export function findPlaneVertices(profile: ProfileGeometry, chain: EdgeChain | undefined): number[] {
  const vertices = profile.getVertices();
  const isBent = chain && !isCollinear(chain.vertexIds.map((id) => vertices[id]));
  return isBent ? chain.vertexIds : [...vertices.keys()];
}

/** The whole chain moved to one side, with the same distance between all old and new edges. */
export function copyChain(
  profile: ProfileGeometry,
  edgeId: number,
  { vertexIds, isClosed }: EdgeChain,
  side: Vector3,
  distance: number,
): SketchCopy {
  const places = vertexIds.map((id) => profile.getVertices()[id]);
  const { a, b, _groupID } = profile.getEdges()[edgeId];
  const count = places.length;
  const at = vertexIds.findIndex((id, place) => {
    const next = vertexIds[(place + 1) % count];
    return (id === a && next === b) || (id === b && next === a);
  });
  const normal = wayFrom(places[at], places[(at + 1) % count])
    .cross(side)
    .normalize();
  const sideOf = (from: number) =>
    normal.clone().cross(wayFrom(places[(from + count) % count], places[(from + 1) % count]));
  const vertices = places.map((place, index): CopiedVertex => {
    const before = isClosed || index > 0 ? sideOf(index - 1) : undefined;
    const after = isClosed || index < count - 1 ? sideOf(index) : undefined;
    const turn = before && after ? 1 + before.dot(after) : 0;
    // A chain that turns right back has no corner there.
    const offset =
      before && after && turn > PARALLEL ? before.clone().add(after).divideScalar(turn) : (after ?? before);
    const way = offset ?? side.clone();
    const moved = new Vector3().copy(place).addScaledVector(way, distance);
    return { startId: vertexIds[index], sinValue: 1, offset: way, place: moved };
  });
  return { vertices, isClosed, distance, snapped: false, group: _groupID, isSelected: true };
}

/** Nothing when they all lie on edges that are there. */
export function addCopies(source: ProfileGeometry, copies: readonly SketchCopy[]): SketchEdit | undefined {
  const editor = new SketchEditor(source);
  const targets = copies.map(({ vertices, isClosed, group, isSelected }): LengthTarget => {
    const ids = vertices.map(({ place, startId, endId }) => {
      const added = editor.addVertex(place);
      if (endId === undefined) editor.addEdge(startId, added, group);
      return added;
    });
    const pairs = ids.slice(1).map((id, at): [number, number] => [ids[at], id]);
    if (isClosed) pairs.push([ids[ids.length - 1], ids[0]]);
    for (const pair of pairs) editor.addEdge(...pair, group, isSelected);
    const vertexData = vertices.map(({ startId, endId = startId, sinValue, offset }, at) => {
      return { vertexId: ids[at], startId, endId, sinValue, offset };
    });
    return { kind: 'length', vertexData };
  });
  const edit = editor.finish();
  return edit && { ...edit, targets };
}
