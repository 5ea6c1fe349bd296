import { Vector3 } from 'three';
import { RayTree } from '../../base/rayTree';
import { type LongOperation, runInSlices } from '../../base/slices';
import { enclosedVolume, volumeOf } from '../../base/solids/enclosed';
import type { Triangles } from '../../base/solids/triangles';
import type { Geometry } from '../../geometry/contracts';
import { intersectionRayTriangle } from '../triangleIntersections';
import { neighboursOf } from './vertexNeighbours';

const SLICE = 1000;
/** Of the vertices that went as far as the thickness one in so many is looked at, and around each stray its neighbours. */
const STEP = 4;
/** Of the thickness: more tells of a crease or a thin place. */
const UNEVEN = 0.02;
/** A ray through an edge may count a wall twice or not at all, but hardly all of these do. */
const DIRECTIONS = [
  [0.31, 0.72, 0.62],
  [-0.83, 0.22, 0.51],
  [0.12, -0.53, 0.84],
].map((direction) => new Vector3(...direction).normalize());

const place = new Vector3();
const [a, b, c] = [new Vector3(), new Vector3(), new Vector3()];
const [across, along] = [new Vector3(), new Vector3()];

/** What lies outside of a solid, whose bodies may stick in each other. */
class OpenSpace {
  readonly #vertices: Float64Array;
  readonly #triangles: Int32Array;
  readonly #tree: RayTree;

  constructor({ positions, triangles }: Triangles) {
    this.#vertices = positions;
    this.#triangles = new Int32Array((triangles.length / 3) * 4).fill(-1);
    for (let at = 0; at < triangles.length; at++) this.#triangles[at + Math.floor(at / 3)] = triangles[at];
    this.#tree = new RayTree(this.#vertices, this.#triangles);
  }

  has = (point: Vector3): boolean => DIRECTIONS.every((direction) => this.#countSolids(point, direction) === 0);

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

/**
 * Where a surface crosses itself, its inner side may lie in the open. There a layer that goes inwards stays on the
 * surface, in place of growing thorns out of the solid.
 */
export async function takeBackStrays(
  source: Geometry,
  mesh: Triangles,
  moved: Float64Array,
  thickness: number,
  operation: LongOperation,
): Promise<void> {
  const { positions, triangles } = mesh;
  const volume = enclosedVolume(mesh);
  if (volume === 0 || volumeOf({ positions: moved, triangles }) / volume >= 1) return;
  const open = new OpenSpace(mesh);
  const isSeen = new Uint8Array(moved.length / 3);
  const strays: number[] = [];
  const lookAt = (vertex: number) => {
    if (isSeen[vertex] === 0 && open.has(place.fromArray(moved, vertex * 3))) strays.push(vertex);
    isSeen[vertex] = 1;
  };
  const isUneven = (vertex: number) => {
    const way = place.fromArray(moved, vertex * 3).distanceTo(a.fromArray(positions, vertex * 3));
    return Math.abs(way - thickness) > UNEVEN * thickness;
  };
  const look = (from: number, to: number) => {
    for (let vertex = from; vertex < to; vertex++) if (vertex % STEP === 0 || isUneven(vertex)) lookAt(vertex);
  };
  await runInSlices(isSeen.length, SLICE, look, operation);
  for (const stray of strays) {
    for (const neighbour of neighboursOf(source, stray)) lookAt(neighbour);
    moved.set(positions.subarray(stray * 3, stray * 3 + 3), stray * 3);
  }
}
