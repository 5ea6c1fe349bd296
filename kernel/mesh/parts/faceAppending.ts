import type { Color } from 'three';
import { extendArray } from '../../base/arrays';
import { THREEkv } from '../../base/namespace';
import { publish } from '../../base/utilities';
import { PointTable } from '../../base/weld';
import type { Geometry } from '../../geometry/contracts';
import { countPolygons } from './merging';

const DEFAULT_UVS = [0, 0, 1, 0, 1, 1, 0, 1];
/** Where the corners of a quad stand in the six corners of its two triangles. */
const QUAD_CORNERS = [0, 1, 2, 5];

type ColorSource = ArrayLike<number> | Color;

const colorAt = (colors: ColorSource, corner: number): number[] =>
  'r' in colors ? colors.toArray() : [0, 1, 2].map((channel) => colors[corner * 3 + channel] ?? 0);

/** The vertices of a geometry, to which corners are added where they lie on none. */
class GrowingVertices {
  readonly #positions: number[] = [];
  readonly #colors: number[] = [];
  readonly #points: PointTable;
  readonly #vertexOfPoint: number[] = [];
  readonly #geometry: Geometry;
  readonly #first: number;

  constructor(geometry: Geometry) {
    this.#geometry = geometry;
    this.#first = geometry.getVertexAmount();
    this.#points = new PointTable(this.#first);
    const vertices = geometry.getVertices();
    for (let vertex = 0; vertex < this.#first; vertex++) {
      this.#vertexOfPoint[this.#pointOf(vertices, vertex * 3)] = vertex;
    }
  }

  add(coordinates: ArrayLike<number>, colors: ColorSource, corner: number): number {
    const known = this.#points.size;
    const point = this.#pointOf(coordinates, corner * 3);
    if (point < known) return this.#vertexOfPoint[point];
    const vertex = this.#first + this.#positions.length / 3;
    this.#vertexOfPoint[point] = vertex;
    this.#positions.push(coordinates[corner * 3], coordinates[corner * 3 + 1], coordinates[corner * 3 + 2]);
    this.#colors.push(...colorAt(colors, corner));
    return vertex;
  }

  finish(): void {
    const geometry = this.#geometry;
    const colors = geometry.areVertexColorsUsed() ? geometry.getVertexColors() : null;
    geometry.setVertices(extendArray(geometry.getVertices(), this.#positions));
    if (colors) geometry.setVertexColors(extendArray(colors, this.#colors));
  }

  #pointOf(coordinates: ArrayLike<number>, at: number): number {
    const { upscale } = this.#geometry;
    return this.#points.add(
      Math.round(coordinates[at] * upscale),
      Math.round(coordinates[at + 1] * upscale),
      Math.round(coordinates[at + 2] * upscale),
    );
  }
}

/** Appends faces given by their corners; each becomes a polygon of the first part, in the first material. */
function appendFaces(
  geometry: Geometry,
  coordinates: ArrayLike<number>,
  colors: ColorSource,
  isQuadAt: (triangle: number) => boolean,
): void {
  const vertices = new GrowingVertices(geometry);
  const polygonsAndGroups = geometry._faceData.polygonsAndGroups();
  // Faces of an earlier call may still be without a place in the table of polygons.
  const firstPolygon = Math.max(geometry.getPolygonAmount(), countPolygons(geometry));
  const faces: number[] = [];
  for (let triangle = 0; triangle < Math.floor(coordinates.length / 9); triangle++) {
    const corner = triangle * 3;
    const isQuad = isQuadAt(triangle);
    for (const place of QUAD_CORNERS) {
      faces.push(place < 3 || isQuad ? vertices.add(coordinates, colors, corner + place) : -1);
    }
    if (isQuad) triangle++;
  }
  const count = faces.length / 4;
  const polygons = Array.from({ length: count * 2 }, (_, at) => (at % 2 === 0 ? firstPolygon + at / 2 : 0));
  const uvs = geometry.areFaceUVsUsed() ? geometry.getFaceUVs() : null;
  const slots = geometry.areFaceTexturesUsed() ? geometry.getFaceTextures() : null;
  vertices.finish();
  geometry.setFaces(extendArray(geometry.getFaces(), faces));
  geometry.setFacePolygonsAndGroups(extendArray(polygonsAndGroups, polygons));
  if (uvs) geometry.setFaceUVs(extendArray(uvs, Array.from({ length: count }, () => DEFAULT_UVS).flat()));
  if (slots) geometry.setFaceTextures(extendArray(slots, new Uint8Array(count)));
  geometry._hasOnlyTriangles &&= faces.every((id, at) => at % 4 !== 3 || id < 0);
}

/** Appends triangles, or quads given as two triangles each, and welds their corners to the vertices there are. */
export async function addFacesFromBufferArray(
  geometry: Geometry,
  coordinates: ArrayLike<number>,
  colors: ArrayLike<number>,
  quads = false,
): Promise<void> {
  appendFaces(geometry, coordinates, colors, () => quads);
}

/** The same with a flag for every first triangle of a quad, and with one colour for all when that is enough. */
export async function addTrianglesOrQuadsFromBufferArray(
  geometry: Geometry,
  coordinates: ArrayLike<number>,
  colors: ColorSource,
  quadFlags: readonly (boolean | undefined)[] = [],
): Promise<void> {
  appendFaces(geometry, coordinates, colors, (triangle) => quadFlags[triangle] === true);
}

const functions = { addFacesFromBufferArray, addTrianglesOrQuadsFromBufferArray };

declare module '../../base/utilities' {
  interface GeometryUtilsMembers extends Readonly<typeof functions> {}
}

publish(THREEkv.GeometryUtils, functions);
