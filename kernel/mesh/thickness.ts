import { Vector3 } from 'three';
import { THREEkv } from '../base/namespace';
import { PairTable } from '../base/pairTable';
import { type LongOperation, nextTurn, runInSlices } from '../base/slices';
import { publish } from '../base/utilities';
import { PointTable } from '../base/weld';
import type { Geometry } from '../geometry/contracts';
import { Geometry as NewGeometry } from '../geometry/geometry';
import { extractFromVerticesAndFaces } from './renderBuffers';

export interface ThicknessSettings {
  /** May be negative; 5 when absent. */
  thickness?: number;
  /** Moves vertices along their normals instead of keeping the distance to every face. */
  useVertexNormals?: boolean;
  /** Also moves the source, by the same amount the other way. */
  useMirroredThickness?: boolean;
  /** Closes the open border with walls. */
  addConnections?: boolean;
}

export interface ThickMesh {
  geo: NewGeometry;
  /** Vertices that were apart lie on one another now. */
  hasDuplicatedVertices: boolean;
}

const SLICE = 10_000;
const WALL_UVS = [0, 0, 1, 0, 1, 1, 0, 1];

const origin = new Vector3();
const moved = new Vector3();
const normal = new Vector3();

/** Moves the vertex by the thickness away from every face around it. */
function moveOffFaces(source: Geometry, vertex: number, thickness: number): void {
  const [start, count] = source.getVertexFaceStartCount().subarray(vertex * 2, vertex * 2 + 2);
  moved.copy(origin);
  for (const face of source.getVertexFaceIds().subarray(start, start + count)) {
    normal.fromArray(source.getFaceNormals(), face * 3);
    const distance = thickness - (normal.dot(moved) - normal.dot(origin));
    moved.addScaledVector(normal, distance);
  }
}

/** The border of the source: sides that only one face has, in the direction of that face. */
class OpenBorder {
  readonly #pairs: PairTable;
  readonly #from: number[] = [];
  readonly #to: number[] = [];
  readonly #face: number[] = [];
  readonly #recorded: number[] = [];
  #sequence = 0;

  constructor(expected: number) {
    this.#pairs = new PairTable(expected);
  }

  add(from: number, to: number, face: number): void {
    const pair = this.#pairs.add(from, to);
    const isOpen = this.#recorded[pair] > 0;
    this.#recorded[pair] = isOpen ? 0 : ++this.#sequence;
    this.#from[pair] = from;
    this.#to[pair] = to;
    this.#face[pair] = face;
  }

