import { Vector3 } from 'three';
import type { Mesh, ProfileGeometry, SceneObject } from '../geometry/contracts';
import { placeByAngle } from './angles';
import type { Edit, LengthTarget, MovedVertex, TypedTarget } from './contracts';
import { placeOnSide } from './crossings';
import { facesAround } from './elements';
import { LEAST_DISTANCE } from './offsets';

type PlaceOf = (vertex: number) => Vector3;

function placeInSolid({ vertexData, halfLimit }: LengthTarget, value: number, isPercentage: boolean, placeOf: PlaceOf) {
  const offset = { alpha: isPercentage ? value / 100 : value, isPercentage, halfLimit };
  return vertexData.map(({ vertexId, startId, endId }): MovedVertex => {
    const [start, end] = [placeOf(startId), placeOf(endId)];
    const length = start.distanceTo(end);
    const distance = Math.max(Math.min(placeOnSide(offset, length), length - LEAST_DISTANCE), LEAST_DISTANCE);
    return { vertexId, place: start.lerp(end, distance / length) };
  });
}

/** Of a sketch the value is always a length, straight across from where the edge was dragged. */
function placeInSketch({ vertexData }: LengthTarget, value: number, placeOf: PlaceOf) {
  return vertexData.map(({ vertexId, startId, endId, sinValue = 1, offset }): MovedVertex => {
    const start = placeOf(startId);
    if (offset) return { vertexId, place: start.addScaledVector(offset, value) };
    const way = placeOf(endId).sub(start);
    const length = endId === vertexId ? value : Math.min(way.length() - LEAST_DISTANCE, value / sinValue);
    return { vertexId, place: start.addScaledVector(way.normalize(), length) };
  });
}

/** The arrays are copied first, since snapshots hold on to the present ones. */
function moveInSolid(mesh: Mesh, moved: readonly MovedVertex[]): void {
  const { geometry } = mesh;
  const vertices = geometry.getVertices().slice();
  for (const { vertexId, place } of moved) place.toArray(vertices, vertexId * 3);
  geometry.setVertices(vertices);
  const changed = [...new Set(moved.flatMap(({ vertexId }) => [...facesAround(geometry, vertexId)]))];
  geometry.updateRenderingBuffers(changed, true);
  geometry.updateFacesAabbAndNormal(changed);
  mesh.computeFaceNormals();
  geometry.computeBoundingBox();
  geometry.computeBoundingSphere();
  if (!geometry.areFaceUVsUsed()) return;
  geometry.setFaceUVs(geometry.getFaceUVs()?.slice());
  geometry.computeUVs(changed, 'Box UV');
}

/** Moves what the last stroke has added to the typed value. Answers a sketch's new geometry; a solid keeps its own. */
export function applyTypedValue(
  object: SceneObject,
  targets: readonly TypedTarget[],
  value: number,
  isPercentage: boolean,
  redraw?: Edit['redraw'],
): ProfileGeometry | undefined {
  const { geometry } = object;
  const placeOf: PlaceOf = geometry.isMesh()
    ? (vertex) => new Vector3().fromArray(geometry.getVertices(), vertex * 3)
    : (vertex) => new Vector3().copy(geometry.getVertices()[vertex]);
  const moved = targets.flatMap((target) => {
    if (target.kind === 'angle') return placeByAngle(target, value, placeOf);
    return geometry.isMesh()
      ? placeInSolid(target, value, isPercentage, placeOf)
      : placeInSketch(target, value, placeOf);
  });
  if (!geometry.isMesh()) return redraw?.(moved);
  if ('computeFaceNormals' in object) moveInSolid(object, moved);
  return undefined;
}
