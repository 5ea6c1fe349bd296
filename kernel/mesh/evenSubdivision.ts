import { Vector3 } from 'three';
import { THREEkv } from '../base/namespace';
import { runInSlices } from '../base/slices';
import { publish } from '../base/utilities';
import { PointTable } from '../base/weld';
import type { Geometry } from '../geometry/contracts';
import { extractFromVerticesAndFaces } from './renderBuffers';

const SLICE = 2500;

/** The faces to work on, or those that came of them. */
export type ChosenFaces = Record<number, boolean>;

/**
 * How a face is cut when these of its sides are long: the first row that fits counts. Places 0 to 3 are its corners,
 * place 4 + n is the middle of side n.
 */
interface Cut {
  longSides: number[];
  faces: number[][];
}

const QUAD_CUTS: Cut[] = [
  {
    longSides: [0, 2],
    faces: [
      [0, 4, 6, 3],
      [4, 1, 2, 6],
    ],
  },
  {
    longSides: [1, 3],
    faces: [
      [0, 1, 5, 7],
      [7, 5, 2, 3],
    ],
  },
  {
    longSides: [0],
    faces: [
      [0, 4, 3],
      [4, 1, 2],
      [3, 4, 2],
    ],
  },
  {
    longSides: [1],
    faces: [
      [0, 1, 5],
      [5, 2, 3],
      [0, 5, 3],
    ],
  },
  {
    longSides: [2],
    faces: [
      [1, 2, 6],
      [6, 3, 0],
      [0, 1, 6],
    ],
  },
  {
    longSides: [3],
    faces: [
      [0, 1, 7],
      [7, 2, 3],
      [7, 1, 2],
    ],
  },
];
const TRIANGLE_CUTS: Cut[] = [
  {
    longSides: [0, 1],
    faces: [
      [4, 1, 5],
      [0, 4, 5, 2],
    ],
  },
  {
    longSides: [1, 2],
    faces: [
      [6, 5, 2],
      [0, 1, 5, 6],
    ],
  },
  {
    longSides: [0, 2],
    faces: [
      [0, 4, 6],
      [4, 1, 2, 6],
    ],
  },
  {
    longSides: [0],
    faces: [
      [0, 4, 2],
      [4, 1, 2],
    ],
  },
  {
    longSides: [1],
    faces: [
      [0, 1, 5],
      [0, 5, 2],
    ],
  },
  {
    longSides: [2],
    faces: [
      [0, 1, 6],
      [6, 1, 2],
    ],
  },
];

/** Middles of sides, found again by the neighbour that shares the side, also in a later pass. */
export class Midpoints {
  readonly #points = new PointTable();
  readonly #vertexOfPoint: number[] = [];

  find(x: number, y: number, z: number, upscale: number, make: () => number): number {
    const known = this.#points.size;
    const point = this.#points.add(Math.round(x * upscale), Math.round(y * upscale), Math.round(z * upscale));
    if (point === known) this.#vertexOfPoint[point] = make();
    return this.#vertexOfPoint[point];
  }
}

/** One pass over all faces. */
class Pass {
  hasCut = false;
  readonly chosen: ChosenFaces | null;
  readonly #geometry: Geometry;
  readonly #squaredLength: number;
  readonly #wanted: ChosenFaces | null;
  readonly #midpoints: Midpoints;
  readonly #vertices: number[];
  readonly #colors: number[] | null;
  readonly #faces: number[] = [];
  readonly #uvs: number[] = [];
  readonly #slots: number[] = [];
  readonly #flags: number[] = [];
  readonly #polygonsAndGroups: number[] = [];
  #polygon = 0;

  constructor(geometry: Geometry, squaredLength: number, wanted: ChosenFaces | null, midpoints: Midpoints) {
    this.#geometry = geometry;
    this.#squaredLength = squaredLength;
    this.#wanted = wanted;
    this.#midpoints = midpoints;
    this.chosen = wanted && {};
    this.#vertices = Array.from(geometry.getVertices());
    const colors = geometry.areVertexColorsUsed() ? geometry.getVertexColors() : null;
    this.#colors = colors && Array.from(colors);
  }

