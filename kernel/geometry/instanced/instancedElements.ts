import { type Color, Vector3 } from 'three';
import { DEFAULT_COLOR } from '../../base/constants';
import { THREEkv } from '../../base/namespace';
import { PointTable } from '../../base/weld';

/** A vertex as an object, with the faces and the drawn corners that use it. */
export class Vertex extends Vector3 {
  _ID = -1;
  _normal = new Vector3();
  _color: Color = DEFAULT_COLOR.clone();
  _faceIds: number[] = [];
  _bufferIndexes: number[] = [];

  override clone(): this {
    const copy = new Vertex(this.x, this.y, this.z);
    copy._ID = this._ID;
    copy._normal.copy(this._normal);
    copy._color.copy(this._color);
    copy._faceIds = [...this._faceIds];
    copy._bufferIndexes = [...this._bufferIndexes];
    return copy as this;
  }
}

/** A triangle, or a quad drawn as two. */
export class Face {
  _ID = -1;
  a = -1;
  b = -1;
  c = -1;
  /** -1 for a triangle. */
  d = -1;
  _groupId = 0;
  _polygonId = -1;
  _edgeIds: number[] = [];
  _normal = new Vector3();
  _color: Color = DEFAULT_COLOR.clone();
  _selected = false;
  _textureId = 0;
  _textureLocalId = 0;

  /** Takes the places of the triangles that draw it. */
  constructor(
    public _bufferIndex = -1,
    public _bufferIndex2 = -1,
  ) {}

  /** The vertices in their order: three, or four of a quad. */
  get vertexIds(): number[] {
    return this.d < 0 ? [this.a, this.b, this.c] : [this.a, this.b, this.c, this.d];
  }

  clone(): Face {
    const copy = Object.assign(new Face(), this);
    copy._edgeIds = [...this._edgeIds];
    copy._normal = this._normal.clone();
    copy._color = this._color.clone();
    return copy;
  }
}

/** Faces that are edited as one flat region. */
export class Polygon {
  _ID = -1;
  _textureId = 0;
  _faceIds: number[] = [];
  _vertexIds: number[] = [];
  _normal = new Vector3();

  clone(): Polygon {
    const copy = Object.assign(new Polygon(), this);
    copy._faceIds = [...this._faceIds];
    copy._vertexIds = [...this._vertexIds];
    copy._normal = this._normal.clone();
    return copy;
  }
}

/** Finds the vertex that lies at a point. */
export class UniqueVertices {
  #points = new PointTable();
  #vertices: Vertex[] = [];

  constructor(readonly upscale = 1e6) {}

  get size(): number {
    return this.#vertices.length;
  }

  /** The vertex at the point; the given one when there was none. */
  take(x: number, y: number, z: number, make: () => Vertex): Vertex {
    const { upscale } = this;
    const point = this.#points.add(Math.round(x * upscale), Math.round(y * upscale), Math.round(z * upscale));
    this.#vertices[point] ??= make();
    return this.#vertices[point];
  }

  clone(): UniqueVertices {
    const copy = new UniqueVertices(this.upscale);
    for (const vertex of this.#vertices) copy.take(vertex.x, vertex.y, vertex.z, () => vertex);
    return copy;
  }
}

declare module '../../base/namespace' {
  interface KernelMembers {
    Vertex: typeof Vertex;
    Face: typeof Face;
    Polygon: typeof Polygon;
  }
}

THREEkv.Vertex = Vertex;
THREEkv.Face = Face;
THREEkv.Polygon = Polygon;
