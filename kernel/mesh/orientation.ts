import { Vector3 } from 'three';
import { THREEkv } from '../base/namespace';
import { publish } from '../base/utilities';
import type { Mesh } from '../geometry/contracts';
import { IntersectionPlane } from '../geometry/intersectionPlane';

const FLATNESS = 0.01;

const plane = new IntersectionPlane(false);
const offset = new Vector3();
const vertex = new Vector3();
const direction = new Vector3();

/** Of the points with the smallest v the one with the smallest u: there the loop surely turns outward. */
function findExtremePoint(coordinates: Float64Array): number {
  let extreme = 0;
  for (let point = 1; point * 2 < coordinates.length; point++) {
    const dv = coordinates[point * 2 + 1] - coordinates[extreme * 2 + 1];
    if (dv < 0 || (dv === 0 && coordinates[point * 2] < coordinates[extreme * 2])) extreme = point;
  }
  return extreme;
}

/** True when the loop runs counter-clockwise for somebody who looks from the tip of the normal. */
export function checkPointsOrientation(points: readonly Vector3[], normal: Vector3): boolean {
  const count = points.length;
  if (count === 0) return false;
  plane.setFromPointAndNormal(points[0], normal);
  const coordinates = new Float64Array(count * 2);
  for (let point = 0; point < count; point++) {
    offset.subVectors(points[point], plane._center);
    coordinates[point * 2] = offset.dot(plane._dx);
    coordinates[point * 2 + 1] = offset.dot(plane._dy);
  }
  const extreme = findExtremePoint(coordinates);
  if (count < 3) return extreme === 0;
  const before = ((extreme + count - 1) % count) * 2;
  const after = ((extreme + 1) % count) * 2;
  const [u, v] = [coordinates[extreme * 2], coordinates[extreme * 2 + 1]];
  const turn = (u - coordinates[before]) * (coordinates[after + 1] - v);
  return turn - (v - coordinates[before + 1]) * (coordinates[after] - u) < 0;
}

function placedVertex(mesh: Mesh, index: number): Vector3 {
  return vertex.fromArray(mesh.geometry.getVertices(), index * 3).applyMatrix4(mesh.matrix);
}

export function lieInOnePlane(meshes: readonly Mesh[]): boolean {
  if (meshes.length === 0) return false;
  const smallest = meshes.reduce((least, mesh) =>
    mesh.geometry.getVertexAmount() < least.geometry.getVertexAmount() ? mesh : least,
  );
  const amount = smallest.geometry.getVertexAmount();
  if (amount === 0) return false;
  const points = Array.from({ length: amount }, (_, index) => placedVertex(smallest, index).clone());
  plane.setFromNeighborPoints(points[0], points);
  return meshes.every((mesh) => {
    for (let index = 0; index < mesh.geometry.getVertexAmount(); index++) {
      if (plane.classifyPointSide(placedVertex(mesh, index), FLATNESS) !== -1) return false;
    }
    return true;
  });
}

/** True when all meshes are open surfaces that lie in one common plane. */
export const checkIfMeshesAreFlatAndCoplanar = (meshes: readonly Mesh[]): boolean =>
  !meshes.some((mesh) => mesh.geometry.isManifold()) && lieInOnePlane(meshes);

/** The distance from the endless line through a and b; from a when both are one point. */
export function pointToLineDistance(point: Vector3, a: Vector3, b: Vector3): number {
  direction.subVectors(b, a);
  const length = direction.length();
  offset.subVectors(point, a);
  return length === 0 ? offset.length() : offset.cross(direction).length() / length;
}

const functions = { checkPointsOrientation, checkIfMeshesAreFlatAndCoplanar, pointToLineDistance };

declare module '../base/utilities' {
  interface GeometryUtilsMembers extends Readonly<typeof functions> {}
}

publish(THREEkv.GeometryUtils, functions);
