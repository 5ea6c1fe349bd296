import { Vector3 } from 'three';
import type { Geometry, ProfileGeometry } from '../../geometry/contracts';
import { middleOfFace } from './faceCorners';
import { type HoverRecord, isSceneObject } from './hoverSnap';

/** Where the magnet holds the selection, and which of its sides it turns to the target. */
interface MagnetGrip {
  readonly point: Vector3;
  readonly normal: Vector3;
}

const other = new Vector3();

/** An edge looks between its two faces. */
function normalOfEdge(geometry: Geometry, edge: number, face: number): Vector3 {
  const normals = geometry.getFaceNormals();
  const sides = geometry.getEdges().subarray(edge * 6 + 4, edge * 6 + 6);
  const normal = new Vector3().fromArray(normals, face * 3);
  const opposite = sides.find((side) => side >= 0 && side !== face);
  return opposite === undefined ? normal : normal.add(other.fromArray(normals, opposite * 3)).normalize();
}

function gripSolid(geometry: Geometry, record: HoverRecord): MagnetGrip | undefined {
  const { type, vertexId, edgeId, faceId = 0, object } = record;
  const point = record.point.clone();
  const normal = new Vector3().fromArray(geometry.getFaceNormals(), faceId * 3);
  switch (type) {
    case 'vertex':
      point.fromArray(geometry.getVertices(), vertexId * 3).applyMatrix4(object.matrixWorld);
      return { point, normal: normal.fromArray(geometry.getVertexNormals(), vertexId * 3) };
    case 'edgeMiddle': {
      const [vertices, edges] = [geometry.getVertices(), geometry.getEdges()];
      point.fromArray(vertices, edges[edgeId * 6] * 3).add(other.fromArray(vertices, edges[edgeId * 6 + 1] * 3));
      point.multiplyScalar(0.5).applyMatrix4(object.matrixWorld);
      return { point, normal: normalOfEdge(geometry, edgeId, faceId) };
    }
    case 'faceMiddle':
      return { point: middleOfFace(geometry, faceId, object.matrixWorld, point), normal };
    case 'face':
      return { point, normal };
    default:
      return undefined;
  }
}

/** Sketches lie flat unless a point of theirs knows better. */
function gripSketch(geometry: ProfileGeometry, { type, vertexId, point, object }: HoverRecord): MagnetGrip | undefined {
  const normal = new Vector3(0, 1, 0);
  if (type === 'edgeMiddle' || type === 'segmentVertex') return { point: point.clone(), normal };
  if (type !== 'vertex') return undefined;
  const vertex = geometry.getVertices()[vertexId];
  if (vertex._normal.lengthSq() > 0) normal.copy(vertex._normal);
  return { point: new Vector3().copy(vertex).applyMatrix4(object.matrixWorld), normal };
}

/** Reads anew what was picked, since its object may have moved; undefined for a place without a side. */
export function findMagnetGrip(record: HoverRecord): MagnetGrip | undefined {
  if (!isSceneObject(record.object)) return undefined;
  const { geometry } = record.object;
  return geometry.isMesh() ? gripSolid(geometry, record) : gripSketch(geometry, record);
}
