import { Vector3 } from 'three';
import { THREEkv } from '../base/namespace';
import { publish } from '../base/utilities';

/** Normals whose dot product is above this look the same way. */
const SAME_DIRECTION = 0.99999;

const quad = [0, 0, 0, 0];
const edgeA = new Vector3();
const edgeB = new Vector3();
const normals = Array.from({ length: 4 }, () => new Vector3());

/**
 * The corners of the quad that two triangles make, with their common edge as the diagonal from its first to its
 * third corner. The next call reuses the list.
 */
export function findQuad(a0: number, a1: number, a2: number, b0: number, b1: number, b2: number): number[] {
  const isShared = (from: number, to: number) =>
    (b0 === to && b1 === from) || (b1 === to && b2 === from) || (b2 === to && b0 === from);
  const setQuad = (start: number, next: number, last: number, sharedStart: number) => {
    const opposite = sharedStart === b1 ? b2 : sharedStart === b2 ? b0 : b1;
    quad[0] = start;
    quad[1] = next;
    quad[2] = last;
    quad[3] = opposite;
    return quad;
  };
  if (isShared(a0, a1)) return setQuad(a1, a2, a0, a0);
  if (isShared(a1, a2)) return setQuad(a2, a0, a1, a1);
  return setQuad(a0, a1, a2, a2);
}

function setNormal(out: Vector3, a: Vector3, b: Vector3, c: Vector3): Vector3 {
  return out.crossVectors(edgeA.subVectors(b, a), edgeB.subVectors(c, a)).normalize();
}

/** True when both triangles of the quad face the same way, that is when it is flat along its diagonal. */
export function checkIfQuadIsConvex(q0: Vector3, q1: Vector3, q2: Vector3, q3: Vector3): boolean {
  return setNormal(normals[0], q0, q1, q2).dot(setNormal(normals[1], q0, q2, q3)) > SAME_DIRECTION;
}

/** How a quad is best drawn: whole, with its shorter diagonal from corner 0 to 2, or as two triangles. */
interface QuadSplit {
  isQuadConvex: boolean;
  /** Only when it is convex. */
  quadIds: readonly number[];
  /** Only when it is not. */
  triangleIds: readonly (readonly number[])[];
}

const split: QuadSplit = {
  isQuadConvex: false,
  quadIds: [-1, -1, -1, -1],
  triangleIds: [
    [-1, -1, -1],
    [-1, -1, -1],
  ],
};

const AS_GIVEN = [0, 1, 2, 3];
const TURNED = [3, 0, 1, 2];
const ALONG_02 = [
  [0, 1, 2],
  [0, 2, 3],
];
const ALONG_13 = [
  [0, 1, 3],
  [1, 2, 3],
];

/** Answers places among the four corners, in one record for all calls. */
export function optimizeQuadTriangulation(q0: Vector3, q1: Vector3, q2: Vector3, q3: Vector3): QuadSplit {
  const isFlatAlong02 = setNormal(normals[0], q0, q1, q2).dot(setNormal(normals[1], q0, q2, q3)) >= SAME_DIRECTION;
  const isFlatAlong13 = setNormal(normals[2], q0, q1, q3).dot(setNormal(normals[3], q1, q2, q3)) >= SAME_DIRECTION;
  const is02Shorter = q0.distanceTo(q2) <= q1.distanceTo(q3);
  split.isQuadConvex = isFlatAlong02 && isFlatAlong13;
  if (split.isQuadConvex) split.quadIds = is02Shorter ? AS_GIVEN : TURNED;
  else split.triangleIds = is02Shorter ? ALONG_02 : ALONG_13;
  return split;
}

const functions = { findQuad, checkIfQuadIsConvex, optimizeQuadTriangulation };

declare module '../base/utilities' {
  interface FaceUtilsMembers extends Readonly<typeof functions> {}
}

publish(THREEkv.FaceUtils, functions);
