import { Vector3 } from 'three';
import { THREEkv } from '../base/namespace';
import { RayTree } from '../base/rayTree';
import { type LongOperation, nextTurn, runInSlices } from '../base/slices';
import { publish } from '../base/utilities';
import type { Geometry, Mesh } from '../geometry/contracts';
import { cornerCountOf, polygonsAndGroupsOf } from '../geometry/layout';
import { writeFaceNormal } from '../geometry/passes/normals';
import { copyFacesBasedOnIndices } from './parts/faceSubsets';
import { intersectionRayTriangle } from './triangleIntersections';

const SLICE = 1000;
/** Nearer hits are the face's own neighbours. */
const NEAREST_HIT = 0.05;
/** In millimetres: hits that are no further apart are one crossing. With more, a corner that a ray clips would be one. */
const SAME_PLACE = 0.0001;
/** The cosine from which on a ray runs along a face, and crosses it only by rounding. */
const ALONG = 1e-9;
/** How far from its corners a face is looked at, as a share of the way to its middle. */
const INSET = 0.02;

/** What a ray does where it meets the surface; both where two walls lie on each other. */
const LEAVING = 1;
const ENTERING = 2;

const corners = Array.from({ length: 4 }, () => new Vector3());
const middle = new Vector3();
const nearCorner = new Vector3();
const normal = new Vector3();
const otherNormal = new Vector3();

/** What happens at each place along a ray, in order: one that runs through an edge meets two faces at once. */
function joinHits(hits: { distance: number; kind: number }[]): number[] {
  const crossings: number[] = [];
  let last = -Infinity;
  for (const { distance, kind } of hits.sort((first, second) => first.distance - second.distance)) {
    if (distance - last > SAME_PLACE) crossings.push(kind);
    else crossings[crossings.length - 1] |= kind;
    last = distance;
  }
  return crossings;
}

/** Tells faces that lie inside a solid from those outside. */
class EnclosedFaces {
  readonly #vertices: Float64Array;
  readonly #faces: Int32Array;
  readonly #normals: Float64Array;
  readonly #tree: RayTree;

  constructor(geometry: Geometry) {
    const count = geometry.getFaceAmount();
    this.#vertices = geometry.getVertices();
    this.#faces = geometry.getFaces().subarray(0, count * 4);
    this.#normals = new Float64Array(count * 3);
    for (let face = 0; face < count; face++)
      writeFaceNormal(this.#vertices, this.#faces, face, this.#normals, face * 3);
    this.#tree = new RayTree(this.#vertices, this.#faces);
  }

  /** Nobody sees a face that lies inside with its middle and its corners. */
  has(face: number): boolean {
    const amount = this.#readCorners(face);
    middle.set(0, 0, 0);
    for (let corner = 0; corner < amount; corner++) middle.add(corners[corner]);
    middle.divideScalar(amount);
    normal.fromArray(this.#normals, face * 3).normalize();
    if (!this.#isInside(face, middle)) return false;
    for (let corner = 0; corner < amount; corner++) {
      nearCorner.fromArray(this.#vertices, this.#faces[face * 4 + corner] * 3).lerp(middle, INSET);
      if (!this.#isInside(face, nearCorner)) return false;
    }
    return true;
  }

  /** A ray from an enclosed place on a face leaves more solids than it enters. */
  #isInside(face: number, start: Vector3): boolean {
    const crossings = joinHits(this.#listHits(face, start));
    // Where solids touch, one is left and the next entered. Behind the last one only a wall with two sides looks like that.
    const endsAtDoubleWall = crossings.at(-1) === (LEAVING | ENTERING);
    if (endsAtDoubleWall) return crossings.length % 2 === 1;
    const count = (wanted: number) => crossings.filter((kind) => kind === wanted).length;
    return count(LEAVING) !== count(ENTERING);
  }

  #listHits(face: number, start: Vector3): { distance: number; kind: number }[] {
    const hits: { distance: number; kind: number }[] = [];
    this.#tree.visit(start, normal, (other) => {
      if (other === face) return;
      const slant = otherNormal.fromArray(this.#normals, other * 3).dot(normal);
      if (Math.abs(slant) < ALONG) return;
      const distance = this.#measureWay(start, other);
      if (distance >= NEAREST_HIT) hits.push({ distance, kind: slant > 0 ? LEAVING : ENTERING });
    });
    return hits;
  }

  #readCorners(face: number): number {
    const amount = cornerCountOf(this.#faces, face);
    for (let corner = 0; corner < amount; corner++)
      corners[corner].fromArray(this.#vertices, this.#faces[face * 4 + corner] * 3);
    return amount;
  }

  #measureWay(start: Vector3, face: number): number {
    const isQuad = this.#readCorners(face) === 4;
    const [a, b, c, d] = corners;
    const distance = intersectionRayTriangle(start, normal, a, b, c);
    return isQuad && distance < NEAREST_HIT ? intersectionRayTriangle(start, normal, a, c, d) : distance;
  }
}

/** The faces that are not enclosed; nothing when the user has cancelled. */
async function findOuterFaces(geometry: Geometry, operation?: LongOperation | null): Promise<number[] | null> {
  const enclosed = new EnclosedFaces(geometry);
  const kept: number[] = [];
  const sift = (from: number, to: number) => {
    for (let face = from; face < to; face++) if (!enclosed.has(face)) kept.push(face);
  };
  const isDone = await runInSlices(geometry.getFaceAmount(), SLICE, sift, operation);
  await nextTurn();
  return isDone && !operation?.aborting ? kept : null;
}

/** Removes the faces that lie inside the solid, and answers the number of polygons that are left. */
export async function removeInnerFaces(mesh: Mesh, operation?: LongOperation | null): Promise<number> {
  const { geometry } = mesh;
  const kept = await findOuterFaces(geometry, operation);
  if (!kept || kept.length === 0 || kept.length === geometry.getFaceAmount()) return geometry.getPolygonAmount();
  const { geometry: outer, materialMaps, materialColors, materialParameters } = copyFacesBasedOnIndices(mesh, kept);
  mesh.setMaterialMaps(materialMaps);
  mesh.setMaterialColors(materialColors);
  mesh.setMaterialParameters(materialParameters);
  geometry.setVertices(outer.getVertices());
  geometry.setVertexColors(outer.getVertexColors());
  geometry.setVertexNormals(new Float64Array(outer.getVertices().length));
  geometry.setFaces(outer.getFaces());
  geometry.setFaceNormals(new Float64Array(kept.length * 3));
  geometry.setFaceUVs(outer.getFaceUVs());
  geometry.setFaceTextures(outer.getFaceTextures());
  geometry.setFacePolygonsAndGroups(polygonsAndGroupsOf(outer));
  geometry._groupObject = outer._groupObject;
  geometry._groupIndex = outer._groupIndex;
  return new Set(polygonsAndGroupsOf(outer).filter((_, at) => at % 2 === 0)).size;
}

const functions = { removeInnerFaces };

declare module '../base/utilities' {
  interface FaceUtilsMembers extends Readonly<typeof functions> {}
}

publish(THREEkv.FaceUtils, functions);
