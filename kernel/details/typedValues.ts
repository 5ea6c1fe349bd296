/*
 * Puts the vertices of the last edit where a typed value wants them. Each target is turned into
 * moved vertices, by angle or by length, measured from the places the geometry has now. A solid is
 * then changed in place, unless a face would turn over; a sketch is left alone and the edit's own
 * redraw makes a new one. Undefined means that the value was refused or nothing could be redrawn.
 */
import { Vector3 } from 'three';
import type { Geometry, Mesh, SceneObject } from '../geometry/contracts';
import { isMesh } from '../geometry/isMesh';
import { cornersOfFace, readVertex } from '../geometry/meshElements';
import { placeByAngle } from './angles';
import type { Edit, LengthTarget, MovedVertex } from './contracts';
import { placeOnSide } from './crossings';
import { facesAround } from './elements';
import { LEAST_DISTANCE } from './offsets';

type PlaceOf = (vertex: number) => Vector3;

function placeInSolid({ vertexData, halfLimit }: LengthTarget, value: number, isPercentage: boolean, placeOf: PlaceOf) {
  const offset = { alpha: isPercentage ? value / 100 : value, isPercentage, halfLimit };
  return vertexData.map(({ vertexId, startId, endId }): MovedVertex => {
    const [start, end] = [placeOf(startId), placeOf(endId)];
    const length = start.distanceTo(end);
    // Keeps the vertex off both ends: on a side of 100, a result of 500 stops LEAST_DISTANCE short
    // of 100.
    const distance = Math.max(Math.min(placeOnSide(offset, length), length - LEAST_DISTANCE), LEAST_DISTANCE);
    return { vertexId, place: start.lerp(end, distance / length) };
  });
}

/** Of a sketch the value is always a length, straight across from where the edge was dragged. */
function placeInSketch({ vertexData }: LengthTarget, value: number, placeOf: PlaceOf) {
  return vertexData.map(({ vertexId, startId, endId, sinValue = 1, offset }): MovedVertex => {
    const start = placeOf(startId);
    // With an offset the vertex moves freely along it, with no far end to stop at.
    if (offset) return { vertexId, place: start.addScaledVector(offset, value) };
    const way = placeOf(endId).sub(start);
    // The value is measured straight across, the way along a leaning side: with a sine of 0.5, 20
    // across is 40 along. It ends at the far vertex at the latest.
    const length = Math.min(way.length(), value / sinValue);
    return { vertexId, place: start.addScaledVector(way.normalize(), length) };
  });
}

/**
 * Two sets, because area answers with a vector of the set it was given; with a shared one the
 * second call would overwrite the first result.
 */
const before = [new Vector3(), new Vector3(), new Vector3()];
const after = [new Vector3(), new Vector3(), new Vector3()];

/** Whether a face, as it is drawn, comes to lie the other way round. */
function turnsOver(geometry: Geometry, face: number, vertices: ArrayLike<number>): boolean {
  const [first, ...others] = cornersOfFace(geometry, face);
  const area = (places: Vector3[], corners: number[], from: ArrayLike<number>) => {
    for (const [at, corner] of corners.entries()) places[at].fromArray(from, corner * 3);
    return places[1].sub(places[0]).cross(places[2].sub(places[0]));
  };
  // The face is taken as a fan from its first corner: 0, 1, 2, 3 gives the triangles 0, 1, 2 and
  // 0, 2, 3.
  return others.slice(1).some((corner, at) => {
    const triangle = [first, others[at], corner];
    // Opposite normals give a negative product. A triangle pressed flat gives 0 and does not count
    // as turned.
    return area(before, triangle, geometry.getVertices()).dot(area(after, triangle, vertices)) < 0;
  });
}

/** The arrays are copied first, since snapshots hold on to the present ones. False when faces would fold over others. */
function moveInSolid(mesh: Mesh, moved: readonly MovedVertex[]): boolean {
  const { geometry } = mesh;
  const vertices = geometry.getVertices().slice();
  for (const { vertexId, place } of moved) place.toArray(vertices, vertexId * 3);
  // A face with several moved corners turns up once for each, and the set keeps it once.
  const changed = [...new Set(moved.flatMap(({ vertexId }) => [...facesAround(geometry, vertexId)]))];
  // Checked on the copy before the geometry is touched, so a refused value leaves the mesh as it
  // was.
  if (changed.some((face) => turnsOver(geometry, face, vertices))) return false;
  geometry.setVertices(vertices);
  geometry.updateRenderingBuffers(changed, true);
  geometry.updateFacesAabbAndNormal(changed);
  mesh.computeFaceNormals();
  geometry.computeBoundingBox();
  geometry.computeBoundingSphere();
  if (!geometry.areFaceUVsUsed()) return true;
  geometry.setFaceUVs(geometry.getFaceUVs()?.slice());
  geometry.computeUVs(changed, 'Box UV');
  return true;
}

/** Moves what the last edit has added to the typed value. Answers what else becomes of the object; nothing when refused. */
export function applyTypedValue(
  object: SceneObject,
  { targets = [], redraw, selectedEdges }: Edit,
  value: number,
  isPercentage: boolean,
): Edit | undefined {
  const { geometry } = object;
  const placeOf: PlaceOf = (vertex) => readVertex(geometry, vertex);
  const placeAll = (place: (target: LengthTarget) => MovedVertex[]) =>
    targets.flatMap((target) => (target.kind === 'angle' ? placeByAngle(target, value, placeOf) : place(target)));
  if (isMesh(object)) {
    const moved = placeAll((target) => placeInSolid(target, value, isPercentage, placeOf));
    return moveInSolid(object, moved) ? { selectedEdges } : undefined;
  }
  return redraw?.(placeAll((target) => placeInSketch(target, value, placeOf)));
}
