import { Vector3 } from 'three';
import type { Geometry, ProfileGeometry } from '../../geometry/contracts';
import { type HoverRecord, isSceneObject } from './hoverSnap';

const other = new Vector3();

/** An edge looks between its two faces. */
function normalOfEdge(geometry: Geometry, edge: number, face: number): Vector3 {
  const normals = geometry.getFaceNormals();
  const sides = geometry.getEdges().subarray(edge * 6 + 4, edge * 6 + 6);
  const normal = new Vector3().fromArray(normals, face * 3);
  const opposite = sides.find((side) => side >= 0 && side !== face);
  return opposite === undefined ? normal : normal.add(other.fromArray(normals, opposite * 3)).normalize();
}

function normalOnSolid(geometry: Geometry, { type, vertexId, edgeId, faceId = 0 }: HoverRecord): Vector3 | undefined {
  if (type === 'vertex') return new Vector3().fromArray(geometry.getVertexNormals(), vertexId * 3);
  if (type === 'edgeMiddle') return normalOfEdge(geometry, edgeId, faceId);
  if (type === 'faceMiddle' || type === 'face') return new Vector3().fromArray(geometry.getFaceNormals(), faceId * 3);
  return undefined;
}

/** Sketches lie flat unless a point of theirs knows better. */
function normalOnSketch(geometry: ProfileGeometry, { type, vertexId }: HoverRecord): Vector3 | undefined {
  const upwards = new Vector3(0, 1, 0);
  if (type === 'edgeMiddle' || type === 'segmentVertex') return upwards;
  if (type !== 'vertex') return undefined;
  const { _normal } = geometry.getVertices()[vertexId];
  return _normal.lengthSq() > 0 ? upwards.copy(_normal) : upwards;
}

/** Which side of the selection the magnet turns to the target; undefined for a place without a side. */
export function findMagnetNormal(record: HoverRecord): Vector3 | undefined {
  if (!isSceneObject(record.object)) return undefined;
  const { geometry } = record.object;
  return geometry.isMesh() ? normalOnSolid(geometry, record) : normalOnSketch(geometry, record);
}
