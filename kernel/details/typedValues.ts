import { Vector3 } from 'three';
import type { Mesh, SceneObject } from '../geometry/contracts';
import { isMesh } from '../geometry/isMesh';
import { placeByAngle } from './angles';
import type { Edit, LengthTarget, MovedVertex, SketchEdit, TypedTarget } from './contracts';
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

/**
 * Of a sketch the value is always a length, straight across from where the edge was dragged. The gap stays free on the
 * sides on which vertices slide.
 */
function placeInSketch({ vertexData }: LengthTarget, value: number, gap: number, placeOf: PlaceOf) {
  return vertexData.map(({ vertexId, startId, endId, sinValue = 1, offset }): MovedVertex => {
    const start = placeOf(startId);
    if (offset) return { vertexId, place: start.addScaledVector(offset, value) };
    const way = placeOf(endId).sub(start);
    const length = Math.min(way.length() - gap, value / sinValue);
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

/** Moves what the last stroke has added to the typed value. Answers what becomes of a sketch; a solid keeps its own. */
export function applyTypedValue(
  object: SceneObject,
  targets: readonly TypedTarget[],
  value: number,
  isPercentage: boolean,
  redraw?: Edit['redraw'],
): SketchEdit | undefined {
  const { geometry } = object;
  const placeOf: PlaceOf = geometry.isMesh()
    ? (vertex) => new Vector3().fromArray(geometry.getVertices(), vertex * 3)
    : (vertex) => new Vector3().copy(geometry.getVertices()[vertex]);
  const placeAll = (place: (target: LengthTarget) => MovedVertex[]) =>
    targets.flatMap((target) => (target.kind === 'angle' ? placeByAngle(target, value, placeOf) : place(target)));
  if (isMesh(object)) {
    moveInSolid(
      object,
      placeAll((target) => placeInSolid(target, value, isPercentage, placeOf)),
    );
    return undefined;
  }
  const draw = (gap: number) => redraw?.(placeAll((target) => placeInSketch(target, value, gap, placeOf)));
  // On the far side, nothing would be left of the new edge.
  return draw(0) ?? draw(LEAST_DISTANCE);
}
