import { PairTable } from '../base/pairTable';
import { PointTable } from '../base/weld';
import type { Ids, Mesh } from '../geometry/contracts';
import { cornerCountOf } from '../geometry/layout';
import { listIslandFaces, type ParsedUnwrapResult } from './offFileFormat';

/** The side of the square that the texture lies on, centred on the origin; u runs to +x and v to -z. */
export const LAYOUT_SIZE = 300;
/** The workspace that this size is made for. In a smaller one the layout has as much room all the same. */
export const LAYOUT_ROOM = 700;
/** What the unwrapper's own units are enlarged by. */
const RESULT_SCALE = 100;
/** Corners nearer than a hundredth are one place. */
const ROUNDING = 100;

/** The flat figure of an island's faces. */
export interface Outline {
  /** x and z of each vertex. */
  places: Float64Array;
  /** Two vertices for each distinct side of a face. */
  edges: Int32Array;
  /** Four vertices for each face, -1 as the fourth of a triangle. */
  corners: Int32Array;
  /** For each face its id in the mesh. */
  faceIds: Int32Array<ArrayBuffer>;
}

function listEdges(corners: Int32Array): Int32Array {
  const pairs = new PairTable(corners.length);
  const edges = new Int32Array(corners.length * 2);
  const add = (from: number, to: number) => {
    const known = pairs.size;
    if (pairs.add(from, to) === known) edges.set([from, to], known * 2);
  };
  for (let at = 0; at < corners.length; at += 4) {
    const [a, b, c, d] = [corners[at], corners[at + 1], corners[at + 2], corners[at + 3]];
    add(a, b);
    add(b, c);
    if (d < 0) add(c, a);
    else {
      add(c, d);
      add(d, a);
    }
  }
  return edges.slice(0, pairs.size * 2);
}

/** Corners at one place of the texture share a vertex. */
export function outlineFromUVs(mesh: Mesh, faceIds: Ids): Outline {
  const faces = Int32Array.from(Array.from(listIslandFaces(mesh, faceIds)));
  const uvs = mesh.geometry.getFaceUVs() ?? new Float32Array(mesh.geometry.getFaceAmount() * 8);
  const table = new PointTable(faces.length * 2);
  const places = new Float64Array(faces.length * 8);
  const corners = new Int32Array(faces.length * 4).fill(-1);
  for (const [place, face] of faces.entries()) {
    const count = cornerCountOf(mesh.geometry.getFaces(), face);
    for (let corner = 0; corner < count; corner++) {
      const x = LAYOUT_SIZE * uvs[face * 8 + corner * 2] - LAYOUT_SIZE / 2;
      const z = LAYOUT_SIZE / 2 - LAYOUT_SIZE * uvs[face * 8 + corner * 2 + 1];
      const known = table.size;
      const vertex = table.add(Math.round(x * ROUNDING), 0, Math.round(z * ROUNDING));
      if (vertex === known) places.set([x, z], vertex * 2);
      corners[place * 4 + corner] = vertex;
    }
  }
  return { places: places.slice(0, table.size * 2), edges: listEdges(corners), corners, faceIds: faces };
}

/** Nothing when the result lacks a triangle of the faces. */
export function outlineFromResult(
  mesh: Mesh,
  faceIds: Ids,
  { outputVertices, outputFaces }: ParsedUnwrapResult,
): Outline | undefined {
  const faces = Int32Array.from(Array.from(listIslandFaces(mesh, faceIds)));
  const rowOf: (Int32Array | undefined)[] = [];
  for (const row of outputFaces) rowOf[row[4]] = row;
  const corners = new Int32Array(faces.length * 4).fill(-1);
  let triangle = 0;
  for (const [place, face] of faces.entries()) {
    const first = rowOf[triangle++];
    if (!first) return undefined;
    corners.set(first.subarray(1, 4), place * 4);
    if (cornerCountOf(mesh.geometry.getFaces(), face) === 3) continue;
    const second = rowOf[triangle++];
    if (!second) return undefined;
    corners[place * 4 + 3] = second[2];
  }
  const places = new Float64Array(outputVertices.length * 2);
  for (const [vertex, row] of outputVertices.entries())
    places.set([RESULT_SCALE * row[3], -RESULT_SCALE * row[4]], vertex * 2);
  return { places, edges: listEdges(corners), corners, faceIds: faces };
}
