import { Vector3 } from 'three';
import { GrowingNumbers } from '../../base/growingNumbers';
import type { SectionShape } from '../../base/section';
import type { Steps } from '../../base/slices';
import type { Geometry as Solid } from '../../geometry/contracts';
import { Geometry } from '../../geometry/geometry';
import { cornersOfFace } from '../../geometry/meshElements';
import { checkIfQuadIsConvex } from '../../mesh/quads';
import { FaceList, facesOfRegion } from '../../profile/fill/regionFaces';
import { triangulateLoops } from '../../profile/fill/triangulate';
import { groupOfFace } from '../../region/elements';
import { triangleFan } from '../../region/extrusion/meshDraft';
import { BevelPlan, type CornerFace } from './bevelPlan';
import { chooseEdges, type PickedElements } from './bevelSelection';
import { roundCorner } from './cornerPatch';
import { FlatPatches } from './flatPatches';
import { limitSegments } from './segmentLimit';
import { limitSize } from './sizeLimit';
import type { SlidingPoints } from './slidingPoints';
import { mapTexture, type TextureMapping } from './textureMapping';

export interface BevelSettings extends SectionShape {
  /** How far the new borders stand from the old edge, along each face; gets the size at which they would first meet. */
  sizeWithin(limit: number): number;
  /** Open borders are cut back as well. */
  nonManifold: boolean;
  fillPolygons: boolean;
  fillEdges: boolean;
  fillCorners: boolean;
}

export interface Bevel {
  /** The bevelled solid, which is not drawn yet. */
  geometry: Solid;
  /** The size at which new borders would first meet. */
  limit: number;
  /** The segments that the edges have got: fewer than asked for where there are very many edges. */
  level: number;
}

/** The share of the limit that is still used: at the limit itself faces lose their area. */
const MOST = 0.999;
/** So many patches, edges or corners are bevelled between two pauses. */
const ITEMS_PER_STEP = 50;
const FLAT = 1e-6;

/** The new mesh; vertices that no face uses are left out. */
class BevelledMesh {
  readonly faces: FaceList;
  readonly #pointToVertex: Int32Array;
  readonly #oldToNew: Int32Array;
  readonly #places = new GrowingNumbers(new Float64Array(1024));
  readonly #colors: GrowingNumbers<Float32Array> | undefined;
  readonly #mappings = new Map<number, TextureMapping>();
  #polygons = 0;

  constructor(
    private readonly source: Solid,
    private readonly surface: FlatPatches,
    private readonly plan: BevelPlan,
    private readonly size: number,
  ) {
    this.faces = new FaceList(source);
    this.#pointToVertex = new Int32Array(plan.points.ways.length).fill(-1);
    this.#oldToNew = new Int32Array(source.getVertexAmount()).fill(-1);
    this.#colors = source.areVertexColorsUsed() ? new GrowingNumbers(new Float32Array(1024)) : undefined;
  }

  placeOf = (point: number): Vector3 => this.plan.points.place(point, this.size, this.surface.vertices);

  vertexOf(point: number): number {
    const { points } = this.plan;
    if (points.isStill(point)) return this.keepVertex(points.origins[point]);
    if (this.#pointToVertex[point] < 0) {
      this.#pointToVertex[point] = this.addVertex(this.placeOf(point), points.origins[point]);
    }
    return this.#pointToVertex[point];
  }

  keepVertex(vertex: number): number {
    if (this.#oldToNew[vertex] < 0) {
      this.#oldToNew[vertex] = this.addVertex(new Vector3().fromArray(this.surface.vertices, vertex * 3), vertex);
    }
    return this.#oldToNew[vertex];
  }

  /** Adds a vertex that takes the colour of the old one. */
  addVertex({ x, y, z }: Vector3, old: number): number {
    for (const value of [x, y, z]) this.#places.push(value);
    const colors = this.source.getVertexColors();
    for (let axis = 0; axis < 3; axis++) this.#colors?.push(colors?.[old * 3 + axis] ?? 0);
    return this.#places.length / 3 - 1;
  }

  /** Adds faces that take the part, the slot and the mapping of the face `like`. */
  addPolygon(faces: readonly (readonly number[])[], like: number): void {
    const polygon = this.#polygons++;
    for (const corners of faces) {
      this.faces.add(
        corners,
        polygon,
        groupOfFace(this.source, like),
        this.faces.slotOf(like),
        this.#mapCorners(corners, like),
      );
    }
  }

  keepFaces(faceIds: readonly number[]): void {
    const polygon = this.#polygons++;
    const uvs = this.source.areFaceUVsUsed() ? this.source.getFaceUVs() : null;
    for (const face of faceIds) {
      const corners = this.surface.cornersOf(face).map((vertex) => this.keepVertex(vertex));
      const isWhole = corners.length === cornersOfFace(this.source, face).length;
      const own = isWhole ? uvs?.subarray(face * 8, face * 8 + 8) : this.#mapCorners(corners, face);
      this.faces.add(corners, polygon, groupOfFace(this.source, face), this.faces.slotOf(face), own);
    }
  }

