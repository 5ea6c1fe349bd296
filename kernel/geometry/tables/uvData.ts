import { Triangle, Vector3 } from 'three';
import { copyAtOnce } from '../../base/arrays';
import { THREEkv } from '../../base/namespace';
import type { Geometry, Ids, UvKind } from '../contracts';
import { axisPlaneOf } from '../drawn/triangleNormals';

/** Places of u and v on the face, of both render triangles of a quad. */
const FIRST_TRIANGLE = [0, 1, 2];
const SECOND_TRIANGLE = [0, 2, 3];

/** The ranges that a projection lays the texture over; a flat object has no depth to divide by. */
interface Range {
  lowX: number;
  lowY: number;
  lowZ: number;
  width: number;
  height: number;
  depth: number;
  tileU: number;
  tileV: number;
}

const normal = new Vector3();
const cornerA = new Vector3();
const cornerB = new Vector3();
const cornerC = new Vector3();

/** The unit normal of a face: the stored one is longer while sculpting, and a new mesh has none yet. */
function unitNormalOf(geometry: Geometry, face: number): Vector3 {
  normal.fromArray(geometry.getFaceNormals(), face * 3);
  if (normal.lengthSq() > 0) return normal.normalize();
  const [vertices, faces] = [geometry.getVertices(), geometry.getFaces()];
  cornerA.fromArray(vertices, faces[face * 4] * 3);
  cornerB.fromArray(vertices, faces[face * 4 + 1] * 3);
  cornerC.fromArray(vertices, faces[face * 4 + 2] * 3);
  return Triangle.getNormal(cornerA, cornerB, cornerC, normal);
}

/** Writes u and v of the point (x, y, z) on a face with the normal (nx, ny, nz). */
type Projection = (
  out: Float64Array,
  range: Range,
  x: number,
  y: number,
  z: number,
  nx: number,
  ny: number,
  nz: number,
) => void;

function set(out: Float64Array, u: number, v: number): void {
  out[0] = u;
  out[1] = v;
}

const projectFace: Projection = (out, range, x, y, z, nx, ny, nz) => {
  const { tileU, tileV } = range;
  const [alongX, alongY, alongZ] = [
    (x - range.lowX) / range.width,
    (y - range.lowY) / range.height,
    (z - range.lowZ) / range.depth,
  ];
  const plane = axisPlaneOf(nx, ny, nz);
  if (plane === 'YZ') set(out, alongZ / tileU, alongY / tileV);
  else if (plane === 'XZ') set(out, alongZ / tileV, alongX / tileU);
  else set(out, alongX / tileU, alongY / tileV);
};

const projectBox: Projection = (out, range, x, y, z, nx, ny, nz) => {
  const { lowX, lowY, lowZ, width, height, depth, tileU, tileV } = range;
  const plane = axisPlaneOf(nx, ny, nz);
  if (plane === 'YZ') set(out, (z * nx - lowZ) / (depth * tileV), (y - lowY) / (height * tileU));
  else if (plane === 'XZ') set(out, (z * ny - lowZ) / (depth * tileV), (-x - lowX) / (width * tileU));
  else set(out, (-x * nz - lowX) / (width * tileV), (y - lowY) / (height * tileU));
};

const projectPlane: Projection = (out, range, x, _y, z) =>
  set(out, (z - range.lowZ) / (range.depth * range.tileU), (x - range.lowX) / (range.width * range.tileV));

/** The texture coordinates of the face corners, which are stored with the object. */
export class UvData {
  /** u, v of the four corners of each face. */
  _faceUVs: Float32Array | null = null;
  readonly _geometry: Geometry;

  constructor(geometry: Geometry) {
    this._geometry = geometry;
  }

  clone(owner: Geometry, copyArray = copyAtOnce): UvData {
    const copy = new UvData(owner);
    copy._faceUVs = copyArray(this._faceUVs ?? new Float32Array(0));
    return copy;
  }

  getFaceUVs(): Float32Array | null {
    return this._faceUVs;
  }

  setFaceUVs(uvs: Float32Array | null): void {
    this._faceUVs = uvs;
  }

  /** Lays a texture over the faces; `range` is x, y and z from and to, the tiles along u and v, and a turn in degrees. */
  computeUVs(faceIds?: Ids | null, kind: UvKind = 'Face UV', range?: ArrayLike<number> | null, slot = -1): void {
    if (kind === 'Face UV') this.computeFaceUvs(faceIds, range, slot);
    if (kind === 'Box UV') this.computeBoxUvs(faceIds, range, slot);
    if (kind === 'Plane UV') this.computePlanarUvs(faceIds, range, slot);
  }

  computeFaceUvs(faceIds?: Ids | null, range?: ArrayLike<number> | null, slot = -1): void {
    this.#project(projectFace, faceIds, range, slot);
  }

  computeBoxUvs(faceIds?: Ids | null, range?: ArrayLike<number> | null, slot = -1): void {
    this.#project(projectBox, faceIds, range, slot);
  }

  computePlanarUvs(faceIds?: Ids | null, range?: ArrayLike<number> | null, slot = -1): void {
    this.#project(projectPlane, faceIds, range, slot);
  }

