import { Box3, Plane, Triangle, Vector3 } from 'three';
import type { MeshBVH } from 'three-mesh-bvh';
import { pickTreeOf } from '../../base/pickTree';
import { type LongOperation, runInSlices } from '../../base/slices';
import type { Geometry } from '../../geometry/contracts';
import { NO_ID } from '../../geometry/layout';
import { findSeparateParts } from './separateParts';

/** Faces that meet by less than this only touch. */
const TOUCH = 1e-4;
/** The tree holds 32 bits. */
const TREE_ROUNDING = 1e-3;
/** This share at both ends of a line of crossing belongs to the corners that neighbours have in common. */
const SHARED_END = 0.01;
const SLICE = 50;

const [own, other] = [new Triangle(), new Triangle()];
const [ownCorners, otherCorners] = [own, other].map(({ a, b, c }) => [a, b, c]);
const plane = new Plane();
const box = new Box3();
const [inward, start, end] = [new Vector3(), new Vector3(), new Vector3()];

/** How far inside of one side of a triangle in the plane a point lies. */
function depthBehind(corners: Vector3[], side: number, facing: number, point: Vector3): number {
  inward
    .subVectors(corners[(side + 1) % 3], corners[side])
    .cross(plane.normal)
    .normalize();
  return facing * (inward.dot(corners[side]) - inward.dot(point));
}

const isParted = (corners: Vector3[], facing: number, points: Vector3[]): boolean =>
  corners.some((_, side) => points.every((point) => depthBehind(corners, side, facing, point) < TOUCH));

function crossesInside(heights: number[]): boolean {
  const alone = heights.findIndex(
    (height, at) =>
      Math.abs(height) > TOUCH && heights.every((one, place) => place === at || one * Math.sign(height) <= TOUCH),
  );
  for (const [step, point] of [start, end].entries()) {
    const far = (alone + step + 1) % 3;
    point.lerpVectors(
      ownCorners[alone],
      ownCorners[far],
      Math.min(1, heights[alone] / (heights[alone] - heights[far])),
    );
  }
  let [from, to] = [SHARED_END, 1 - SHARED_END];
  for (let side = 0; side < 3; side++) {
    const [first, last] = [start, end].map((point) => depthBehind(otherCorners, side, 1, point) + TOUCH / 100);
    if (first < 0 && last < 0) return false;
    if (first < 0) from = Math.max(from, first / (first - last));
    if (last < 0) to = Math.min(to, first / (first - last));
  }
  return (to - from) * start.distanceTo(end) > TOUCH;
}

/** A drawn mesh, as far as the search reads it. */
export interface SearchedFaces {
  vertices: Float64Array;
  faces: Int32Array;
  faceTriangles: Int32Array;
  positions: Float32Array;
  /** Per face of a group: what belongs to different ones may stand in each other. */
  parts?: Uint32Array;
}

/** Numbers of a plane: its normal and its distance. */
const PLANE = 4;

/** The triangles of a drawn mesh as its tree has them, one leaf after the other. */
class Leaves {
  readonly #vertices: Float64Array;
  readonly #faces: Int32Array;
  readonly #parts: Uint32Array | undefined;
  /** Per triangle the half of a face that it draws. */
  readonly #halves: Uint32Array;
  readonly #corners: Float32Array;
  /** Not a number for triangles without area. */
  readonly #planes: Float64Array;

