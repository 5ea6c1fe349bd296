import { Vector3 } from 'three';

/** Squared: ways that differ by less lead to one place. */
const SAME_WAY = 1e-14;

/** Points that leave their vertex in proportion to the size of the bevel. */
export class SlidingPoints {
  readonly origins: number[] = [];
  readonly ways: Vector3[] = [];
  readonly #pointsOfVertex = new Map<number, number[]>();

  /** Ways that lead from one vertex to the same place are one point. */
  add(vertex: number, way: Vector3): number {
    const points = this.#pointsOfVertex.get(vertex) ?? [];
    const known = points.find((point) => this.ways[point].distanceToSquared(way) < SAME_WAY);
    if (known !== undefined) return known;
    this.#pointsOfVertex.set(vertex, points);
    points.push(this.ways.length);
    this.origins.push(vertex);
    return this.ways.push(way.clone()) - 1;
  }

  still = (vertex: number): number => this.add(vertex, new Vector3());

  isStill = (point: number): boolean => this.ways[point].lengthSq() < SAME_WAY;

  place(point: number, size: number, vertices: Float64Array, out = new Vector3()): Vector3 {
    return out.fromArray(vertices, this.origins[point] * 3).addScaledVector(this.ways[point], size);
  }
}
