import { THREEkv } from '../base/namespace';
import { PairTable } from '../base/pairTable';
import type { Ids, Mesh } from '../geometry/contracts';
import { ProfileEdge, ProfileVertex } from '../geometry/sketch/profileElements';
import { ProfileGeometry } from '../geometry/sketch/profileGeometry';

declare module '../base/namespace' {
  interface KernelMembers {
    OFFFileFormat: typeof OFFFileFormat;
  }
}

/** From the vertices of a mesh to those of its text; the empty corner of a triangle stays empty. */
type VertexRenumbering = Map<number, number>;

export interface ParsedUnwrapResult {
  /** x, y, z, u and v of each vertex of the layout. */
  outputVertices: Float64Array[];
  /** 3, the corners, and the number of the triangle in the text that was sent. */
  outputFaces: Int32Array[];
}

const SCALE = 100;

/** The faces in the order in which they are written and numbered: no list, or a full one, stands for the whole mesh. */
export function listIslandFaces(mesh: Mesh, faceIds: Ids): Ids {
  const count = mesh.geometry.getFaceAmount();
  if (faceIds.length > 0 && faceIds.length !== count) return faceIds;
  return Int32Array.from({ length: count }, (_, face) => face);
}

function convertMesh(mesh: Mesh, faceIds: Ids, seamEdgeIds: Ids): { OFFFile: string; selection: string } {
  const [faces, positions] = [mesh.geometry.getFaces(), mesh.geometry.getVertices()];
  const written = listIslandFaces(mesh, faceIds);
  const renumbering: VertexRenumbering = new Map([[-1, -1]]);
  const faceTable = new Int32Array(written.length * 4);
  const vertexTable: number[] = [];
  for (let place = 0; place < written.length; place++) {
    for (let slot = 0; slot < 4; slot++) {
      const vertex = faces[written[place] * 4 + slot];
      let own = renumbering.get(vertex);
      if (own === undefined) {
        own = renumbering.size - 1;
        renumbering.set(vertex, own);
        vertexTable.push(positions[vertex * 3], positions[vertex * 3 + 1], positions[vertex * 3 + 2]);
      }
      faceTable[place * 4 + slot] = own;
    }
  }
  return {
    OFFFile: writeVerticesAndFaces(vertexTable, faceTable),
    selection: writeSeams(mesh, seamEdgeIds, renumbering),
  };
}

/** A quad is written as its corners 0, 1, 2 and then 2, 3, 0. */
function writeVerticesAndFaces(vertices: ArrayLike<number>, faces: ArrayLike<number>): string {
  const triangles: string[] = [];
  const sides = new PairTable(faces.length);
  for (let at = 0; at < faces.length; at += 4) {
    const [a, b, c, d] = [faces[at], faces[at + 1], faces[at + 2], faces[at + 3]];
    triangles.push(`3 ${a} ${b} ${c}`);
    if (d >= 0) triangles.push(`3 ${c} ${d} ${a}`);
    for (const [from, to] of d >= 0
      ? [
          [a, b],
          [b, c],
          [c, d],
          [d, a],
        ]
      : [
          [a, b],
          [b, c],
          [c, a],
        ])
      sides.add(from, to);
  }
  const lines = ['OFF', `${vertices.length / 3} ${triangles.length} ${sides.size}`];
  for (let at = 0; at < vertices.length; at += 3) lines.push(`${vertices[at]} ${vertices[at + 1]} ${vertices[at + 2]}`);
  for (const triangle of triangles) lines.push(triangle);
  return `${lines.join('\n')}\n`;
}

/** A line with both ends for each seam; those of other islands are left out. */
function writeSeams(mesh: Mesh, seamEdgeIds: Ids, renumbering: VertexRenumbering): string {
  const edges = mesh.geometry.getEdges();
  const lines: string[] = [];
  for (const edge of Array.from(seamEdgeIds)) {
    const [from, to] = [renumbering.get(edges[edge * 6]), renumbering.get(edges[edge * 6 + 1])];
    if (from !== undefined && to !== undefined) lines.push(`${from} ${to}\n`);
  }
  return lines.join('');
}

/** Walks a text of millions of numbers without a list of its lines. */
class NumberReader {
  readonly #text: string;
  #at = 0;

  constructor(text: string) {
    this.#text = text;
  }

  next(): number {
    const text = this.#text;
    while (this.#at < text.length && text.charCodeAt(this.#at) <= 32) this.#at++;
    const from = this.#at;
    while (this.#at < text.length && text.charCodeAt(this.#at) > 32) this.#at++;
    const value = Number(from < this.#at ? text.slice(from, this.#at) : Number.NaN);
    if (!Number.isFinite(value)) throw new Error(`The text of the mesh is broken after ${from} characters.`);
    return value;
  }

  skipLine(): void {
    const end = this.#text.indexOf('\n', this.#at);
    this.#at = end < 0 ? this.#text.length : end + 1;
  }
}

function parseOutputResult(text: string): ParsedUnwrapResult {
  const reader = new NumberReader(text);
  const [vertexCount, faceCount] = [reader.next(), reader.next()];
  const readRow = <Row extends Float64Array | Int32Array>(row: Row): Row => {
    for (let at = 0; at < row.length; at++) row[at] = reader.next();
    return row;
  };
  return {
    outputVertices: Array.from({ length: vertexCount }, () => readRow(new Float64Array(5))),
    outputFaces: Array.from({ length: faceCount }, () => readRow(new Int32Array(5))),
  };
}

/** The outlines of the faces as a sketch, a hundred times as large; its second axis is the text's third. */
function convertOFFFileToProfileGeometry(text: string): ProfileGeometry {
  const reader = new NumberReader(text);
  reader.skipLine();
  const [vertexCount, faceCount] = [reader.next(), reader.next()];
  reader.skipLine();
  const geometry = new ProfileGeometry();
  const vertices = Array.from({ length: vertexCount }, (_, id) => {
    const [x, y, z] = [reader.next(), reader.next(), reader.next()];
    return Object.assign(new ProfileVertex(SCALE * x, SCALE * z, SCALE * y), { _ID: id });
  });
  const pairs = new PairTable(vertexCount * 2);
  const edges: ProfileEdge[] = [];
  for (let face = 0; face < faceCount; face++) {
    const corners = Array.from({ length: reader.next() }, () => reader.next());
    for (const [place, to] of corners.entries()) {
      const from = corners[place === 0 ? corners.length - 1 : place - 1];
      if (from >= vertexCount || to >= vertexCount) throw new Error(`A face of the mesh names the vertex ${to}.`);
      if (pairs.add(from, to) === edges.length)
        edges.push(Object.assign(new ProfileEdge(from, to), { _ID: edges.length }));
    }
  }
  geometry.setVertices(vertices);
  geometry.setEdges(edges);
  geometry.drawGeometry();
  geometry.computeVertexRings();
  return geometry;
}

/** The texts that the unwrapper reads and writes. */
export const OFFFileFormat = {
  convertMesh,
  writeVerticesAndFaces,
  writeSeams,
  parseOutputResult,
  convertOFFFileToProfileGeometry,
};

THREEkv.OFFFileFormat = OFFFileFormat;
