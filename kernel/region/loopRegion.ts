/*
 * Turns a closed loop of edges into the faces on one side of it. The edges are first put in order
 * as a chain, then one face beside each edge is chosen by carrying the side on from edge to edge.
 * These faces are the seeds from which the region spreads over every edge that isn't on the loop.
 * The order matters, since a side can only be told from the edge before.
 */
import type { Geometry, Ids } from '../geometry/contracts';
import { NO_ID } from '../geometry/layout';
import { cornersOfFace, edgeIdsOfFace, endsOfEdge } from '../geometry/meshElements';
import { facesOfEdge } from './elements';
import { isQuad } from './loops';

interface EdgeChain {
  edges: number[];
  isClosed: boolean;
}

const meets = (corners: readonly number[], geometry: Geometry, face: number): boolean =>
  face !== NO_ID && cornersOfFace(geometry, face).some((vertex) => corners.includes(vertex));

/** The chain that holds the first of the edges, grown at both ends by the edges in their order. */
function chainFromFirst(geometry: Geometry, edgeIds: Ids): EdgeChain {
  // Holds places in the given list, not edge ids, so that the order of the list can decide at a
  // branch.
  const placesAt = new Map<number, number[]>();
  for (let place = 0; place < edgeIds.length; place++) {
    for (const vertex of endsOfEdge(geometry, edgeIds[place])) {
      const places = placesAt.get(vertex);
      if (places) places.push(place);
      else placesAt.set(vertex, [place]);
    }
  }
  const isTaken = new Uint8Array(edgeIds.length);
  // The lowest free place at either end wins. Math.min of nothing is Infinity, which marks a dead
  // end.
  const findNext = (vertices: readonly number[]) =>
    Math.min(...vertices.flatMap((vertex) => (placesAt.get(vertex) ?? []).filter((place) => !isTaken[place])));
  isTaken[0] = 1;
  const before: number[] = [];
  const after = [edgeIds[0]];
  let [start, end] = endsOfEdge(geometry, edgeIds[0]);
  // The chain is closed as soon as both ends are the same vertex; edges left over are noticed by
  // the caller through the count.
  while (start !== end) {
    const place = findNext([start, end]);
    if (place === Number.POSITIVE_INFINITY) return { edges: [...before.reverse(), ...after], isClosed: false };
    isTaken[place] = 1;
    const edge = edgeIds[place];
    const [from, to] = endsOfEdge(geometry, edge);
    // The edge that closes the loop touches both ends. It goes to one list only and moves that end
    // onto the other, which stops the walk.
    if (from === start || (from !== end && to === start)) {
      before.push(edge);
      start = from === start ? to : from;
    } else {
      after.push(edge);
      end = from === end ? to : from;
    }
  }
  return { edges: [...before.reverse(), ...after], isClosed: true };
}

/** One face beside each edge of the loop, all on the same side; nothing when the sides can't be told apart. */
function findFacesAlong(geometry: Geometry, loop: readonly number[]): number[] | undefined {
  const [first, second] = facesOfEdge(geometry, loop[0]);
  if (!isQuad(geometry, first) && !isQuad(geometry, second)) return undefined;
  // The side is free to choose at the first edge; a quad is preferred, and it is never NO_ID.
  let [inside, outside] = isQuad(geometry, first) ? [first, second] : [second, first];
  const found = [inside];
  // The corners of the last two faces that lie off the last edge. They show which faces of the
  // next edge are on the same side.
  let corners: { inside: number[]; outside: number[] } = { inside: [], outside: [] };
  for (const [place, edge] of loop.entries()) {
    const [one, other] = facesOfEdge(geometry, edge);
    if (place > 0) {
      // The surest signs come first: a face that both edges share keeps its side. NO_ID is ruled
      // out for the outside, as two missing faces would look like the same one. After that a
      // shared corner decides, and undefined means that nothing does.
      const isOneInside = () => {
        if (one === inside || other === inside) return one === inside;
        if (one !== NO_ID && other !== NO_ID && (one === outside || other === outside)) return other === outside;
        if (meets(corners.inside, geometry, one)) return true;
        if (meets(corners.outside, geometry, one)) return false;
        if (meets(corners.inside, geometry, other)) return false;
        return meets(corners.outside, geometry, other) || undefined;
      };
      const side = isOneInside();
      if (side === undefined) return undefined;
      [inside, outside] = side ? [one, other] : [other, one];
      if (inside === NO_ID) return undefined;
      found.push(inside);
    }
    const ends = endsOfEdge(geometry, edge);
    // Corners on the edge itself belong to both sides and would prove nothing. A face 1, 2, 6, 5
    // beside the edge 1, 2 leaves 6 and 5.
    const rest = (face: number) =>
      face === NO_ID ? [] : [...cornersOfFace(geometry, face)].filter((vertex) => !ends.includes(vertex));
    corners = { inside: rest(inside), outside: rest(outside) };
  }
  return found;
}

/** The faces on one side of a closed loop of edges; nothing when the edges are no loop, or it divides nothing. */
export function findLoopRegion(geometry: Geometry, edgeIds: Ids): number[] | undefined {
  const { edges, isClosed } = chainFromFirst(geometry, edgeIds);
  // A chain can close without using all the edges, as with two separate rings, so the count is
  // compared too.
  const seeds = isClosed && edges.length === edgeIds.length ? findFacesAlong(geometry, edges) : undefined;
  if (!seeds) return undefined;
  const isOnLoop = new Uint8Array(geometry.getEdgeAmount());
  for (const edge of edges) isOnLoop[edge] = 1;
  const isInside = new Uint8Array(geometry.getFaceAmount());
  const region: number[] = [];
  const add = (face: number) => {
    // A border edge has no face beyond it, and a face may be reached over several edges.
    if (face === NO_ID || isInside[face]) return;
    isInside[face] = 1;
    region.push(face);
  };
  seeds.forEach(add);
  // The list grows while it is walked.
  for (const face of region) {
    for (const edge of edgeIdsOfFace(geometry, face)) if (!isOnLoop[edge]) facesOfEdge(geometry, edge).forEach(add);
  }
  // Reaching every face means that the loop separates nothing, like one round the tube of a torus.
  return region.length < geometry.getFaceAmount() ? region : undefined;
}
