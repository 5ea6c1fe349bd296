import { Matrix4, Quaternion, Vector3 } from 'three';
import { THREEkv } from '../base/namespace';
import { publish } from '../base/utilities';
import type { Geometry, Ids, ProfileGeometry, SceneObject } from '../geometry/contracts';
import { IntersectionPlane } from './intersectionPlane';
import { projectPointOnLine } from './placement';

const geometryFunctions = { mirrorEffect, mirrorOnPivot, mirrorOnLine };
const faceFunctions = { swapFaceVertexIndices };

declare module '../base/utilities' {
  interface GeometryUtilsMembers extends Readonly<typeof geometryFunctions> {}
  interface FaceUtilsMembers extends Readonly<typeof faceFunctions> {}
}

export type MirrorMode = 'x' | 'y' | 'z' | 'custom' | 'rotated';

const point = new Vector3();
const onPlane = new Vector3();
const negation = new Matrix4();

function swap(list: { [place: number]: number }, first: number, second: number): void {
  const kept = list[first];
  list[first] = list[second];
  list[second] = kept;
}

/** Turns faces over; their first corner stays, and texture coordinates stay with their corners. */
export function swapFaceVertexIndices(geometry: Geometry, faceIds?: Ids | null): void {
  const faces = geometry.getFaces();
  const uvs = geometry.getFaceUVs();
  const reverse = (face: number) => {
    const last = faces[face * 4 + 3] < 0 ? 2 : 3;
    swap(faces, face * 4 + 1, face * 4 + last);
    if (!uvs) return;
    swap(uvs, face * 8 + 2, face * 8 + last * 2);
    swap(uvs, face * 8 + 3, face * 8 + last * 2 + 1);
  };
  if (faceIds?.length) for (let at = 0; at < faceIds.length; at++) reverse(faceIds[at]);
  else for (let face = 0; face < geometry.getFaceAmount(); face++) reverse(face);
}

function changeVertices(geometry: Geometry | ProfileGeometry, change: (vertex: Vector3) => void): void {
  if (!geometry.isMesh()) {
    for (const vertex of geometry.getVertices()) change(vertex);
    return;
  }
  const vertices = geometry.getVertices();
  for (let at = 0; at < geometry.getVertexAmount() * 3; at += 3) {
    change(point.fromArray(vertices, at));
    point.toArray(vertices, at);
  }
}

function turnOver(geometry: Geometry): void {
  swapFaceVertexIndices(geometry);
  geometry.computeFaceNormals();
}

/** Mirrors in a plane through the geometry's origin, across an axis or across a normal of one's own. */
export function mirrorEffect(geometry: Geometry | ProfileGeometry, mode: MirrorMode, normal?: Vector3): void {
  if (mode === 'custom' || mode === 'rotated') {
    const plane = new IntersectionPlane(false).setFromPointAndNormal(new Vector3(), normal ?? new Vector3(0, 1, 0));
    changeVertices(geometry, (vertex) => {
      plane.projectPoint(onPlane.copy(vertex));
      vertex.addScaledVector(onPlane.sub(vertex), 2);
    });
  } else {
    negation.makeScale(mode === 'x' ? -1 : 1, mode === 'y' ? -1 : 1, mode === 'z' ? -1 : 1);
    geometry.applyMatrixTopology(negation);
  }
  if (geometry.isMesh()) turnOver(geometry);
  geometry.computeBoundingBox();
  geometry.computeBoundingSphere();
}

/** Reflects every vertex through a point of the geometry's own space. */
export function mirrorOnPivot(geometry: Geometry | ProfileGeometry, pivot: Vector3): void {
  changeVertices(geometry, (vertex) => vertex.addScaledVector(onPlane.subVectors(pivot, vertex), 2));
  geometry.updateRenderingBuffers();
  if (geometry.isMesh()) turnOver(geometry);
  geometry.computeBoundingBox();
  geometry.computeBoundingSphere();
}

/** Turns the object half a turn about the line through A and B. */
export function mirrorOnLine(object: SceneObject, a: Vector3, b: Vector3): void {
  const halfTurn = new Quaternion().setFromAxisAngle(new Vector3().subVectors(b, a).normalize(), Math.PI);
  const foot = projectPointOnLine(object.position, a, b);
  object.quaternion.premultiply(halfTurn);
  object.position.sub(foot).applyQuaternion(halfTurn).add(foot);
  object.updateMatrixWorld();
}

publish(THREEkv.GeometryUtils, geometryFunctions);
publish(THREEkv.FaceUtils, faceFunctions);
