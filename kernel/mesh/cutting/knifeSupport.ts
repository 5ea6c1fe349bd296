import { type Color, type Vector2, Vector3 } from 'three';
import { THREEkv } from '../../base/namespace';
import { PointTable } from '../../base/weld';
import type { FaceMap, Geometry } from '../../geometry/contracts';
import type { IntersectionPlane } from '../../geometry/intersectionPlane';

/** Cut points closer than this are one vertex. */
const POINTS_PER_UNIT = 100_000;

const cutPoint = new Vector3();

/** What one cut pass has written so far. */
export class CutState {
  faceCount = 0;
  readonly #points = new PointTable();
  readonly #vertices: number[] = [];

  constructor(public vertexCount: number) {}

  /** The vertex at a place; the neighbour that shares a cut edge finds the same. True when it is a new one. */
  take(point: Vector3): [vertex: number, isNew: boolean] {
    const known = this.#points.size;
    const round = (value: number) => Math.round(value * POINTS_PER_UNIT);
    const id = this.#points.add(round(point.x), round(point.y), round(point.z));
    if (id === known) this.#vertices[id] = this.vertexCount++;
    return [this.#vertices[id], id === known];
  }
}

/** The faces as they were before a cut pass. */
export interface CutSource {
  faces: Int32Array;
  faceUVs: Float32Array | null;
  faceTextures: Uint8Array | null;
  facePolygonsAndGroups: Uint32Array;
  selectionArray: ArrayLike<number | boolean>;
}

/** 1 in front of the plane, 0 behind it, -1 on it, -2 for the fourth corner of a triangle. */
export type Side = number;

/** Answers the vertex where an edge crosses the plane, and writes its texture coordinates into `outUV`. */
export function computePlanePoint(
  a: Vector3,
  b: Vector3,
  colorA: Color,
  colorB: Color,
  uvA: Vector2,
  uvB: Vector2,
  outUV: Vector2,
  plane: IntersectionPlane,
  vertices: Float64Array,
  useColors: boolean,
  colors: Float32Array | null,
  state: CutState,
): number {
  const [fromA, fromB] = [plane.distanceToVector(a), plane.distanceToVector(b)];
  const share = fromA / (fromA + fromB);
  cutPoint.lerpVectors(a, b, share);
  outUV.lerpVectors(uvA, uvB, share);
  const [vertex, isNew] = state.take(cutPoint);
  if (!isNew) return vertex;
  cutPoint.toArray(vertices, vertex * 3);
  if (useColors && colors) {
    colors[vertex * 3] = colorA.r + (colorB.r - colorA.r) * share;
    colors[vertex * 3 + 1] = colorA.g + (colorB.g - colorA.g) * share;
    colors[vertex * 3 + 2] = colorA.b + (colorB.b - colorA.b) * share;
  }
  return vertex;
}

/** Writes one piece of a cut face: a polygon of its own in the part and the material of that face. */
export function addFace(
  corners: readonly [a: number, b: number, c: number, d: number],
  newFace: number,
  faces: Int32Array,
  useUVs: boolean,
  faceUVs: Float32Array | null,
  cornerUVs: readonly (Vector2 | undefined)[],
  useTextures: boolean,
  faceTextures: Uint8Array | null,
  polygonsAndGroups: Uint32Array,
  _state: CutState,
  oldFace: number,
  source: CutSource,
): void {
  for (let corner = 0; corner < 4; corner++) faces[newFace * 4 + corner] = corners[corner];
  polygonsAndGroups[newFace * 2] = newFace;
  polygonsAndGroups[newFace * 2 + 1] = source.facePolygonsAndGroups[oldFace * 2 + 1];
  if (useTextures && faceTextures) faceTextures[newFace] = source.faceTextures?.[oldFace] ?? 0;
  if (!useUVs || !faceUVs) return;
  for (let corner = 0; corner < 4; corner++) cornerUVs[corner]?.toArray(faceUVs, newFace * 8 + corner * 2);
}

type Flags = (number | boolean)[];

/** An uncut face stays selected when none of it lies behind the plane. */
export function handleSelection0(isSelected: boolean, sides: readonly Side[], flags: Flags, face: number): void {
  flags[face] = isSelected && !sides.includes(0) ? 1 : 0;
}

/** Of the pieces of a selected face those in front of the plane stay selected; the first lies on the given side. */
function flagPieces(isSelected: boolean, firstSide: Side, flags: Flags, first: number, pieces: number): void {
  for (let piece = 0; piece < pieces; piece++) {
    const isInFront = piece === 0 ? firstSide === 1 : firstSide !== 1;
    flags[first + piece] = isSelected && isInFront ? 1 : 0;
  }
}

export function handleSelection2(isSelected: boolean, loneSide: Side, flags: Flags, firstFace: number): void {
  flagPieces(isSelected, loneSide, flags, firstFace, 2);
}

export function handleSelection3(isSelected: boolean, loneSide: Side, flags: Flags, firstFace: number): void {
  flagPieces(isSelected, loneSide, flags, firstFace, 3);
}

export function getFacesFromSelection(geometry: Geometry, flags: ArrayLike<number | boolean>): number[] {
  return Array.from({ length: geometry.getFaceAmount() }, (_, face) => face).filter((face) => flags[face]);
}

export function getPolygonsFromSelection(geometry: Geometry, flags: ArrayLike<number | boolean>): number[] {
  return geometry.polygonsFromFaces(getFacesFromSelection(geometry, flags));
}

/** The flagged faces that stand on marked vertices: what a sweep has pushed beyond the end of its path. */
export function getFacesFromSelectionAccordingToVertexMap(
  geometry: Geometry,
  flags: ArrayLike<number | boolean>,
  vertices: FaceMap,
): number[] {
  const faces = geometry.getFaces();
  return getFacesFromSelection(geometry, flags).filter((face) =>
    faces.subarray(face * 4, face * 4 + 4).some((vertex) => vertex >= 0 && Boolean(vertices[vertex])),
  );
}

const functions = {
  computePlanePoint,
  addFace,
  handleSelection0,
  handleSelection2,
  handleSelection3,
  getFacesFromSelection,
  getPolygonsFromSelection,
  getFacesFromSelectionAccordingToVertexMap,
};

declare module '../../base/namespace' {
  interface KernelMembers {
    KnifeToolUtils: Readonly<typeof functions>;
  }
}

THREEkv.KnifeToolUtils = functions;
