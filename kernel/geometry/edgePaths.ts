import { Vector3 } from 'three';
import type { Geometry, Ids } from './contracts';
import { IntersectionPlane } from './intersectionPlane';

const plane = new IntersectionPlane(false);
const vertex = new Vector3();

/** The given edges by the vertices they end at, so that a path finds its next edge without a search. */
class LooseEdges {
  readonly #edges: Int32Array;
  readonly #ids: Ids;
  readonly #places = new Map<number, number[]>();
  readonly #used: Uint8Array;
  #first = 0;

  constructor(edges: Int32Array, ids: Ids) {
    this.#edges = edges;
    this.#ids = ids;
    this.#used = new Uint8Array(ids.length);
    for (let place = ids.length - 1; place >= 0; place--) {
      for (const end of [0, 1]) {
        const id = edges[ids[place] * 6 + end];
        const places = this.#places.get(id);
        if (places) places.push(place);
        else this.#places.set(id, [place]);
      }
    }
  }

  /** The first edge in the given order that is left. */
  takeFirst(): number | undefined {
    while (this.#used[this.#first] === 1) this.#first++;
    return this.#first < this.#ids.length ? this.#take(this.#first) : undefined;
  }

  /** The first edge in the given order that ends at one of the two vertices. */
  takeAt(front: number, back: number): number | undefined {
    const place = Math.min(this.#firstAt(front), this.#firstAt(back));
    return place === Number.POSITIVE_INFINITY ? undefined : this.#take(place);
  }

  a(edge: number): number {
    return this.#edges[edge * 6];
  }

  b(edge: number): number {
    return this.#edges[edge * 6 + 1];
  }

  turn(edge: number): void {
    const a = this.a(edge);
    this.#edges[edge * 6] = this.b(edge);
    this.#edges[edge * 6 + 1] = a;
  }

  #firstAt(id: number): number {
    const places = this.#places.get(id) ?? [];
    while (places.length > 0 && this.#used[places[places.length - 1]] === 1) places.pop();
    return places.at(-1) ?? Number.POSITIVE_INFINITY;
  }

  #take(place: number): number {
    this.#used[place] = 1;
    return this.#ids[place];
  }
}

interface Path {
  vertices: number[];
  closed: boolean;
}

/** Grows a path at both ends until it closes or no edge fits; its edges then run head to tail. */
function growPath(loose: LooseEdges, start: number): Path {
  let front = loose.a(start);
  let back = loose.b(start);
  const before: number[] = [];
  const after = [front, back];
  while (front !== back) {
    const edge = loose.takeAt(front, back);
    if (edge === undefined) return { vertices: [...before.reverse(), ...after], closed: false };
    const atFront = loose.a(edge) === front || (loose.a(edge) !== back && loose.b(edge) === front);
    if (atFront ? loose.a(edge) === front : loose.a(edge) !== back) loose.turn(edge);
    if (atFront) {
      front = loose.a(edge);
      before.push(front);
    } else {
      back = loose.b(edge);
      after.push(back);
    }
  }
  const vertices = [...before.reverse(), ...after];
  vertices.pop();
  return { vertices, closed: true };
}

/** True when the path turns counter-clockwise at its lowest vertex, in the coordinates of the plane. */
function turnsCounterClockwise(geometry: Geometry, path: Path, normal: Vector3): boolean {
  const positions = geometry.getVertices();
  plane.setFromPointAndNormal(vertex.fromArray(positions, path.vertices[0] * 3), normal);
  const points = path.vertices.map((id) => plane.projectPoint(vertex.fromArray(positions, id * 3)).clone());
  let lowest = 0;
  for (const [place, point] of points.entries()) {
    const least = points[lowest];
    if (point.y < least.y || (point.y === least.y && point.x < least.x)) lowest = place;
  }
  const edges = path.closed ? points.length : points.length - 1;
  if (lowest >= edges) return false;
  const previous = points[(lowest + edges - 1) % edges];
  const next = points[(lowest + 1) % edges];
  const corner = points[lowest];
  return (corner.x - previous.x) * (next.y - corner.y) - (corner.y - previous.y) * (next.x - corner.x) > 0;
}

/**
 * Chains edges into paths: per path its number of vertices, then their ids. Closed paths run clockwise in the
 * coordinates of the plane with the given normal; `closedFlags` says of each path whether it is one.
 */
export function sortEdgesIntoPaths(
  geometry: Geometry,
  edgeIds: Ids,
  normal: Vector3,
  closedFlags: boolean[] = [],
): Uint32Array {
  const loose = new LooseEdges(geometry.getEdges(), edgeIds);
  const out: number[] = [];
  for (let start = loose.takeFirst(); start !== undefined; start = loose.takeFirst()) {
    const path = growPath(loose, start);
    if (turnsCounterClockwise(geometry, path, normal)) path.vertices.reverse();
    out.push(path.vertices.length);
    for (const id of path.vertices) out.push(id);
    closedFlags.push(path.closed);
  }
  return Uint32Array.from(out);
}
