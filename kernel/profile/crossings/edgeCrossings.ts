import { Box3, Line3, Vector3 } from 'three';
import type { ProfileEdge, ProfileGeometry } from '../../geometry/contracts';
import { otherEnd } from '../edgePaths';
import { appendEdge, appendVertex } from '../profileBuilder';
import { CuttingSegment, enterIntoPath, placeInPath } from './segmentCrossing';

/** One per edge; set for an edge that others replace. */
type SplitFlags = Record<number, boolean | undefined>;

type EdgeLists = Pick<ProfileGeometry, 'getVertices' | 'getEdges'>;

/** Points closer than this are one. */
export const NEAR = 0.05;
const BOX_MARGIN = 2;
/** Of the squared distance, for each unit of the cutting edge's length. */
const DISTANCE_TOLERANCE = 5e-4;
const PARALLEL_LIMIT = 0.9995;

const segment = new CuttingSegment();
const crossing = new Vector3();
const onOther = new Vector3();
const line = new Line3();
const one = new Vector3();
const other = new Vector3();
const reach = new Box3();

/** A line of this length cuts those that come nearer, or becomes one with them. A long one reaches no farther. */
export const joiningReach = (length: number): number => Math.min(Math.sqrt(DISTANCE_TOLERANCE * length), NEAR);

export function boxOfEdge({ a, b }: ProfileEdge, vertices: readonly Vector3[], out: Box3): Box3 {
  return out.makeEmpty().expandByPoint(vertices[a]).expandByPoint(vertices[b]);
}

/** No edge outside this box is cut by the given one. */
export const reachOfEdge = (edge: ProfileEdge, vertices: readonly Vector3[], out: Box3): Box3 =>
  boxOfEdge(edge, vertices, out).expandByScalar(BOX_MARGIN);

/** Appends a piece of an edge, which keeps what tools and parts know of it. */
export function appendPiece(edges: ProfileEdge[], a: number, b: number, whole: ProfileEdge): void {
  appendEdge(edges, a, b, whole._groupID).selectOnToolFinalization = whole.selectOnToolFinalization === true;
}

function findEdgesInReach(profile: EdgeLists, cutting: number): number[] {
  const [vertices, edges] = [profile.getVertices(), profile.getEdges()];
  const { min, max } = reachOfEdge(edges[cutting], vertices, reach);
  const found: number[] = [];
  for (let id = 0; id < edges.length; id++) {
    const a = vertices[edges[id].a];
    const b = vertices[edges[id].b];
    if ((a.x < min.x && b.x < min.x) || (a.x > max.x && b.x > max.x)) continue;
    if ((a.z < min.z && b.z < min.z) || (a.z > max.z && b.z > max.z)) continue;
    if ((a.y >= min.y || b.y >= min.y) && (a.y <= max.y || b.y <= max.y) && id !== cutting) found.push(id);
  }
  return found;
}

function overlaps(a: Vector3, b: Vector3, x: Vector3, y: Vector3): boolean {
  const liesOnOther = (point: Vector3) => point.distanceTo(x) + point.distanceTo(y) - x.distanceTo(y) < NEAR;
  return liesOnOther(a) || liesOnOther(b) || one.subVectors(a, x).dot(other.subVectors(b, y)) <= 0;
}

/** False when an end of one lies farther off beside the other: at a small angle, two lines soon part. */
function runsAlong(a: Vector3, b: Vector3, x: Vector3, y: Vector3, squaredReach: number): boolean {
  const isClose = (point: Vector3, from: Vector3, to: Vector3) => {
    const place = line.set(from, to).closestPointToPointParameter(point, false);
    return place < 0 || place > 1 || line.at(place, one).distanceToSquared(point) <= squaredReach;
  };
  return isClose(a, x, y) && isClose(b, x, y) && isClose(x, a, b) && isClose(y, a, b);
}

