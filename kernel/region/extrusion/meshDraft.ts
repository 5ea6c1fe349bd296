import type { Vector3 } from 'three';
import { GrowingNumbers } from '../../base/growingNumbers';
import type { Geometry as Solid } from '../../geometry/contracts';
import { Geometry } from '../../geometry/geometry';
import { NO_ID } from '../../geometry/layout';
import { cornersOfFace } from '../../geometry/meshElements';
import { swapFaceVertexIndices } from '../../mesh/placement/mirroring';
import { FaceList } from '../../profile/fill/regionFaces';
import { groupOfFace, polygonOfFace } from '../elements';

/** A mesh some of whose vertices slide with a distance. It is not drawn yet. */
export interface MovingMesh {
  readonly geometry: Solid;
  /** Those that change with the distance. */
  readonly movingFaces: readonly number[];
  /** For each vertex of the draft its id in the geometry. */
  readonly draftToVertex: Int32Array;
  moveTo(distance: number, holesDistance?: number): void;
}

/** Below what is raised, and above what is sunk. */
export type Overlap = readonly [below: number, above: number];

export interface Slide {
  /** The vertex stops there. */
  limit?: number;
  /** It goes by the depth of the holes, to the side that the others go to. */
  followsHoles?: boolean;
  /** It goes so far only, and to the side that the others leave. */
  retreat?: Overlap;
}

const STILL = { x: 0, y: 0, z: 0 };
const FREE: Slide = {};

/** Collects a mesh that begins with the vertices of another one. Vertices that no face uses are left out in the end. */
export class MeshDraft {
  readonly faces: FaceList;
  /** These are turned over while the distance is negative. */
  readonly turningFaces: number[] = [];
  readonly #source: Solid | undefined;
  readonly #movingFaces: number[] = [];
  readonly #starts: GrowingNumbers<Float64Array>;
  readonly #colors: GrowingNumbers<Float32Array> | undefined;
  /** Of the added vertices. */
  readonly #directions = new GrowingNumbers(new Float64Array(0));
  readonly #slides: (Slide | undefined)[] = [];
  readonly #firstAdded: number;
  #nextPolygon: number;

  constructor(source?: Solid) {
    this.#source = source;
    this.faces = new FaceList(source);
    this.#firstAdded = source?.getVertexAmount() ?? 0;
    this.#nextPolygon = source?.getPolygonAmount() ?? 0;
    const length = this.#firstAdded * 3;
    this.#starts = new GrowingNumbers(source?.getVertices().slice(0, length) ?? new Float64Array(0), length);
    const colors = source?.areVertexColorsUsed() ? source.getVertexColors() : null;
    this.#colors = colors ? new GrowingNumbers(colors.slice(0, length), length) : undefined;
  }

  get faceAmount(): number {
    return this.faces.length;
  }

