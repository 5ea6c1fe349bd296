import { type Matrix4, Vector3 } from 'three';
import { roundFloat } from '../../base/numbers';
import { PointTable } from '../../base/weld';

const WELD_DIGITS = 4;

const edgeA = new Vector3();
const edgeB = new Vector3();

/** A triangle of an indexed shape. */
export class IndexedFace {
  normal = new Vector3();
  vertexNormals: Vector3[] = [];

  constructor(
    public a: number,
    public b: number,
    public c: number,
  ) {}
}

/** A list of points with triangles between them, as generators write shapes down. */
export class IndexedShape {
  vertices: Vector3[] = [];
  faces: IndexedFace[] = [];

  /** Makes one of vertices that agree to four decimals, and drops triangles that collapse; answers how many went. */
  mergeVertices(): number {
    const before = this.vertices.length;
    const points = new PointTable(before);
    const round = (value: number) => roundFloat(value, 10 ** WELD_DIGITS, WELD_DIGITS);
    const distinct: Vector3[] = [];
    const newIds = this.vertices.map((vertex) => {
      const id = points.add(round(vertex.x), round(vertex.y), round(vertex.z));
      distinct[id] ??= vertex;
      return id;
    });
    for (const face of this.faces) {
      face.a = newIds[face.a];
      face.b = newIds[face.b];
      face.c = newIds[face.c];
    }
    this.vertices = distinct;
    this.faces = this.faces.filter(({ a, b, c }) => a !== b && b !== c && c !== a);
    return before - distinct.length;
  }

  computeFaceNormals(): void {
    for (const { a, b, c, normal } of this.faces) {
      edgeA.subVectors(this.vertices[b], this.vertices[a]);
      edgeB.subVectors(this.vertices[c], this.vertices[a]);
      normal.crossVectors(edgeA, edgeB).normalize();
    }
  }

  /** Large triangles count for more in the normal of a vertex. */
  computeVertexNormals(): void {
    const normals = this.vertices.map(() => new Vector3());
    for (const { a, b, c } of this.faces) {
      edgeA.subVectors(this.vertices[b], this.vertices[a]);
      edgeB.subVectors(this.vertices[c], this.vertices[a]);
      edgeA.cross(edgeB);
      for (const vertex of [a, b, c]) normals[vertex].add(edgeA);
    }
    for (const normal of normals) normal.normalize();
    for (const face of this.faces) face.vertexNormals = [normals[face.a], normals[face.b], normals[face.c]];
  }

  applyMatrix4(matrix: Matrix4): this {
    for (const vertex of this.vertices) vertex.applyMatrix4(matrix);
    return this;
  }
}
