import type { Geometry } from '../geometry/contracts';
import { cornerCountOf, IN_EDGE, NUMBERS_PER_EDGE, NUMBERS_PER_FACE } from '../geometry/layout';

interface Place {
  vertex: number;
  edge: number;
  face: number;
}

/** Walks a line of edges straight on through a net of quads. */
class LoopWalk {
  readonly #geometry: Geometry;
  readonly #isAvailable: (face: number) => boolean;
  readonly #seen = new Set<number>();

  constructor(geometry: Geometry, isAvailable: (face: number) => boolean) {
    this.#geometry = geometry;
    this.#isAvailable = isAvailable;
  }

  facesOf(edge: number): [number, number] {
    const edges = this.#geometry.getEdges();
    const at = edge * NUMBERS_PER_EDGE;
    return [edges[at + IN_EDGE.firstFace], edges[at + IN_EDGE.secondFace]];
  }

  endsOf(edge: number): [number, number] {
    const edges = this.#geometry.getEdges();
    const at = edge * NUMBERS_PER_EDGE;
    return [edges[at + IN_EDGE.vertexA], edges[at + IN_EDGE.vertexB]];
  }

  isQuad = (face: number): boolean => face >= 0 && cornerCountOf(this.#geometry.getFaces(), face) === 4;

  next({ vertex, edge, face }: Place): Place | undefined {
    const around = this.#geometry.getVertexEdgeStartCount();
    const ids = this.#geometry.getVertexEdgeIds();
    if (!around || !ids) return undefined;
    const start = around[vertex * 2];
    for (let at = start; at < start + around[vertex * 2 + 1]; at++) {
      const candidate = ids[at];
      if (candidate === edge || this.#seen.has(candidate)) continue;
      this.#seen.add(candidate);
      if (!this.#qualifies(candidate, edge)) continue;
      const through = this.facesOf(candidate).find((one) => one >= 0 && this.#continues(one, vertex, face));
      if (through === undefined) continue;
      const [a, b] = this.endsOf(candidate);
      return { vertex: a === vertex ? b : a, edge: candidate, face: through };
    }
    return undefined;
  }

  #qualifies(candidate: number, edge: number): boolean {
    const [faces, present] = [this.facesOf(candidate), this.facesOf(edge)];
    if (faces[0] < 0 || !faces.some(this.isQuad)) return false;
    return !faces.some((face) => present.includes(face)) && faces.some((face) => face >= 0 && this.#isAvailable(face));
  }

  /** Whether the face lies beside the present one: one of the vertex's neighbours in it is a corner of that. */
  #continues(face: number, vertex: number, present: number): boolean {
    const faces = this.#geometry.getFaces();
    const count = cornerCountOf(faces, face);
    const cornersOf = (one: number) =>
      Array.from(faces.subarray(one * NUMBERS_PER_FACE, one * NUMBERS_PER_FACE + cornerCountOf(faces, one)));
    const corners = cornersOf(face);
    const at = corners.indexOf(vertex);
    const neighbours = [corners[(at + 1) % count], corners[(at + count - 1) % count]];
    const others = cornersOf(present);
    return neighbours.some((neighbour) => others.includes(neighbour));
  }
}

/**
 * The line of edges that goes straight on from the given one, seen from the face beside it, in its order. Empty between
 * triangles. A closed line ends with the first edge once more.
 */
export function findSeamLoop(
  geometry: Geometry,
  face: number,
  edge: number,
  isAvailable: (face: number) => boolean,
): number[] {
  const walk = new LoopWalk(geometry, isAvailable);
  if (!walk.facesOf(edge).some(walk.isQuad)) return [];
  const loop = [edge];
  const [firstEnd, secondEnd] = walk.endsOf(edge);
  for (let place = walk.next({ vertex: firstEnd, edge, face }); place; place = walk.next(place)) loop.push(place.edge);
  for (let place = walk.next({ vertex: secondEnd, edge, face }); place; place = walk.next(place)) {
    loop.unshift(place.edge);
  }
  return loop;
}
