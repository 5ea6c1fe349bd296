import { Vector3 } from 'three';
import { RayTree } from '../../base/rayTree';
import type { Triangles } from '../../base/solids/triangles';
import { intersectionRayTriangle } from '../triangleIntersections';

/** A ray through an edge may count a wall twice or not at all, but hardly all of these do. */
const DIRECTIONS = [
  [0.31, 0.72, 0.62],
  [-0.83, 0.22, 0.51],
  [0.12, -0.53, 0.84],
].map((direction) => new Vector3(...direction).normalize());

const [a, b, c] = [new Vector3(), new Vector3(), new Vector3()];
const [across, along] = [new Vector3(), new Vector3()];

/** What lies in a closed surface, whose bodies may stick in each other. */
export class SolidSpace {
  readonly #vertices: Float64Array;
  readonly #triangles: Int32Array;
  readonly #tree: RayTree;

  constructor({ positions, triangles }: Triangles) {
    this.#vertices = positions;
    this.#triangles = new Int32Array((triangles.length / 3) * 4).fill(-1);
    for (let at = 0; at < triangles.length; at++) this.#triangles[at + Math.floor(at / 3)] = triangles[at];
    this.#tree = new RayTree(this.#vertices, this.#triangles);
  }

  isOutside = (point: Vector3): boolean => DIRECTIONS.every((direction) => this.#countSolids(point, direction) === 0);

  isInside = (point: Vector3): boolean => DIRECTIONS.every((direction) => this.#countSolids(point, direction) !== 0);

  #countSolids(point: Vector3, direction: Vector3): number {
    let count = 0;
    this.#tree.visit(point, direction, (triangle) => {
      a.fromArray(this.#vertices, this.#triangles[triangle * 4] * 3);
      b.fromArray(this.#vertices, this.#triangles[triangle * 4 + 1] * 3);
      c.fromArray(this.#vertices, this.#triangles[triangle * 4 + 2] * 3);
      if (intersectionRayTriangle(point, direction, a, b, c) < 0) return;
      count += across.subVectors(b, a).cross(along.subVectors(c, a)).dot(direction) > 0 ? 1 : -1;
    });
    return count;
  }
}