  /** Makes room for so many further vertices and faces. */
  reserve(vertices: number, faces: number): void {
    for (const numbers of [this.#starts, this.#directions, this.#colors]) numbers?.reserve(vertices * 3);
    this.faces.reserve(faces);
  }

  newPolygon = (): number => this.#nextPolygon++;

  addVertex({ x, y, z }: Vector3, direction = STILL, slide?: Slide): number {
    for (const value of [x, y, z]) this.#starts.push(value);
    return this.#addSlide(direction, slide);
  }

  /** With the place and the colour of the other. */
  copyVertex(vertex: number, direction = STILL, slide?: Slide): number {
    for (let at = vertex * 3; at < vertex * 3 + 3; at++) {
      this.#starts.push(this.#starts.at(at));
      this.#colors?.push(this.#colors.at(at));
    }
    return this.#addSlide(direction, slide);
  }

  keepFace(face: number): void {
    if (this.#source) this.faces.keep(face, polygonOfFace(this.#source, face), groupOfFace(this.#source, face));
  }

  /** It takes the part and the slot of the source's face `like`. */
  addMovingFace(corners: ArrayLike<number>, polygon: number, like = 0, uvs?: ArrayLike<number>): number {
    const face = this.faceAmount;
    const part = this.#source ? groupOfFace(this.#source, like) : 0;
    this.faces.add(corners, polygon, part, this.faces.slotOf(like), uvs);
    this.#movingFaces.push(face);
    return face;
  }

  finish(): MovingMesh {
    const geometry = new Geometry();
    this.faces.writeInto(geometry);
    const draftToVertex = dropUnusedVertices(geometry.getFaces(), this.#starts.length / 3);
    geometry.setVertices(keepUsed(this.#starts.finish(), draftToVertex));
    geometry.setVertexColorsUsed(!!this.#colors);
    geometry.setVertexColors(this.#colors && keepUsed(this.#colors.finish(), draftToVertex));
    let isTurned = false;
    const moveTo = (distance: number, holesDistance = 0) => {
      this.#place(geometry.getVertices(), draftToVertex, distance, distance < 0 ? -holesDistance : holesDistance);
      if (isTurned === distance < 0 || this.turningFaces.length === 0) return;
      isTurned = !isTurned;
      swapFaceVertexIndices(geometry, this.turningFaces);
    };
    return { geometry, movingFaces: this.#movingFaces, draftToVertex, moveTo };
  }

  #addSlide({ x, y, z }: typeof STILL, slide: Slide | undefined): number {
    for (const value of [x, y, z]) this.#directions.push(value);
    return this.#firstAdded + this.#slides.push(slide) - 1;
  }

  #place(vertices: Float64Array, draftToVertex: Int32Array, distance: number, depth: number): void {
    const [starts, directions] = [this.#starts.view(), this.#directions.view()];
    for (let added = 0; added < this.#slides.length; added++) {
      const drafted = this.#firstAdded + added;
      const vertex = draftToVertex[drafted];
      if (vertex === NO_ID) continue;
      const way = findWay(this.#slides[added] ?? FREE, distance, depth);
      for (let axis = 0; axis < 3; axis++) {
        vertices[vertex * 3 + axis] = starts[drafted * 3 + axis] + directions[added * 3 + axis] * way;
      }
    }
  }
}

function findWay({ followsHoles, retreat, limit = Infinity }: Slide, distance: number, depth: number): number {
  if (followsHoles) return depth;
  if (!retreat) return Math.min(distance, limit);
  const [below, above] = retreat;
  return -Math.sign(distance) * (distance > 0 ? below : above);
}

/** Renumbers the corners; the vertices that stay keep their order. */
function dropUnusedVertices(corners: Int32Array, amount: number): Int32Array {
  const oldToNew = new Int32Array(amount).fill(NO_ID);
  for (const vertex of corners) if (vertex !== NO_ID) oldToNew[vertex] = 0;
  for (let vertex = 0, next = 0; vertex < amount; vertex++) if (oldToNew[vertex] === 0) oldToNew[vertex] = next++;
  for (let at = 0; at < corners.length; at++) if (corners[at] !== NO_ID) corners[at] = oldToNew[corners[at]];
  return oldToNew;
}

/** Moves the numbers of the vertices that stay together, in place: they never go backwards. */
function keepUsed<Values extends Float64Array | Float32Array>(values: Values, oldToNew: Int32Array): Values {
  let end = 0;
  for (let vertex = 0; vertex < oldToNew.length; vertex++) {
    if (oldToNew[vertex] === NO_ID) continue;
    for (let at = vertex * 3; at < vertex * 3 + 3; at++) values[end++] = values[at];
  }
  return (end === values.length ? values : values.slice(0, end)) as Values;
}

/** Where the vertices of some faces lie in their pictures, by the names that the new faces know them by. */
export function readUVs(
  geometry: Solid,
  faces: readonly number[],
  nameOf = (vertex: number): number => vertex,
): Map<number, number[]> {
  const uvs = geometry.areFaceUVsUsed() ? geometry.getFaceUVs() : null;
  const found = new Map<number, number[]>();
  if (!uvs) return found;
  for (const face of faces) {
    for (const [at, vertex] of cornersOfFace(geometry, face).entries())
      found.set(nameOf(vertex), Array.from(uvs.subarray(face * 8 + at * 2, face * 8 + at * 2 + 2)));
  }
  return found;
}

export function triangleFan(loop: readonly number[]): number[][] {
  return loop.slice(2).map((vertex, at) => [loop[0], loop[at + 1], vertex]);
}
