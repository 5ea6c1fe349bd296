import { Euler, MathUtils, Matrix3, Matrix4, type Vector3 } from 'three';
import { DEFAULT_COLOR } from '../../base/constants';
import { Face, Vertex } from '../../geometry/instanced/instancedElements';
import { InstancedGeometry } from '../../geometry/instanced/instancedGeometry';
import { areaVectorOf } from '../planes/planeFrames';

/** The corners of a face in the order in which they are drawn; a triangle has the first three. */
const DRAWN_CORNERS = [0, 1, 2, 0, 2, 3];

/** The places that a mesh tells apart. */
export const toSixDecimals = (value: number): number => Math.round(value * 1e6) / 1e6 + 0;

export const turnByDegrees = (x: number, y: number, z: number): Matrix4 =>
  new Matrix4().makeRotationFromEuler(new Euler(MathUtils.degToRad(x), MathUtils.degToRad(y), MathUtils.degToRad(z)));

/** Moves the vertices, and renews the normals and bounds that follow from them. */
export function transformShape(geometry: InstancedGeometry, matrix: Matrix4): InstancedGeometry {
  const normalMatrix = new Matrix3().getNormalMatrix(matrix);
  geometry.applyMatrixTopology(matrix);
  for (const { _normal } of [...geometry._faces, ...geometry._polygons]) _normal.applyNormalMatrix(normalMatrix);
  geometry.computeBoundingBox();
  geometry.computeBoundingSphere();
  geometry.computeVertexNormals();
  return geometry;
}

/** Gathers faces by the positions of their corners. */
export class ShapeMesh {
  readonly #geometry = new InstancedGeometry();
  readonly #positions: number[] = [];

  get triangleAmount(): number {
    return this.#positions.length / 9;
  }

  /** Corners at one place count once: at the tip of a cone a quad is a triangle. */
  addFace(...points: Vector3[]): void {
    const corners = [...new Set(points.map((point) => this.#weld(point)))];
    if (corners.length < 3) return;
    const isQuad = corners.length === 4;
    const face = new Face(this.triangleAmount, isQuad ? this.triangleAmount + 1 : -1);
    face._ID = this.#geometry._faces.push(face) - 1;
    [face.a, face.b, face.c, face.d = -1] = corners.map(({ _ID }) => _ID);
    areaVectorOf(corners, face._normal).normalize();
    if (isQuad) this.#geometry._hasOnlyTriangles = false;
    for (const vertex of corners) vertex._faceIds.push(face._ID);
    for (const vertex of DRAWN_CORNERS.slice(0, isQuad ? 6 : 3).map((corner) => corners[corner])) {
      vertex._bufferIndexes.push(this.#positions.length / 3);
      this.#positions.push(vertex.x, vertex.y, vertex.z);
    }
  }

  finish(): InstancedGeometry {
    const color = DEFAULT_COLOR.toArray();
    this.#geometry.populateAttributes(
      this.#positions,
      this.#positions.map((_, at) => color[at % 3]),
    );
    this.#geometry.addGroup(0, this.#positions.length / 3, 0);
    return this.#geometry;
  }

  #weld({ x, y, z }: Vector3): Vertex {
    return this.#geometry._uniqueVertices.take(x, y, z, () => {
      const vertex = new Vertex(x, y, z);
      vertex._ID = this.#geometry._vertices.push(vertex) - 1;
      return vertex;
    });
  }
}
