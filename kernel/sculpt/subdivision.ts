import { MathUtils, Vector3 } from 'three';
import { extendArray } from '../base/arrays';
import { THREEkv } from '../base/namespace';
import { PairTable } from '../base/pairTable';
import type { Geometry, Ids } from '../geometry/contracts';
import { NO_ID, NUMBERS_PER_FACE } from '../geometry/layout';
import { pointInsideTriangle, triangleInsideSphere } from '../mesh/triangleIntersections';
import { ringsOf } from './dynamicRings';
import { SculptUtils } from './sculptUtils';
import { smoothTangent } from './smoothing';
import type { StrokeJournal } from './strokeJournal';
import { MASK, paintOf } from './vertexLists';

/** Names the side of a triangle that is split: 1 from its first corner, 2 from its second, 3 from its third. */
type SplitCode = 0 | 1 | 2 | 3;

const MOST_REFINEMENTS = 8;
/** More faces than this take their surroundings along, so that the detail fades out. */
const FEW_FACES = 5;
const WIDENING_RINGS = 3;
/** An arc rises above its chord by about this much of the chord, per radian. */
const ARC_RISE = 0.12;

const pointA = new Vector3();
const pointB = new Vector3();
const pointC = new Vector3();
const normalA = new Vector3();
const normalB = new Vector3();
const rise = new Vector3();
const chord = new Vector3();

interface SubdivisionData {
  _geometry: Geometry;
  _center: Vector3;
  _radius2: number;
  /** The squared length above which a side is split. */
  _edgeMax2: number;
  _journal?: StrokeJournal | undefined;
}

const listRange = (from: number, to: number) => Uint32Array.from({ length: to - from }, (_, index) => from + index);
const toUnit = (normal: Vector3) => (normal.lengthSq() > 0 ? normal.normalize() : normal.set(1, 0, 0));

function writeMean(values: Float64Array | Float32Array, a: number, b: number, middle: number): void {
  for (let part = 0; part < 3; part++) values[middle * 3 + part] = (values[a * 3 + part] + values[b * 3 + part]) / 2;
}

/** Puts a new vertex where the surface would run between two others, by their normals. */
function placeOnArc(geometry: Geometry, a: number, b: number, middle: number): void {
  const [positions, normals] = [geometry.getVertices(), geometry.getVertexNormals()];
  const { colors, materials } = paintOf(geometry);
  for (const values of [positions, normals, colors, materials]) writeMean(values, a, b, middle);
  chord.fromArray(positions, a * 3).sub(pointB.fromArray(positions, b * 3));
  toUnit(normalA.fromArray(normals, a * 3));
  toUnit(normalB.fromArray(normals, b * 3));
  const height = ARC_RISE * Math.acos(MathUtils.clamp(normalA.dot(normalB), -1, 1)) * chord.length();
  const isHollow = chord.dot(normalA.sub(normalB)) < 0;
  rise.fromArray(normals, middle * 3).setLength(isHollow ? -height : height);
  pointC
    .fromArray(positions, middle * 3)
    .add(rise)
    .toArray(positions, middle * 3);
}

/** One refinement of a mesh in dynamic topology; it keeps rings and octree leaves in step. */
export class Subdivision {
  /** The sides that were split, in the order of their new vertices. */
  readonly _verticesMap = new PairTable();
  readonly #firstVertex: number;
  readonly #rings;

  constructor(readonly subData: SubdivisionData) {
    this.#firstVertex = subData._geometry.getVertexAmount();
    this.#rings = ringsOf(subData._geometry);
  }

