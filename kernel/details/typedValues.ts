import { Vector3 } from 'three';
import type { Geometry, Mesh, SceneObject } from '../geometry/contracts';
import { rangeOf } from '../geometry/meshElements';
import { placeByAngle } from './angles';
import type { LengthTarget, TypedTarget } from './contracts';
import { placeOnSide } from './crossings';

const start = new Vector3();
const end = new Vector3();

interface MovedVertex {
  vertexId: number;
  place: Vector3;
}

function placeByLength(
  geometry: Geometry,
  { vertexData, halfLimit }: LengthTarget,
  value: number,
  isPercentage: boolean,
) {
  return vertexData.map(({ vertexId, startId, endId }): MovedVertex => {
    start.fromArray(geometry.getVertices(), startId * 3);
    end.fromArray(geometry.getVertices(), endId * 3).sub(start);
    const length = end.length();
    const offset = { alpha: isPercentage ? value / 100 : value, isPercentage, halfLimit };
    const distance = placeOnSide(offset, length);
    return { vertexId, place: start.clone().addScaledVector(end.normalize(), distance) };
  });
}

/** Of a solid. The arrays are copied first, since snapshots hold on to the present ones. */
function moveVertices(mesh: Mesh, moved: readonly MovedVertex[]): void {
  const { geometry } = mesh;
  const vertices = geometry.getVertices().slice();
  for (const { vertexId, place } of moved) place.toArray(vertices, vertexId * 3);
  geometry.setVertices(vertices);
  const faces = new Set<number>();
  for (const { vertexId } of moved) {
    for (const face of rangeOf(geometry.getVertexFaceStartCount(), geometry.getVertexFaceIds(), vertexId))
      faces.add(face);
  }
  const changed = [...faces];
  geometry.updateRenderingBuffers(changed, true);
  geometry.updateFacesAabbAndNormal(changed);
  mesh.computeFaceNormals();
  geometry.computeBoundingBox();
  geometry.computeBoundingSphere();
  if (!geometry.areFaceUVsUsed()) return;
  geometry.setFaceUVs(geometry.getFaceUVs()?.slice());
  geometry.computeUVs(changed);
}

/** Moves what the last stroke has added to the typed distance. */
export function applyTypedValue(
  object: SceneObject,
  targets: readonly TypedTarget[],
  value: number,
  isPercentage: boolean,
): void {
  if (!('computeFaceNormals' in object)) return;
  const moved = targets.flatMap((target) =>
    target.kind === 'length'
      ? placeByLength(object.geometry, target, value, isPercentage)
      : placeByAngle(target, value, (vertex) => new Vector3().fromArray(object.geometry.getVertices(), vertex * 3)),
  );
  moveVertices(object, moved);
}