/** Whether the two run opposite ways from a vertex that both have. */
function goesOn(edge: ProfileEdge, next: ProfileEdge, vertices: readonly Vector3[]): boolean {
  const shared = [edge.a, edge.b].find((end) => end === next.a || end === next.b);
  if (shared === undefined) return false;
  one.subVectors(vertices[otherEnd(edge, shared)], vertices[shared]);
  return one.dot(other.subVectors(vertices[otherEnd(next, shared)], vertices[shared])) < 0;
}

/** Enters the end of an edge that runs along the path: before it, inside it or behind it. False when it is on a vertex. */
function extendPath(path: number[], vertex: number, vertices: readonly Vector3[]): boolean {
  const first = vertices[path[0]];
  const distance = vertices[vertex].distanceTo(first);
  if (one.subVectors(vertices[vertex], first).dot(other.subVectors(vertices[path[1]], first)) < 0) {
    if (distance > NEAR) path.unshift(vertex);
    return distance > NEAR;
  }
  const ahead = path.map((id) => vertices[id].distanceTo(first) - distance);
  if (ahead.some((lead) => Math.abs(lead) <= NEAR)) return false;
  const place = ahead.findIndex((lead) => lead > 0);
  path.splice(place < 0 ? path.length : place, 0, vertex);
  return true;
}

/**
 * Cuts the other edges where one crosses them, and takes those that run along it into its path. Cut edges are flagged
 * and their halves appended; answers how many were flagged. `candidates` spares the search for edges nearby. The edge
 * meets no vertex that `leadsBack`: it crosses the other edge beside it.
 */
export function intersectEdgesUsingEdge(
  profile: EdgeLists,
  cutting: number,
  splitFlags: SplitFlags,
  path: number[],
  candidates: readonly number[] = findEdgesInReach(profile, cutting),
  leadsBack = (_vertex: number): boolean => false,
): number {
  const [vertices, edges] = [profile.getVertices(), profile.getEdges()];
  const { a, b } = edges[cutting];
  if (segment.set(vertices[a], vertices[b]).length === 0) return 0;
  const squaredReach = joiningReach(segment.length) ** 2;
  const handled = new Set([a, b]);

  const mergeInto = (edge: ProfileEdge): boolean => {
    if (
      goesOn(edges[cutting], edge, vertices) ||
      !overlaps(vertices[a], vertices[b], vertices[edge.a], vertices[edge.b])
    )
      return false;
    const ends = [edge.a, edge.b].filter((end) => !handled.has(end));
    for (const end of ends) handled.add(end);
    return ends.filter((end) => extendPath(path, end, vertices)).length > 0;
  };
  const split = (edge: ProfileEdge): boolean => {
    if (segment.overshoot(crossing) > NEAR) return false;
    const isOnWay = (id: number) => !leadsBack(id) || placeInPath(path, id, vertices) === 0;
    const end = [edge.a, edge.b].find((id) => vertices[id].distanceTo(onOther) < NEAR && isOnWay(id));
    const own = path.find((id) => vertices[id].distanceTo(crossing) < NEAR);
    const vertex = end ?? own ?? appendVertex(vertices, crossing);
    enterIntoPath(path, vertex, vertices);
    if (vertex === edge.a || vertex === edge.b) return false;
    appendPiece(edges, edge.a, vertex, edge);
    appendPiece(edges, vertex, edge.b, edge);
    return true;
  };

  let count = 0;
  for (const id of candidates) {
    const [x, y] = [vertices[edges[id].a], vertices[edges[id].b]];
    if (x.equals(y)) continue;
    const squared = segment.distanceSquaredTo(x, y, crossing, onOther);
    if (!(squared <= squaredReach)) continue;
    const isParallel = segment.parallelism(x, y) > PARALLEL_LIMIT;
    const isOverlap = isParallel && runsAlong(vertices[a], vertices[b], x, y, squaredReach);
    const isReplaced = isOverlap ? mergeInto(edges[id]) : split(edges[id]);
    if (!isReplaced || splitFlags[id]) continue;
    splitFlags[id] = true;
    count++;
  }
  return count;
}
