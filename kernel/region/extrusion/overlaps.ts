import { Box3, Plane, Triangle, Vector3 } from 'three';
import { pickTreeOf } from '../../base/pickTree';
import { type LongOperation, runInSlices } from '../../base/slices';
import type { Geometry } from '../../geometry/contracts';
import { NO_ID } from '../../geometry/layout';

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

function doMeet(): boolean {
  if (other.getArea() < TOUCH ** 2) return false;
  other.getPlane(plane);
  const heights = ownCorners.map((corner) => plane.distanceToPoint(corner));
  const [lowest, highest] = [Math.min(...heights), Math.max(...heights)];
  if (lowest < -TOUCH && highest > TOUCH) return crossesInside(heights);
  if (lowest < -TOUCH || highest > TOUCH) return false;
  const facing = Math.sign(own.getNormal(start).dot(plane.normal));
  return !isParted(otherCorners, 1, ownCorners) && !isParted(ownCorners, facing, otherCorners);
}

/** The space between two parallel planes in which the own triangle just fits. */
class Slab {
  readonly #normal = new Vector3();
  #low = 0;
  #high = 0;

  fit(normal: Vector3): void {
    this.#normal.copy(normal).normalize();
    const [a, b, c] = ownCorners.map((corner) => this.#normal.dot(corner));
    this.#low = Math.min(a, b, c) - TREE_ROUNDING;
    this.#high = Math.max(a, b, c) + TREE_ROUNDING;
  }

  missesBox({ min, max }: Box3): boolean {
    const { x, y, z } = this.#normal;
    const middle = (x * (min.x + max.x) + y * (min.y + max.y) + z * (min.z + max.z)) / 2;
    const reach = (Math.abs(x) * (max.x - min.x) + Math.abs(y) * (max.y - min.y) + Math.abs(z) * (max.z - min.z)) / 2;
    return middle - reach > this.#high || middle + reach < this.#low;
  }

  missesTriangle({ a, b, c }: Triangle): boolean {
    const heightA = this.#normal.dot(a);
    const heightB = this.#normal.dot(b);
    const heightC = this.#normal.dot(c);
    return Math.min(heightA, heightB, heightC) > this.#high || Math.max(heightA, heightB, heightC) < this.#low;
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

/** Whether one of these faces of a drawn mesh passes through another face, or lies on it; false when aborted. */
export async function overlapsOtherFaces(
  geometry: Geometry,
  faceIds: readonly number[],
  operation?: LongOperation,
): Promise<boolean> {
  const [vertices, faces, drawn] = [geometry.getVertices(), geometry.getFaces(), geometry.getFaceTriangles()];
  const triangleToHalf = new Uint32Array(drawn.length);
  for (const [half, triangle] of drawn.entries()) if (triangle !== NO_ID) triangleToHalf[triangle] = half;
  const read = (half: number, corners: Vector3[]) => {
    for (let at = 0; at < 3; at++)
      corners[at].fromArray(vertices, faces[(half >> 1) * 4 + (at && at + (half & 1))] * 3);
  };
  const tree = pickTreeOf(geometry);
  const overlaps = (half: number) => {
    if (drawn[half] === NO_ID) return false;
    read(half, ownCorners);
    if (own.getArea() < TOUCH ** 2) return false;
    fitSlabs();
    box.setFromPoints(ownCorners).expandByScalar(TREE_ROUNDING);
    return tree.shapecast({
      intersectsBounds: (bounds) => bounds.intersectsBox(box) && !flat.missesBox(bounds) && !along.missesBox(bounds),
      intersectsTriangle(near, triangle) {
        if (flat.missesTriangle(near) || along.missesTriangle(near)) return false;
        if (triangleToHalf[triangle] >> 1 === half >> 1) return false;
        read(triangleToHalf[triangle], otherCorners);
        return doMeet();
      },
    });
  };
  let isFound = false;
  const search = (from: number, to: number) => {
    isFound = faceIds.slice(from, to).some((face) => overlaps(face * 2) || overlaps(face * 2 + 1));
  };
  await runInSlices(faceIds.length, SLICE, search, {
    get aborting() {
      return isFound || operation?.aborting;
    },
  });
  return isFound;
}
