import { Vector3 } from 'three';
import { extendArray } from '../arrays';
import type { Steps } from '../slices';
import { type Triangles, writeBox, writeNormal } from '../solids/triangles';
import { distance2PointTriangleEdges } from '../triangleDistance';
import { BitGrid, type Dimensions } from './bitGrid';
import { writeSpan } from './lattice';

/** Room is given out in bricks of 4 × 4 × 4 points. */
const BRICK = 64;

const box = new Float64Array(6);
const normal = new Float64Array(3);
const span = new Float64Array(2);
const place = new Int32Array(3);
const [point, base, edge0, edge1] = [new Vector3(), new Vector3(), new Vector3(), new Vector3()];

/** For the grid points within a step of a surface: the nearest triangle, and how many steps away it is. */
export class Band {
  /** Where each brick begins. The first brick stands for all that are far away. */
  readonly #bricks: Uint32Array;
  readonly #bricksPerRow: number;
  readonly #bricksPerLayer: number;
  #distances = new Float32Array(BRICK).fill(Infinity);
  #triangles = new Uint32Array(BRICK);
  #used = BRICK;

  constructor(readonly dims: Dimensions) {
    const [x, y, z] = dims.map((points) => Math.ceil(points / 4));
    this.#bricksPerRow = x;
    this.#bricksPerLayer = x * y;
    this.#bricks = new Uint32Array(x * y * z);
  }

  /** Never negative; infinite for a point that is far away. */
  distanceAt(x: number, y: number, z: number): number {
    return this.#distances[this.#slotAt(x, y, z)];
  }

  triangleAt(x: number, y: number, z: number): number {
    return this.#triangles[this.#slotAt(x, y, z)];
  }

  /** Kept when it is nearer than what is known. */
  offer(x: number, y: number, z: number, distance: number, triangle: number): void {
    const brick = this.#brickAt(x, y, z);
    if (this.#bricks[brick] === 0) this.#bricks[brick] = this.#addBrick();
    const slot = this.#slotAt(x, y, z);
    if (distance >= this.#distances[slot]) return;
    this.#distances[slot] = distance;
    this.#triangles[slot] = triangle;
  }

  findPointsWithin(distance: number): BitGrid {
    const near = new BitGrid(this.dims);
    for (const [brick, first] of this.#bricks.entries()) {
      const x = (brick % this.#bricksPerRow) * 4;
      const y = Math.floor((brick % this.#bricksPerLayer) / this.#bricksPerRow) * 4;
      const z = Math.floor(brick / this.#bricksPerLayer) * 4;
      for (let at = 0; first > 0 && at < BRICK; at++) {
        if (this.#distances[first + at] <= distance) near.set(x + (at & 3), y + ((at >> 2) & 3), z + (at >> 4));
      }
    }
    return near;
  }

  #brickAt(x: number, y: number, z: number): number {
    return (x >> 2) + (y >> 2) * this.#bricksPerRow + (z >> 2) * this.#bricksPerLayer;
  }

  #slotAt(x: number, y: number, z: number): number {
    return this.#bricks[this.#brickAt(x, y, z)] + (x & 3) + (y & 3) * 4 + (z & 3) * 16;
  }

  #addBrick(): number {
    if (this.#used === this.#distances.length) {
      this.#distances = extendArray(this.#distances, this.#used).fill(Infinity, this.#used);
      this.#triangles = extendArray(this.#triangles, this.#used);
    }
    this.#used += BRICK;
    return this.#used - BRICK;
  }
}

function steepestAxis(): number {
  if (Math.abs(normal[0]) >= Math.max(Math.abs(normal[1]), Math.abs(normal[2]))) return 0;
  return Math.abs(normal[1]) >= Math.abs(normal[2]) ? 1 : 2;
}

/** Walks the triangle's shadow along its steepest axis, and in each column only the points near its plane. */
function measureTriangle(band: Band, mesh: Triangles, triangle: number): void {
  const { positions, triangles } = mesh;
  const length = writeNormal(mesh, triangle, normal);
  if (length === 0) return;
  writeBox(mesh, triangle, box);
  base.fromArray(positions, triangles[triangle * 3] * 3);
  edge0.fromArray(positions, triangles[triangle * 3 + 1] * 3).sub(base);
  edge1.fromArray(positions, triangles[triangle * 3 + 2] * 3).sub(base);
  const a = edge0.lengthSq();
  const b = edge0.dot(edge1);
  const c = edge1.lengthSq();
  const w = steepestAxis();
  const u = (w + 1) % 3;
  const v = (w + 2) % 3;
  const height = base.x * normal[0] + base.y * normal[1] + base.z * normal[2];
  const reach = length / Math.abs(normal[w]);
  for (place[v] = Math.floor(box[v]); place[v] < box[v + 3] + 1; place[v]++) {
    writeSpan(mesh, triangle, u, v, place[v] - 1, place[v] + 1, span);
    for (place[u] = Math.floor(span[0]); place[u] < span[1] + 1; place[u]++) {
      const onPlane = (height - place[u] * normal[u] - place[v] * normal[v]) / normal[w];
      const last = Math.min(onPlane + reach, Math.ceil(box[w + 3]));
      for (place[w] = Math.max(Math.ceil(onPlane - reach), Math.floor(box[w])); place[w] <= last; place[w]++) {
        const squared = distance2PointTriangleEdges(point.fromArray(place), edge0, edge1, base, a, b, c);
        if (squared <= 1) band.offer(place[0], place[1], place[2], Math.sqrt(squared), triangle);
      }
    }
  }
}

/** Of a mesh that `toLattice` has placed. */
export function* measureBand(mesh: Triangles, dims: Dimensions): Steps<Band> {
  const band = new Band(dims);
  for (let triangle = 0; triangle < mesh.triangles.length / 3; triangle++) {
    measureTriangle(band, mesh, triangle);
    yield;
  }
  return band;
}
