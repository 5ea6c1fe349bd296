/*
 * Finds the shortest ways over a surface along its edges, from a set of source vertices or from
 * the whole border. The search spreads outward from the sources, taking the nearest waiting vertex
 * from a heap and noting for each vertex its distance and the side it was reached by. Those two
 * arrays are the result that is then read to walk a path back or to pick the farthest vertex. They
 * hold for the vertices they were found with, so cutting the surface calls for new ones.
 */
import { nextCorner, previousCorner } from '../../kernel/base/solids/triangles';
import { lengthOfSide, type Surface, type Vertices } from './surface';

/** Hands out vertices, the nearest first. */
class NearestFirst {
  /**
   * A binary heap in two arrays that move in step: the entries below place `at` are at 2 * at + 1
   * and 2 * at + 2, and none is nearer than the one above it.
   */
  readonly #vertices: number[] = [];
  readonly #distances: number[] = [];

  push(vertex: number, distance: number): void {
    let at = this.#vertices.length;
    while (at > 0) {
      const above = (at - 1) >> 1;
      if (this.#distances[above] <= distance) break;
      this.#move(above, at);
      at = above;
    }
    this.#vertices[at] = vertex;
    this.#distances[at] = distance;
  }

  pop(): { vertex: number; distance: number } | undefined {
    const [vertex, distance] = [this.#vertices[0], this.#distances[0]];
    // The last entry leaves its place and sinks from the top until nothing below it is nearer.
    const [last, lastDistance] = [this.#vertices.pop(), this.#distances.pop()];
    if (last === undefined || lastDistance === undefined) return undefined;
    const count = this.#vertices.length;
    if (count === 0) return { vertex, distance };
    let at = 0;
    for (let below = 1; below < count; below = at * 2 + 1) {
      if (below + 1 < count && this.#distances[below + 1] < this.#distances[below]) below++;
      if (this.#distances[below] >= lastDistance) break;
      this.#move(below, at);
      at = below;
    }
    this.#vertices[at] = last;
    this.#distances[at] = lastDistance;
    return { vertex, distance };
  }

  #move(from: number, to: number): void {
    this.#vertices[to] = this.#vertices[from];
    this.#distances[to] = this.#distances[from];
  }
}

interface ShortestPaths {
  /** Infinite where no path leads. */
  distances: Float64Array;
  /** For each vertex the side that the path arrives by, in either direction; -1 at the sources. */
  arrivals: Int32Array;
}

/** Along the edges of the surface, from the nearest of the sources. Diagonals of quads are no edges. */
export function findShortestPaths(surface: Surface, vertices: Vertices, sources: Iterable<number>): ShortestPaths {
  const distances = new Float64Array(vertices.count).fill(Number.POSITIVE_INFINITY);
  const arrivals = new Int32Array(vertices.count).fill(-1);
  const waiting = new NearestFirst();
  for (const source of sources) {
    distances[source] = 0;
    waiting.push(source, 0);
  }
  const reach = (side: number, vertex: number, from: number) => {
    if (surface.isDiagonal[side]) return;
    const distance = from + lengthOfSide(surface, side);
    // Equal distances are refused too, so a source keeps its -1 and `tracePath` ends there.
    if (distance >= distances[vertex]) return;
    distances[vertex] = distance;
    arrivals[vertex] = side;
    waiting.push(vertex, distance);
  };
  for (let next = waiting.pop(); next; next = waiting.pop()) {
    const { vertex, distance } = next;
    // A vertex waits once for each improvement; entries that a shorter path has overtaken are
    // dropped here.
    if (distance > distances[vertex]) continue;
    for (let at = vertices.starts[vertex]; at < vertices.starts[vertex + 1]; at++) {
      const corner = vertices.corners[at];
      reach(corner, vertices.ofCorner[nextCorner(corner)], distance);
      // A border side has one triangle only, so the side that arrives at the corner must be tried
      // as well as the one that leaves it.
      reach(previousCorner(corner), vertices.ofCorner[previousCorner(corner)], distance);
    }
  }
  return { distances, arrivals };
}

/** The sides from the vertex back to where its path began. */
export function tracePath({ ofCorner }: Vertices, { arrivals }: ShortestPaths, vertex: number): number[] {
  const sides: number[] = [];
  for (let at = vertex, side = arrivals[at]; side >= 0; side = arrivals[at]) {
    sides.push(side);
    at = ofCorner[side] === at ? ofCorner[nextCorner(side)] : ofCorner[side];
  }
  return sides;
}

/**
 * An unreached vertex, being infinitely far, wins over reached ones; ties go to the lowest number.
 */
export function findFarthest({ distances }: ShortestPaths): number {
  let farthest = 0;
  for (let vertex = 1; vertex < distances.length; vertex++)
    if (distances[vertex] > distances[farthest]) farthest = vertex;
  return farthest;
}

/**
 * Without a border there are no sources: every distance stays infinite and every arrival -1.
 */
export function findPathsFromBorder(surface: Surface, vertices: Vertices): ShortestPaths {
  const border = vertices.isBorder.reduce<number[]>((found, is, vertex) => {
    if (is) found.push(vertex);
    return found;
  }, []);
  return findShortestPaths(surface, vertices, border);
}