  /** Shows coordinates that were written from outside; without a list, those of all faces. */
  drawFaceUVs(faceIds?: Ids | null): void {
    const uvs = this.#faceUVs();
    const count = faceIds?.length ?? this._geometry.getFaceAmount();
    for (let at = 0; at < count; at++) this.#draw(faceIds ? faceIds[at] : at, uvs);
    this._geometry.attributes.uv.needsUpdate = true;
  }

  /** Takes the coordinates over from what is drawn. */
  populateUVsFromAttribute(): void {
    const geometry = this._geometry;
    const uvs = this.#faceUVs();
    const drawn = geometry.getUv();
    const triangles = geometry.getFaceTriangles();
    for (let face = 0; face < geometry.getFaceAmount(); face++) {
      for (let half = 0; half < 2; half++) {
        const triangle = triangles[face * 2 + half];
        if (triangle < 0) continue;
        const corners = half === 0 ? FIRST_TRIANGLE : SECOND_TRIANGLE;
        for (let slot = 0; slot < 3; slot++) {
          uvs[face * 8 + corners[slot] * 2] = drawn[triangle * 6 + slot * 2];
          uvs[face * 8 + corners[slot] * 2 + 1] = drawn[triangle * 6 + slot * 2 + 1];
        }
      }
    }
  }

  /** The coordinates of all faces, made when the geometry had none. */
  #faceUVs(): Float32Array {
    const geometry = this._geometry;
    const length = geometry.getFaceAmount() * 8;
    if (!geometry.areFaceUVsUsed() || !this._faceUVs || this._faceUVs.length < length) {
      geometry.setFaceUVsUsed(true);
      this._faceUVs = new Float32Array(length);
    }
    return this._faceUVs;
  }

  #project(
    projection: Projection,
    faceIds: Ids | null | undefined,
    given: ArrayLike<number> | null | undefined,
    wantedSlot: number,
  ): void {
    const geometry = this._geometry;
    const [range, angle] = this.#readRange(given);
    const [cos, sin] = [Math.cos(angle), Math.sin(angle)];
    const slots = geometry.areFaceTexturesUsed() ? geometry.getFaceTextures() : null;
    const [vertices, faces] = [geometry.getVertices(), geometry.getFaces()];
    const uvs = this.#faceUVs();
    const point = new Float64Array(2);
    const count = faceIds?.length ?? geometry.getFaceAmount();
    for (let index = 0; index < count; index++) {
      const face = faceIds ? faceIds[index] : index;
      if (wantedSlot >= 0 && wantedSlot !== (slots?.[face] ?? 0)) continue;
      const { x: nx, y: ny, z: nz } = unitNormalOf(geometry, face);
      const corners = faces[face * 4 + 3] < 0 ? 3 : 4;
      for (let corner = 0; corner < corners; corner++) {
        const at = faces[face * 4 + corner] * 3;
        projection(point, range, vertices[at], vertices[at + 1], vertices[at + 2], nx, ny, nz);
        const u = point[0] - 0.5;
        const v = point[1] - 0.5;
        uvs[face * 8 + corner * 2] = cos * u - sin * v + 0.5;
        uvs[face * 8 + corner * 2 + 1] = cos * v + sin * u + 0.5;
      }
      this.#draw(face, uvs);
    }
    geometry.attributes.uv.needsUpdate = true;
  }

  #draw(face: number, uvs: Float32Array): void {
    const drawn = this._geometry.getUv();
    const triangles = this._geometry.getFaceTriangles();
    for (let half = 0; half < 2; half++) {
      const triangle = triangles[face * 2 + half];
      if (!(triangle >= 0)) continue;
      const corners = half === 0 ? FIRST_TRIANGLE : SECOND_TRIANGLE;
      for (let slot = 0; slot < 3; slot++) {
        drawn[triangle * 6 + slot * 2] = uvs[face * 8 + corners[slot] * 2];
        drawn[triangle * 6 + slot * 2 + 1] = uvs[face * 8 + corners[slot] * 2 + 1];
      }
    }
  }

  #readRange(given?: ArrayLike<number> | null): [Range, angle: number] {
    const geometry = this._geometry;
    if (!given && !geometry.boundingBox) geometry.computeBoundingBox();
    const box = geometry.boundingBox;
    const [lowX, highX, lowY, highY, lowZ, highZ, tileU, tileV, degrees] = given
      ? Array.from(given)
      : [box?.min.x ?? 0, box?.max.x ?? 0, box?.min.y ?? 0, box?.max.y ?? 0, box?.min.z ?? 0, box?.max.z ?? 0, 1, 1, 0];
    const range = {
      lowX,
      lowY,
      lowZ,
      width: highX - lowX || 1,
      height: highY - lowY || 1,
      depth: highZ - lowZ || 1,
      tileU: tileU || 1,
      tileV: tileV || 1,
    };
    return [range, ((degrees ?? 0) * Math.PI) / 180];
  }
}

declare module '../../base/namespace' {
  interface KernelMembers {
    UvData: typeof UvData;
  }
}

THREEkv.UvData = UvData;