  constructor({ vertices, faces, faceTriangles, positions, parts }: SearchedFaces, tree: MeshBVH) {
    this.#vertices = vertices;
    this.#faces = faces;
    this.#parts = parts;
    const triangleToHalf = new Uint32Array(positions.length / 9);
    for (const [half, triangle] of faceTriangles.entries()) if (triangle !== NO_ID) triangleToHalf[triangle] = half;
    this.#halves = new Uint32Array(triangleToHalf.length);
    this.#corners = new Float32Array(positions.length);
    this.#planes = new Float64Array(triangleToHalf.length * PLANE);
    for (let leaf = 0; leaf < triangleToHalf.length; leaf++) {
      const triangle = tree.resolveTriangleIndex(leaf);
      this.#halves[leaf] = triangleToHalf[triangle];
      for (let at = 0; at < 9; at++) this.#corners[leaf * 9 + at] = positions[triangle * 9 + at];
      this.read(triangleToHalf[triangle], otherCorners);
      other.getPlane(plane);
      plane.normal.toArray(this.#planes, leaf * PLANE);
      this.#planes[leaf * PLANE + 3] = other.getArea() < TOUCH ** 2 ? Number.NaN : plane.constant;
    }
  }

  /** The corners of half a face. */
  read(half: number, corners: Vector3[]): void {
    for (let at = 0; at < 3; at++)
      corners[at].fromArray(this.#vertices, this.#faces[(half >> 1) * 4 + (at && at + (half & 1))] * 3);
  }

  /** Whether the own triangle, half of that face, meets one of these. */
  meet(first: number, count: number, face: number): boolean {
    for (let leaf = first; leaf < first + count; leaf++) {
      if (flat.missesTriangle(this.#corners, leaf * 9) || along.missesTriangle(this.#corners, leaf * 9)) continue;
      const nearby = this.#halves[leaf] >> 1;
      if (nearby !== face && this.#parts?.[nearby] === this.#parts?.[face] && this.#doMeet(leaf)) return true;
    }
    return false;
  }

  #heightOf({ x, y, z }: Vector3, leaf: number): number {
    const at = leaf * PLANE;
    return this.#planes[at] * x + this.#planes[at + 1] * y + this.#planes[at + 2] * z + this.#planes[at + 3];
  }

  #doMeet(leaf: number): boolean {
    const a = this.#heightOf(own.a, leaf);
    const b = this.#heightOf(own.b, leaf);
    const c = this.#heightOf(own.c, leaf);
    const isBelow = Math.min(a, b, c) < -TOUCH;
    const isAbove = Math.max(a, b, c) > TOUCH;
    if (isBelow !== isAbove || Number.isNaN(a)) return false;
    this.read(this.#halves[leaf], otherCorners);
    plane.normal.fromArray(this.#planes, leaf * PLANE);
    if (isBelow) return crossesInside([a, b, c]);
    const facing = Math.sign(own.getNormal(start).dot(plane.normal));
    return !isParted(otherCorners, 1, ownCorners) && !isParted(ownCorners, facing, otherCorners);
  }
}

/** The space between two parallel planes in which the own triangle just fits. */
class Slab {
  #x = 0;
  #y = 0;
  #z = 0;
  #low = 0;
  #high = 0;

  fit(normal: Vector3): void {
    const { x, y, z } = normal.normalize();
    const [a, b, c] = ownCorners.map((corner) => normal.dot(corner));
    this.#x = x;
    this.#y = y;
    this.#z = z;
    this.#low = Math.min(a, b, c) - TREE_ROUNDING;
    this.#high = Math.max(a, b, c) + TREE_ROUNDING;
  }

  missesBox({ min, max }: Box3): boolean {
    const x = this.#x;
    const y = this.#y;
    const z = this.#z;
    const middle = (x * (min.x + max.x) + y * (min.y + max.y) + z * (min.z + max.z)) / 2;
    const reach = (Math.abs(x) * (max.x - min.x) + Math.abs(y) * (max.y - min.y) + Math.abs(z) * (max.z - min.z)) / 2;
    return middle - reach > this.#high || middle + reach < this.#low;
  }

  missesTriangle(corners: Float32Array, at: number): boolean {
    const x = this.#x;
    const y = this.#y;
    const z = this.#z;
    const a = x * corners[at] + y * corners[at + 1] + z * corners[at + 2];
    const b = x * corners[at + 3] + y * corners[at + 4] + z * corners[at + 5];
    const c = x * corners[at + 6] + y * corners[at + 7] + z * corners[at + 8];
    return Math.min(a, b, c) > this.#high || Math.max(a, b, c) < this.#low;
  }
}

const [flat, along] = [new Slab(), new Slab()];

/** Most of what lies in the box of a long thin triangle is far from it. */
function fitSlabs(): void {
  const sides = ownCorners.map((corner, side) => corner.distanceToSquared(ownCorners[(side + 1) % 3]));
  const longest = sides.indexOf(Math.max(...sides));
  own.getNormal(start);
  flat.fit(start);
  along.fit(end.subVectors(ownCorners[(longest + 1) % 3], ownCorners[longest]).cross(start));
}

/** Whether one of these faces of a drawn mesh passes through another of its part, or lies on it; false when aborted. */
export function overlapsOtherFaces(
  geometry: Geometry,
  faceIds: readonly number[],
  operation?: LongOperation,
): Promise<boolean> {
  const source = {
    vertices: geometry.getVertices(),
    faces: geometry.getFaces(),
    faceTriangles: geometry.getFaceTriangles(),
    positions: geometry.getPositions(),
    parts: findSeparateParts(geometry),
  };
  return findOverlap(source, pickTreeOf(geometry), faceIds, operation);
}

/** The same for plain arrays, so that any thread can search. */
export async function findOverlap(
  source: SearchedFaces,
  tree: MeshBVH,
  faceIds: ArrayLike<number>,
  operation?: LongOperation,
): Promise<boolean> {
  const { faceTriangles: drawn } = source;
  const leaves = new Leaves(source, tree);
  let ownFace = 0;
  const nearby = {
    intersectsBounds: (bounds: Box3) =>
      bounds.intersectsBox(box) && !flat.missesBox(bounds) && !along.missesBox(bounds),
    intersectsRange: (first: number, count: number) => leaves.meet(first, count, ownFace),
  };
  const overlaps = (half: number) => {
    if (drawn[half] === NO_ID) return false;
    leaves.read(half, ownCorners);
    if (own.getArea() < TOUCH ** 2) return false;
    fitSlabs();
    box.setFromPoints(ownCorners).expandByScalar(TREE_ROUNDING);
    ownFace = half >> 1;
    return tree.shapecast(nearby);
  };
  let isFound = false;
  const search = (from: number, to: number) => {
    for (let at = from; at < to && !isFound; at++) isFound = overlaps(faceIds[at] * 2) || overlaps(faceIds[at] * 2 + 1);
  };
  await runInSlices(faceIds.length, SLICE, search, {
    get aborting() {
      return isFound || operation?.aborting;
    },
  });
  return isFound;
}