  list(): { from: number; to: number; face: number }[] {
    const open = this.#recorded.flatMap((recorded, pair) => (recorded > 0 ? pair : []));
    open.sort((a, b) => this.#recorded[a] - this.#recorded[b]);
    return open.map((pair) => ({ from: this.#from[pair], to: this.#to[pair], face: this.#face[pair] }));
  }
}

/** Turns a face round; its texture coordinates go with their corners. */
function reverseFace(faces: Int32Array, uvs: Float32Array | null, face: number): void {
  const corners = faces[face * 4 + 3] < 0 ? 3 : 4;
  faces.subarray(face * 4, face * 4 + corners).reverse();
  if (!uvs) return;
  const own = uvs.slice(face * 8, face * 8 + corners * 2);
  for (let corner = 0; corner < corners; corner++) {
    const from = (corners - 1 - corner) * 2;
    uvs.set(own.subarray(from, from + 2), face * 8 + corner * 2);
  }
}

const grow = <A extends Float32Array | Uint8Array | Uint32Array | Int32Array>(array: A, length: number): A => {
  const grown = new (array.constructor as new (size: number) => A)(length);
  grown.set(array.subarray(0, Math.min(array.length, length)) as ArrayLike<number>);
  return grown;
};

/** Everything about faces that the result takes over, with room for copies and walls. */
interface FaceTables {
  faces: Int32Array;
  polygonsAndGroups: Uint32Array;
  uvs: Float32Array | null;
  slots: Uint8Array | null;
}

function copyFaceTables(source: Geometry, faceCount: number): FaceTables {
  const take = <A extends Float32Array | Uint8Array | Uint32Array | Int32Array>(array: A, width: number) =>
    grow(array.subarray(0, faceCount * width) as A, faceCount * 2 * width);
  const uvs = source.areFaceUVsUsed() ? source.getFaceUVs() : null;
  const slots = source.areFaceTexturesUsed() ? source.getFaceTextures() : null;
  return {
    faces: take(source.getFaces(), 4),
    polygonsAndGroups: take(source.getFacePolygonsAndGroups(), 2),
    uvs: uvs && take(uvs, 8),
    slots: slots && take(slots, 1),
  };
}

function addWalls(
  source: Geometry,
  tables: FaceTables,
  border: OpenBorder,
  vertexCount: number,
  firstPolygon: number,
): FaceTables {
  const sides = border.list();
  const first = tables.faces.length / 4;
  const count = first + sides.length;
  const walled: FaceTables = {
    faces: grow(tables.faces, count * 4),
    polygonsAndGroups: grow(tables.polygonsAndGroups, count * 2),
    uvs: tables.uvs && grow(tables.uvs, count * 8),
    slots: tables.slots && grow(tables.slots, count),
  };
  for (const [index, { from, to, face }] of sides.entries()) {
    const wall = first + index;
    const neighbour = source.getVertexFaceIds()[source.getVertexFaceStartCount()[from * 2]] ?? face;
    walled.faces.set([to, from, from + vertexCount, to + vertexCount], wall * 4);
    walled.polygonsAndGroups[wall * 2] = firstPolygon + index;
    walled.polygonsAndGroups[wall * 2 + 1] = tables.polygonsAndGroups[neighbour * 2 + 1];
    walled.uvs?.set(WALL_UVS, wall * 8);
    if (walled.slots) walled.slots[wall] = walled.slots[face];
  }
  return walled;
}

/**
 * Gives a mesh a thickness: a second surface at that distance, the first turned round, and walls along the open
 * border. Answers 1 when there is nothing to do and 0 when the operation was aborted; the source stays as it is.
 */
export async function extrudeWholeMeshManifold(
  source: Geometry,
  settings: ThicknessSettings,
  operation?: LongOperation | null,
): Promise<ThickMesh | 1 | 0> {
  const { thickness = 5, useVertexNormals, useMirroredThickness, addConnections } = settings;
  if (operation?.aborting) return 0;
  if (thickness === 0) return 1;
  await nextTurn();
  const vertexCount = source.getVertexAmount();
  const faceCount = source.getFaceAmount();
  const vertices = new Float64Array(vertexCount * 6);
  vertices.set(source.getVertices().subarray(0, vertexCount * 3));

  const places = new PointTable(vertexCount * 2);
  let hasDuplicatedVertices = false;
  const placeVertex = (vertex: number, { x, y, z }: Vector3) => {
    vertices.set([x, y, z], vertex * 3);
    const known = places.size;
    places.add(...([x, y, z].map((value) => Math.round(value * source.upscale)) as [number, number, number]));
    hasDuplicatedVertices ||= places.size === known;
  };
  const moveVertices = (from: number, to: number) => {
    for (let vertex = from; vertex < to; vertex++) {
      origin.fromArray(vertices, vertex * 3);
      if (useVertexNormals) {
        moved.copy(origin).addScaledVector(normal.fromArray(source.getVertexNormals(), vertex * 3), thickness);
      } else {
        moveOffFaces(source, vertex, thickness);
      }
      placeVertex(vertexCount + vertex, moved);
      if (useMirroredThickness) placeVertex(vertex, origin.multiplyScalar(2).sub(moved));
    }
  };
  if (!(await runInSlices(vertexCount, SLICE, moveVertices, operation))) return 0;

  const tables = copyFaceTables(source, faceCount);
  const border = new OpenBorder(addConnections ? faceCount * 2 : 8);
  const copyOfPolygon = new Map<number, number>();
  const firstCopy = source.getPolygonAmount();
  const copyFaces = (from: number, to: number) => {
    for (let face = from; face < to; face++) {
      const copy = faceCount + face;
      for (let corner = 0; corner < 4; corner++) {
        const vertex = tables.faces[face * 4 + corner];
        tables.faces[copy * 4 + corner] = vertex < 0 ? -1 : vertex + vertexCount;
      }
      const polygon = tables.polygonsAndGroups[face * 2];
      if (!copyOfPolygon.has(polygon)) copyOfPolygon.set(polygon, firstCopy + copyOfPolygon.size);
      tables.polygonsAndGroups[copy * 2] = copyOfPolygon.get(polygon) ?? 0;
      tables.polygonsAndGroups[copy * 2 + 1] = tables.polygonsAndGroups[face * 2 + 1];
      tables.uvs?.copyWithin(copy * 8, face * 8, face * 8 + 8);
      if (tables.slots) tables.slots[copy] = tables.slots[face];
      reverseFace(tables.faces, tables.uvs, thickness > 0 ? face : copy);
      if (!addConnections) continue;
      const corners = tables.faces[face * 4 + 3] < 0 ? 3 : 4;
      for (let corner = 0; corner < corners; corner++) {
        border.add(tables.faces[face * 4 + corner], tables.faces[face * 4 + ((corner + 1) % corners)], face);
      }
    }
  };
  if (!(await runInSlices(faceCount, SLICE, copyFaces, operation)) || operation?.aborting) return 0;

  const firstWall = firstCopy + copyOfPolygon.size;
  const { faces, polygonsAndGroups, uvs, slots } = addWalls(source, tables, border, vertexCount, firstWall);
  const geo = new NewGeometry();
  geo._smoothRendering = source._smoothRendering;
  geo.setVertices(vertices);
  geo.setFaces(faces);
  geo.setFacePolygonsAndGroups(polygonsAndGroups);
  const colors = source.areVertexColorsUsed() ? source.getVertexColors() : null;
  if (colors) {
    const both = grow(colors.subarray(0, vertexCount * 3), vertexCount * 6);
    both.copyWithin(vertexCount * 3, 0, vertexCount * 3);
    geo.setVertexColors(both);
    geo.setVertexColorsUsed(true);
  }
  if (uvs) {
    geo.setFaceUVs(uvs);
    geo.setFaceUVsUsed(true);
  }
  if (slots) {
    geo.setFaceTextures(slots);
    geo.setFaceTexturesUsed(true);
  }
  geo._groupIndex = source._groupIndex;
  geo._groupObject = source._groupObject.clone() as NewGeometry['_groupObject'];
  await extractFromVerticesAndFaces(geo);
  return operation?.aborting ? 0 : { geo, hasDuplicatedVertices };
}

const functions = { extrudeWholeMeshManifold };

declare module '../base/utilities' {
  interface GeometryUtilsMembers extends Readonly<typeof functions> {}
}

publish(THREEkv.GeometryUtils, functions);