  /** Splits what is too long of these faces; answers them, the new ones and those around. */
  subdivide(faces: Uint32Array): Uint32Array {
    const { _geometry: geometry, _journal: journal } = this.subData;
    const dynamic = geometry._dynamicData;
    const firstFace = geometry.getFaceAmount();
    const { chosen, codes } = this.initSplit(faces);
    if (chosen.length === 0) return faces;
    const widened = chosen.length > FEW_FACES ? dynamic.expandsFaces(chosen, WIDENING_RINGS) : chosen;
    dynamic.reAllocateArrays(widened.length);
    this.subdivideTriangles(widened, codes);

    const firstRepair = geometry.getFaceAmount();
    const around = dynamic.expandsFaces(listRange(firstFace, firstRepair), 1);
    for (let open: Ids = around; open.length > 0; open = this.fillTriangles(open))
      dynamic.reAllocateArrays(open.length);

    const added = listRange(this.#firstVertex, geometry.getVertexAmount());
    const touched = dynamic.expandsVertices(added, 1);
    const relaxed = touched.subarray(added.length);
    dynamic.updateVerticesOnEdge(touched);
    journal?.rememberVertices(relaxed);
    smoothTangent(geometry, relaxed, 1);
    return extendArray(
      extendArray(faces, this.#leaveOut(around, faces)),
      listRange(firstRepair, geometry.getFaceAmount()),
    );
  }

  initSplit(faces: Ids): { chosen: number[]; codes: SplitCode[] } {
    const chosen: number[] = [];
    const codes: SplitCode[] = [];
    for (let index = 0; index < faces.length; index++) {
      const code = this.findSplit(faces[index], true);
      if (code === 0) continue;
      chosen.push(faces[index]);
      codes.push(code);
    }
    return { chosen, codes };
  }

  /** The longest side, when it is too long for how free its ends are. */
  findSplit(face: number, testsSphere: boolean): SplitCode {
    const { _geometry: geometry, _center: center, _radius2: radius2, _edgeMax2: limit } = this.subData;
    const positions = geometry.getVertices();
    pointA.fromArray(positions, this.#corner(face, 0) * 3);
    pointB.fromArray(positions, this.#corner(face, 1) * 3);
    pointC.fromArray(positions, this.#corner(face, 2) * 3);
    const ab = pointA.distanceToSquared(pointB);
    const bc = pointB.distanceToSquared(pointC);
    const ca = pointC.distanceToSquared(pointA);
    const longest = Math.max(ab, bc, ca);
    if (longest <= limit) return 0;
    const code = ca === longest ? 3 : bc === longest ? 2 : 1;
    const { materials } = paintOf(geometry);
    const freedom =
      (materials[this.#corner(face, code - 1) * 3 + MASK] + materials[this.#corner(face, code) * 3 + MASK]) / 2;
    if (!(limit < freedom * longest)) return 0;
    if (!testsSphere || triangleInsideSphere(center, radius2, pointA, pointB, pointC)) return code;
    return pointInsideTriangle(center, pointA, pointB, pointC) ? code : 0;
  }

  /** Faces without a code are split where they are too long, in the sphere or not. */
  subdivideTriangles(faces: Ids, codes: readonly SplitCode[]): void {
    for (let index = 0; index < faces.length; index++) {
      const face = faces[index];
      const code = codes[index] || this.findSplit(face, false);
      if (code !== 0)
        this.halfEdgeSplit(face, this.#corner(face, code - 1), this.#corner(face, code), this.#corner(face, code + 1));
    }
  }

  /** Splits the face at its side from a to b; the first face to do so makes the side's vertex. */
  halfEdgeSplit(face: number, a: number, b: number, opposite: number): void {
    this.subData._journal?.rememberFace(face);
    const middle = this.#firstVertex + this._verticesMap.add(a, b);
    if (middle === this.subData._geometry.getVertexAmount()) this.#addVertex(a, b, middle);
    this.fillTriangle(face, a, b, opposite, middle);
  }

  /** Splits each face that has a new vertex on a side, once; answers the halves, which may have more. */
  fillTriangles(faces: Ids): number[] {
    const halves: number[] = [];
    for (let index = 0; index < faces.length; index++) {
      const face = faces[index];
      const code = this.#chooseRepair(face);
      if (code === 0) continue;
      this.halfEdgeSplit(face, this.#corner(face, code - 1), this.#corner(face, code), this.#corner(face, code + 1));
      halves.push(face, this.subData._geometry.getFaceAmount() - 1);
    }
    return halves;
  }

  /** The face keeps the half at a; a new one takes the half at b. */
  fillTriangle(face: number, a: number, b: number, opposite: number, middle: number): void {
    const { _geometry: geometry } = this.subData;
    const { neighbours, faces } = this.#rings;
    const half = geometry._faceData._faceCount++;
    this.#writeFace(face, a, middle, opposite);
    this.#writeFace(half, middle, b, opposite);
    geometry.getFaceTriangles()[half * 2] = half;
    geometry.getFaceTriangles()[half * 2 + 1] = NO_ID;
    const slots = geometry.areFaceTexturesUsed() ? geometry.getFaceTextures() : null;
    if (slots) slots[half] = slots[face];
    geometry._dynamicData._facesStateFlags[half] = SculptUtils.STATE_FLAG;
    geometry._octree.addBeside(half, face);
    neighbours[opposite].push(middle);
    neighbours[middle].push(opposite);
    faces[opposite].push(half);
    faces[middle].push(face, half);
    SculptUtils.replaceElement(faces[b], face, half);
  }

  #addVertex(a: number, b: number, middle: number): void {
    const { _geometry: geometry } = this.subData;
    const { neighbours, faces } = this.#rings;
    placeOnArc(geometry, a, b, middle);
    geometry._vertexData._vertStateFlags[middle] = SculptUtils.STATE_FLAG;
    geometry._vertexData._vertexCount++;
    neighbours[middle] = [a, b];
    faces[middle] = [];
    SculptUtils.replaceElement(neighbours[a], b, middle);
    SculptUtils.replaceElement(neighbours[b], a, middle);
  }

  /** Of the sides that carry a new vertex, the one whose opposite corner has the fewest neighbours. */
  #chooseRepair(face: number): SplitCode {
    const [a, b, c] = [this.#corner(face, 0), this.#corner(face, 1), this.#corner(face, 2)];
    const valenceAcross = (from: number, to: number, opposite: number) =>
      this._verticesMap.find(from, to) < 0 ? Number.POSITIVE_INFINITY : this.#rings.neighbours[opposite].length;
    const [first, second, third] = [valenceAcross(a, b, c), valenceAcross(b, c, a), valenceAcross(c, a, b)];
    const least = Math.min(first, second, third);
    if (least === Number.POSITIVE_INFINITY) return 0;
    return first === least ? 1 : second === least ? 2 : 3;
  }

  #corner(face: number, place: number): number {
    return this.subData._geometry.getFaces()[face * NUMBERS_PER_FACE + (place % 3)];
  }

  #writeFace(face: number, a: number, b: number, c: number): void {
    const faces = this.subData._geometry.getFaces();
    const at = face * NUMBERS_PER_FACE;
    faces[at] = a;
    faces[at + 1] = b;
    faces[at + 2] = c;
    faces[at + 3] = NO_ID;
  }

  #leaveOut(faces: Uint32Array, known: Uint32Array): Uint32Array {
    const tags = this.subData._geometry._faceData._facesTagFlags;
    const tag = ++SculptUtils.TAG_FLAG;
    for (const face of known) tags[face] = tag;
    return faces.filter((face) => tags[face] !== tag);
  }
}

/** Refines the faces until nothing splits; answers the faces to go on with. */
export function subdivision(faces: Uint32Array, data: SubdivisionData): Uint32Array {
  let current = faces;
  for (let round = 0; round < MOST_REFINEMENTS; round++) {
    const refined = new Subdivision(data).subdivide(current);
    if (refined === current) break;
    current = refined;
  }
  return current;
}

declare module '../base/namespace' {
  interface KernelMembers {
    Subdivision: typeof Subdivision;
  }
}

THREEkv.Subdivision = Subdivision;
