import { Box3, Plane, Triangle, Vector3 } from 'three';
import { pickTreeOf } from '../../base/pickTree';
import type { Geometry } from '../../geometry/contracts';
import { NO_ID } from '../../geometry/layout';

/** Faces that meet by less than this only touch. */
const TOUCH = 1e-4;
/** The tree holds 32 bits. */
const TREE_ROUNDING = 1e-3;
/** This share at both ends of a line of crossing belongs to the corners that neighbours have in common. */
const SHARED_END = 0.01;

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
  return from < to;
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

/** Whether one of these faces of a drawn mesh passes through another face, or lies on it. */
export function overlapsOtherFaces(geometry: Geometry, faceIds: readonly number[]): boolean {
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
    box.setFromPoints(ownCorners).expandByScalar(TREE_ROUNDING);
    return tree.shapecast({
      intersectsBounds: (bounds) => bounds.intersectsBox(box),
      intersectsTriangle(near, triangle) {
        if (triangleToHalf[triangle] >> 1 === half >> 1 || !box.intersectsTriangle(near)) return false;
        read(triangleToHalf[triangle], otherCorners);
        return doMeet();
      },
    });
  };
  return faceIds.some((face) => overlaps(face * 2) || overlaps(face * 2 + 1));
}
