import { type Matrix4, Vector3 } from 'three';
import type { Geometry } from '../../geometry/contracts';
import { cornersOfFace } from '../../geometry/meshElements';

interface FaceEdge {
  readonly id: number;
  readonly vertexA: number;
  readonly vertexB: number;
  /** The ends in the scene; the next edge writes over them. */
  readonly a: Vector3;
  readonly b: Vector3;
}

const a = new Vector3();
const b = new Vector3();
const corner = new Vector3();

export function* edgesOfFace(geometry: Geometry, face: number, matrix: Matrix4): Generator<FaceEdge, undefined> {
  const [vertices, edges] = [geometry.getVertices(), geometry.getEdges()];
  const [start, count] = geometry.getFaceEdgeStartCount().subarray(face * 2, face * 2 + 2);
  for (const id of geometry.getFaceEdgeIds().subarray(start, start + count)) {
    const [vertexA, vertexB] = [edges[id * 6], edges[id * 6 + 1]];
    a.fromArray(vertices, vertexA * 3).applyMatrix4(matrix);
    b.fromArray(vertices, vertexB * 3).applyMatrix4(matrix);
    yield { id, vertexA, vertexB, a, b };
  }
}

export function middleOfFace(geometry: Geometry, face: number, matrix: Matrix4, out: Vector3): Vector3 {
  const corners = cornersOfFace(geometry, face);
  const vertices = geometry.getVertices();
  out.set(0, 0, 0);
  for (const vertex of corners) out.add(corner.fromArray(vertices, vertex * 3));
  return out.divideScalar(corners.length).applyMatrix4(matrix);
}
