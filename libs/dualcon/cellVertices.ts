import { Matrix3, Vector3 } from 'three';
import { GrowingNumbers } from '../../kernel/base/growingNumbers';
import { PairTable } from '../../kernel/base/pairTable';
import { runAtOnce } from '../../kernel/base/slices';
import { type Triangles, writeNormal } from '../../kernel/base/solids/triangles';
import type { BitGrid } from '../../kernel/base/voxels/bitGrid';
import { forEachCrossing } from '../../kernel/base/voxels/lattice';
import { CLEARANCE, CUBE_EDGES, EDGE_TABLE, type VertexPlacer } from '../../kernel/base/voxels/nets';

/** How strongly the best point is drawn to the mean, which settles it where the planes leave it free. */
const PULL_TO_MEAN = 0.01;

const faceNormal = new Float64Array(3);
const [point, normal, mean, goal, pull] = Array.from({ length: 5 }, () => new Vector3());
const planes = new Matrix3();

/** Where the surface passes the edges between inside and outside; of several crossings, the outermost. */
export class Crossings {
  readonly #edges = new PairTable();
  readonly #shares = new GrowingNumbers(new Float32Array(0));
  readonly #triangles = new GrowingNumbers(new Uint32Array(0));

  constructor(
    private readonly mesh: Triangles,
    private readonly inside: BitGrid,
  ) {
    runAtOnce(forEachCrossing(mesh, (start, axis, share, triangle) => this.#add(start, axis, share, triangle)));
  }

  /** Calls back for each crossed edge of a cell, with `point` within the cell and the `normal` there. */
  visitCell(x: number, y: number, z: number, mask: number, visit: () => void): void {
    for (let edge = 0; edge < 12; edge++) {
      if (((EDGE_TABLE[mask] >> edge) & 1) === 0) continue;
      const from = CUBE_EDGES[edge * 2];
      const axis = (from ^ CUBE_EDGES[edge * 2 + 1]) >> 1;
      point.set(from & 1, (from >> 1) & 1, from >> 2);
      const known = this.#edges.find(this.#numberOf(x + point.x, y + point.y, z + point.z), -1 - axis);
      // Beside a point that was filled in, the surface passes nowhere.
      point.setComponent(axis, known < 0 ? 0.5 : this.#shares.at(known));
      if (known < 0) faceNormal.fill(0);
      else writeNormal(this.mesh, this.#triangles.at(known), faceNormal);
      normal.fromArray(faceNormal).normalize();
      visit();
    }
  }

  #numberOf(x: number, y: number, z: number): number {
    return x + this.inside.dims[0] * (y + this.inside.dims[1] * z);
  }

  #add({ 0: x, 1: y, 2: z }: Int32Array, axis: number, share: number, triangle: number): void {
    const startsInside = this.inside.get(x, y, z);
    if (startsInside === this.inside.get(x + Number(axis === 0), y + Number(axis === 1), z + Number(axis === 2)))
      return;
    const edge = this.#edges.add(this.#numberOf(x, y, z), -1 - axis);
    if (edge === this.#shares.length) {
      this.#shares.push(share);
      this.#triangles.push(triangle);
    } else if (share > this.#shares.at(edge) === (startsInside === 1)) {
      this.#shares.view()[edge] = share;
      this.#triangles.view()[edge] = triangle;
    }
  }
}

/** Several cells may choose the same corner of the model; drawn a little to their centres, they stay apart. */
function writeApart(place: Vector3, offset: Float64Array): void {
  place
    .subScalar(0.5)
    .multiplyScalar(1 - CLEARANCE)
    .addScalar(0.5)
    .toArray(offset);
}

function findMean(crossings: Crossings, x: number, y: number, z: number, mask: number): Vector3 {
  let count = 0;
  mean.set(0, 0, 0);
  crossings.visitCell(x, y, z, mask, () => {
    mean.add(point);
    count++;
  });
  return mean.divideScalar(count);
}

export const placeAtCentre: VertexPlacer = (_x, _y, _z, _mask, offset) => void offset.fill(0.5);

export const placeAtMean =
  (crossings: Crossings): VertexPlacer =>
  (x, y, z, mask, offset) =>
    writeApart(findMean(crossings, x, y, z, mask), offset);

function addPlane(): void {
  goal.addScaledVector(normal, normal.dot(pull.subVectors(point, mean)));
  for (let at = 0; at < 9; at++) planes.elements[at] += normal.getComponent(at % 3) * normal.getComponent((at / 3) | 0);
}

/** The point nearest to the planes of the crossings, at most `reach` cells outside its own. */
export const placeOnPlanes =
  (crossings: Crossings, reach: number): VertexPlacer =>
  (x, y, z, mask, offset) => {
    findMean(crossings, x, y, z, mask);
    planes.identity().multiplyScalar(PULL_TO_MEAN);
    goal.set(0, 0, 0);
    crossings.visitCell(x, y, z, mask, addPlane);
    writeApart(
      goal
        .applyMatrix3(planes.invert())
        .add(mean)
        .clampScalar(-reach, 1 + reach),
      offset,
    );
  };