  finish(): Solid {
    const geometry = new Geometry();
    this.faces.writeInto(geometry);
    geometry.setVertices(this.#places.finish());
    geometry.setVertexColorsUsed(!!this.#colors);
    geometry.setVertexColors(this.#colors?.finish());
    return geometry;
  }

  #mapCorners(corners: readonly number[], like: number): number[] | undefined {
    if (!this.faces.sourceUVs) return undefined;
    const mapping = this.#mappings.get(like) ?? mapTexture(this.source, like);
    this.#mappings.set(like, mapping);
    return corners.flatMap((vertex) => mapping(new Vector3().fromArray(this.#places.view(), vertex * 3)));
  }
}

/** Faces for flat loops that run counter-clockwise seen from the tip of the normal; none where the loops cross. */
function fillLoops(
  loops: readonly (readonly number[])[],
  normal: Vector3,
  placeOf: (point: number) => Vector3,
): number[][] {
  const [outline] = loops;
  if (loops.length === 1 && outline.length === 3) return [[...outline]];
  if (loops.length === 1 && outline.length === 4 && isConvex(outline.map(placeOf), normal)) return [[...outline]];
  const along = Math.abs(normal.x) < 0.6 ? new Vector3(1, 0, 0) : new Vector3(0, 1, 0);
  const u = along.cross(normal).normalize();
  const v = new Vector3().crossVectors(u, normal);
  const flat = loops.map((loop) =>
    loop.map((point): [number, number] => {
      const place = placeOf(point);
      return [place.dot(u), place.dot(v)];
    }),
  );
  const points = loops.flat();
  const triangles = triangulateLoops(flat);
  return facesOfRegion(triangles, (at) => placeOf(points[at])).map((face) => face.map((at) => points[at]));
}

function isConvex(places: readonly Vector3[], normal: Vector3): boolean {
  const [a, b, c, d] = places;
  const looksOut = (from: Vector3, middle: Vector3, to: Vector3) =>
    new Vector3().subVectors(middle, from).cross(new Vector3().subVectors(to, middle)).dot(normal) > 0;
  return (
    looksOut(a, b, c) && looksOut(b, c, d) && looksOut(c, d, a) && looksOut(d, a, b) && checkIfQuadIsConvex(a, b, c, d)
  );
}

/** The area that a loop spans, as a vector along its normal. */
function areaOf(places: readonly Vector3[]): Vector3 {
  const area = new Vector3();
  for (const [at, place] of places.entries()) {
    const [one, other] = [place.clone().sub(places[0]), places[(at + 1) % places.length].clone().sub(places[0])];
    area.add(one.cross(other));
  }
  return area.divideScalar(2);
}

const meanOf = (places: readonly Vector3[]): Vector3 =>
  places.reduce((sum, place) => sum.add(place), new Vector3()).divideScalar(places.length);

function fillCorner(
  mesh: BevelledMesh,
  { loop, isCorner, side }: CornerFace,
  { ways, isStill }: SlidingPoints,
  vertex: number,
) {
  const still = loop.findIndex(isStill);
  if (still >= 0) {
    // Other cuts could run along one in a neighbouring face. Where the gap comes back to the vertex, it is done in parts.
    const vertices = [...loop.slice(still), ...loop.slice(0, still)].map((point) => mesh.vertexOf(point));
    const starts = vertices.flatMap((one, at) => (one === vertices[0] ? [at] : []));
    for (const [at, start] of starts.entries())
      mesh.addPolygon(triangleFan(vertices.slice(start, starts[at + 1])), side >> 2);
    return;
  }
  const places = loop.map(mesh.placeOf);
  const normal = areaOf(places).normalize();
  const like = side >> 2;
  const isFlat = places.every(
    (place) => Math.abs(place.clone().sub(places[0]).dot(normal)) <= FLAT * Math.max(1, ways[0].length()),
  );
  const starts = isCorner.flatMap((is, at) => (is ? [at] : []));
  if (isFlat || starts.length < 3 || starts.length === loop.length) {
    const faces = fillLoops([loop.map((_, at) => at)], normal, (at) => places[at]);
    const vertices = loop.map((point) => mesh.vertexOf(point));
    const named = faces.map((face) => face.map((at) => vertices[at]));
    if (faces.length === 0) {
      // A gap that winds up and down crosses itself in every picture: it is closed round its middle.
      const middle = mesh.addVertex(meanOf(places), vertex);
      named.push(...vertices.map((one, at) => [one, vertices[(at + 1) % vertices.length], middle]));
    }
    if (isFlat) mesh.addPolygon(named, like);
    else for (const face of named) mesh.addPolygon([face], like);
    return;
  }
  const turned = [...loop.slice(starts[0]), ...loop.slice(0, starts[0])];
  const segments = starts.map((start, at) => (starts[at + 1] ?? loop.length + starts[0]) - start);
  const { inner, triangles } = roundCorner(turned.map(mesh.placeOf), segments);
  const vertices = [
    ...turned.map((point) => mesh.vertexOf(point)),
    ...inner.map((place) => mesh.addVertex(place, vertex)),
  ];
  for (const triangle of triangles) mesh.addPolygon([triangle.map((at) => vertices[at])], like);
}

/** The sides and the faces of each patch, where they are needed. */
function collectPatches(surface: FlatPatches, isTouched: Uint8Array) {
  const borders: number[][] = [];
  const faces: number[][] = Array.from({ length: surface.patchAmount }, () => []);
  for (let face = 0; face < surface.faceAmount; face++) {
    const patch = surface.patchOfFace[face];
    if (patch < 0) continue;
    faces[patch].push(face);
    if (!isTouched[patch]) continue;
    borders[patch] ??= [];
    for (let side = face * 4; side < face * 4 + 4; side++) {
      if (surface.edges[side] >= 0 && surface.isBorder(side)) borders[patch].push(side);
    }
  }
  return { borders, faces };
}

/** Breaks or rounds edges; nothing when there is none to be bevelled. The source is only read. */
export function* bevelEdges(
  source: Solid,
  picked: PickedElements | undefined,
  settings: BevelSettings,
): Steps<Bevel | undefined> {
  const surface = new FlatPatches(source);
  yield;
  const { isBevelled, cutVertices, isEmpty } = chooseEdges(source, surface, picked, settings.nonManifold);
  if (isEmpty) return undefined;
  const level = limitSegments(surface, isBevelled, settings.level);
  const plan = new BevelPlan(surface, isBevelled, cutVertices, { ...settings, level });
  yield;
  const { borders, faces } = collectPatches(surface, plan.isTouched);
  const normalOf = (patch: number) => new Vector3().fromArray(surface.normals, patch * 3);
  const outlines: number[][][] = [];
  let limit = Number.POSITIVE_INFINITY;
  for (const patch of borders.keys()) {
    if (!borders[patch]) continue;
    outlines[patch] = plan.outlinesOf(borders[patch]);
    limit = limitSize(outlines[patch], normalOf(patch), plan.points, surface.vertices, limit);
    if (patch % ITEMS_PER_STEP === 0) yield;
  }
  const mesh = new BevelledMesh(source, surface, plan, Math.min(settings.sizeWithin(limit), limit * MOST));
  const name = (polygon: readonly (readonly number[])[]) =>
    polygon.map((face) => face.map((point) => mesh.vertexOf(point)));
  for (const [patch, faceIds] of faces.entries()) {
    if (!settings.fillPolygons) break;
    if (!outlines[patch]) mesh.keepFaces(faceIds);
    else if (outlines[patch].length > 0) {
      const polygon = fillLoops(outlines[patch], normalOf(patch), mesh.placeOf);
      if (polygon.length === 0) throw new Error('The new borders of a face cross each other. Pick fewer edges.');
      mesh.addPolygon(name(polygon), faceIds[0]);
    }
    if (patch % ITEMS_PER_STEP === 0) yield;
  }
  if (settings.fillEdges) {
    for (const [at, { rows, side }] of plan.strips.entries()) {
      for (const row of rows) mesh.addPolygon(name(splitRow(row, mesh)), side >> 2);
      if (at % ITEMS_PER_STEP === 0) yield;
    }
  }
  if (settings.fillCorners) {
    for (const [at, corner] of plan.corners.entries()) {
      fillCorner(mesh, corner, plan.points, surface.start(corner.side));
      if (at % ITEMS_PER_STEP === 0) yield;
    }
  }
  return { geometry: mesh.finish(), limit, level };
}

/** A row whose ends are skew is bent: it becomes two triangles. */
function splitRow(row: readonly number[], { placeOf }: BevelledMesh): number[][] {
  const corners = row.filter((point, at) => point !== row[(at + 1) % row.length]);
  if (corners.length < 4) return [corners];
  if (corners.length > 4) {
    const faces = fillLoops([corners], areaOf(corners.map(placeOf)).normalize(), placeOf);
    return faces.length > 0 ? faces : triangleFan(corners);
  }
  const [a, b, c, d] = corners.map(placeOf);
  if (checkIfQuadIsConvex(a, b, c, d)) return [corners];
  return [corners.slice(0, 3), [corners[0], corners[2], corners[3]]];
}