  addFace(face: number): void {
    const ids = Array.from(this.#geometry.getFaces().subarray(face * 4, face * 4 + 4));
    const corners = ids[3] < 0 ? 3 : 4;
    const isLong = (side: number) => this.#squaredDistance(ids[side], ids[(side + 1) % corners]) >= this.#squaredLength;
    const cuts = corners === 3 ? TRIANGLE_CUTS : QUAD_CUTS;
    const isWanted = !this.#wanted || this.#wanted[face] === true;
    const cut = isWanted ? cuts.find(({ longSides }) => longSides.every(isLong)) : undefined;
    if (!cut) {
      this.#write(face, ids, [0, 1, 2, 3].slice(0, corners), this.#polygon++);
      return;
    }
    this.hasCut = true;
    for (const side of cut.longSides) ids[4 + side] = this.#middle(ids[side], ids[(side + 1) % corners]);
    const isOnePolygon = corners === 4 && cut.faces.length === 3;
    for (const places of cut.faces) this.#write(face, ids, places, isOnePolygon ? this.#polygon : this.#polygon++);
    if (isOnePolygon) this.#polygon++;
  }

  finish(): void {
    const geometry = this.#geometry;
    const count = this.#faces.length / 4;
    geometry.setVertices(Float64Array.from(this.#vertices));
    geometry.setVertexNormals(new Float64Array(this.#vertices.length));
    if (this.#colors) geometry.setVertexColors(Float32Array.from(this.#colors));
    geometry.setFaces(Int32Array.from(this.#faces));
    geometry.setFaceNormals(new Float64Array(count * 3));
    if (geometry.areFaceUVsUsed()) geometry.setFaceUVs(Float32Array.from(this.#uvs));
    if (geometry.areFaceTexturesUsed()) geometry.setFaceTextures(Uint8Array.from(this.#slots));
    geometry.setFacePolygonsAndGroups(Uint32Array.from(this.#polygonsAndGroups));
    geometry.setFaceSelectionFlags(Uint8Array.from(this.#flags));
    geometry._hasOnlyTriangles = this.#faces.every((id, at) => at % 4 !== 3 || id < 0);
  }

  #write(face: number, ids: number[], places: number[], polygon: number): void {
    if (this.#wanted?.[face] === true && this.chosen) this.chosen[this.#faces.length / 4] = true;
    this.#faces.push(...places.map((place) => ids[place]));
    if (places.length === 3) this.#faces.push(-1);
    this.#polygonsAndGroups.push(polygon, this.#geometry.getFacePolygonsAndGroups()[face * 2 + 1]);
    this.#flags.push(this.#geometry.getFaceSelectionFlags()[face] ?? 0);
    this.#slots.push(this.#geometry.getFaceTextures()?.[face] ?? 0);
    const uvs = this.#geometry.areFaceUVsUsed() ? this.#geometry.getFaceUVs() : null;
    if (!uvs) return;
    const corners = ids[3] < 0 ? 3 : 4;
    for (let corner = 0; corner < 4; corner++) {
      const place = places[corner] ?? 0;
      const from = face * 8 + (place % 4) * 2;
      const to = place < 4 ? from : face * 8 + ((place - 3) % corners) * 2;
      this.#uvs.push((uvs[from] + uvs[to]) / 2, (uvs[from + 1] + uvs[to + 1]) / 2);
    }
  }

  #squaredDistance(a: number, b: number): number {
    const vertices = this.#vertices;
    const x = vertices[a * 3] - vertices[b * 3];
    const y = vertices[a * 3 + 1] - vertices[b * 3 + 1];
    const z = vertices[a * 3 + 2] - vertices[b * 3 + 2];
    return x * x + y * y + z * z;
  }

  #middle(a: number, b: number): number {
    const vertices = this.#vertices;
    const [x, y, z] = [0, 1, 2].map((axis) => (vertices[a * 3 + axis] + vertices[b * 3 + axis]) / 2);
    return this.#midpoints.find(x, y, z, this.#geometry.upscale, () => {
      const colors = this.#colors;
      if (colors) for (let at = 0; at < 3; at++) colors.push((colors[a * 3 + at] + colors[b * 3 + at]) / 2);
      return vertices.push(x, y, z) / 3 - 1;
    });
  }
}

/** Cuts every face with a long side once, at the middle of its long sides. */
export async function splitLongSides(
  geometry: Geometry,
  squaredLength: number,
  chosen: ChosenFaces | null,
  midpoints = new Midpoints(),
): Promise<{ hasCutEdges: boolean; faceIdMap: ChosenFaces | null }> {
  const pass = new Pass(geometry, squaredLength, chosen, midpoints);
  await runInSlices(geometry.getFaceAmount(), SLICE, (from, to) => {
    for (let face = from; face < to; face++) pass.addFace(face);
  });
  pass.finish();
  return { hasCutEdges: pass.hasCut, faceIdMap: pass.chosen };
}

/** Cuts until no side reaches the length, then builds what is drawn. Answers what became of the chosen faces. */
export async function subdivideEvenly(
  geometry: Geometry,
  squaredLength: number,
  chosen: ChosenFaces | null,
  keepSelection = false,
): Promise<ChosenFaces | null> {
  if (!(squaredLength > 0)) throw new Error(`Faces cannot be cut to sides of length ${Math.sqrt(squaredLength)}.`);
  const midpoints = new Midpoints();
  let result = await splitLongSides(geometry, squaredLength, chosen, midpoints);
  while (result.hasCutEdges) result = await splitLongSides(geometry, squaredLength, result.faceIdMap, midpoints);
  const flags = geometry.getFaceSelectionFlags();
  await extractFromVerticesAndFaces(geometry);
  if (keepSelection) geometry.setFaceSelectionFlags(flags);
  return result.faceIdMap;
}

const size = new Vector3();

/** Each level halves the longest side that a face may have, from that of the whole geometry on. */
export async function tessellate(
  geometry: Geometry,
  level: number,
  _rebuild?: boolean,
  chosen?: ChosenFaces | null,
  keepSelection?: boolean,
): Promise<ChosenFaces | null> {
  geometry.computeBoundingBox();
  geometry.boundingBox?.getSize(size);
  const longest = Math.max(size.x, size.y, size.z) / 2 ** Math.max(level, 0);
  if (!(longest > 0)) return chosen ?? null;
  // A side of exactly that length may stay.
  return subdivideEvenly(geometry, longest * longest * (1 + 1e-9), chosen ?? null, keepSelection);
}

const functions = { tessellate };

declare module '../base/utilities' {
  interface GeometryUtilsMembers extends Readonly<typeof functions> {}
}

publish(THREEkv.GeometryUtils, functions);
