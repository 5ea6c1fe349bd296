/*
 * Keeps two sets of texture coordinates in step: eight numbers per face, which are stored, and six
 * per triangle, which are drawn. The three projections share one private loop that picks faces by
 * texture slot and hands them to projectOnFace, while layOverBox works in slices on fresh arrays
 * and puts them in place at the end. drawFaceUVs and populateUVsFromAttribute serve the two
 * directions between the sets. Most paths reach the stored set through #faceUVs, which may replace
 * it with zeros.
 */
import { copyAtOnce } from '../../base/arrays';
import { THREEkv } from '../../base/namespace';
import { runPass } from '../../base/slices';
import type { Geometry, Ids, UvKind } from '../contracts';
import { replaceValues } from '../drawn/renderAttribute';
import {
  drawUVsOfFace,
  type Projection,
  projectBox,
  projectFace,
  projectOnFace,
  projectPlane,
  TRIANGLE_CORNERS,
  type UvFaces,
  type UvRange,
} from '../passes/projectUVs';

const SLICE = 10_000;
/**
 * Cosine and sine of a turn by zero degrees.
 */
const UNTURNED = [1, 0] as const;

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
    // An absent table is copied as an empty one, so the clone starts with an array rather than
    // null.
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

  /** Gives a mesh the coordinates of its box while the page stays responsive; its normals need not be there yet. */
  async layOverBox(): Promise<void> {
    const geometry = this._geometry;
    const [range] = this.readRange();
    const faceAmount = geometry.getFaceAmount();
    // Filled aside while the old arrays stay in use, because other work can run between the
    // slices.
    const [faceUVs, drawnUVs] = [new Float32Array(faceAmount * 8), new Float32Array(geometry.getUv().length)];
    // Handing in the new array keeps the default of #describeFaces from being evaluated, which
    // could reset the stored table. The entries after the spread override its normals and its
    // drawn target.
    const faces = { ...this.#describeFaces(faceUVs), faceNormals: null, drawnUVs };
    await runPass(faceAmount, SLICE, (first, end) => {
      for (let face = first; face < end; face++) projectOnFace(faces, projectBox, range, UNTURNED, face);
    });
    // Without this flag the next call of #faceUVs would throw the new table away and start from
    // zeros.
    geometry.setFaceUVsUsed(true);
    this._faceUVs = faceUVs;
    replaceValues(geometry.attributes.uv, drawnUVs);
  }

  /** Shows coordinates that were written from outside; without a list, those of all faces. */
  drawFaceUVs(faceIds?: Ids | null): void {
    const faces = this.#describeFaces();
    const count = faceIds?.length ?? this._geometry.getFaceAmount();
    for (let at = 0; at < count; at++) drawUVsOfFace(faces, faceIds ? faceIds[at] : at);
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
        // A negative entry means that the face has no such half, as with the second one of a
        // triangle; a corner reached only through it keeps its stored value.
        if (triangle < 0) continue;
        const corners = TRIANGLE_CORNERS[half];
        for (let slot = 0; slot < 3; slot++) {
          // Slot 1 of triangle 4 is read from places 26 and 27; the table tells which of the four
          // face corners it is.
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
    // A longer table is kept as it is. A shorter one is not extended but replaced by zeros, so its
    // values are lost.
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
    const [range, angle] = this.readRange(given);
    const turn = [Math.cos(angle), Math.sin(angle)] as const;
    const slots = geometry.areFaceTexturesUsed() ? geometry.getFaceTextures() : null;
    const faces = this.#describeFaces();
    const count = faceIds?.length ?? geometry.getFaceAmount();
    for (let index = 0; index < count; index++) {
      const face = faceIds ? faceIds[index] : index;
      // A negative slot takes every face. Without a texture table each face counts as slot 0, so
      // asking for slot 1 then changes no coordinates.
      if (wantedSlot >= 0 && wantedSlot !== (slots?.[face] ?? 0)) continue;
      projectOnFace(faces, projection, range, turn, face);
    }
    geometry.attributes.uv.needsUpdate = true;
  }

  #describeFaces(faceUVs = this.#faceUVs()): UvFaces {
    const geometry = this._geometry;
    return {
      vertices: geometry.getVertices(),
      faces: geometry.getFaces(),
      faceNormals: geometry.getFaceNormals(),
      faceTriangles: geometry.getFaceTriangles(),
      faceUVs,
      drawnUVs: geometry.getUv(),
    };
  }

  /** The given range, or the box of the mesh. */
  readRange(given?: ArrayLike<number> | null): [UvRange, angle: number] {
    const geometry = this._geometry;
    // An existing box is taken as it stands, so whoever moves vertices has to renew it first.
    if (!given && !geometry.boundingBox) geometry.computeBoundingBox();
    const box = geometry.boundingBox;
    const [lowX, highX, lowY, highY, lowZ, highZ, tileU, tileV, degrees] = given
      ? Array.from(given)
      : [box?.min.x ?? 0, box?.max.x ?? 0, box?.min.y ?? 0, box?.max.y ?? 0, box?.min.z ?? 0, box?.max.z ?? 0, 1, 1, 0];
    // Sizes and tiles of zero become 1 and can serve as divisors: x from -2 to 3 gives width 5,
    // while a flat mesh with equal y bounds gets height 1.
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
    // 90 degrees become about 1.571; a given range of only eight numbers means no turn.
    return [range, ((degrees ?? 0) * Math.PI) / 180];
  }
}

declare module '../../base/namespace' {
  interface KernelMembers {
    UvData: typeof UvData;
  }
}

THREEkv.UvData = UvData;
