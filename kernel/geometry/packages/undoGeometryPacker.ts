/*
 * Writes the geometry of an object into an undo record and builds geometries from such records.
 * For a mesh, the vertex rows and then the face rows go into one blob, while texture slots, UVs,
 * animations and small fields lie beside it in the record. A sketch keeps plain lists instead,
 * which the readers for stored sketches take in again. Writing runs from header over content to
 * finishGeometry, which closes the record; unpacking follows the same layout, so a change to the
 * order or width of rows has to be made on both sides.
 */
import { Color, Vector3 } from 'three';
import {
  packAnimationData,
  packAnimationGeometryData,
  unpackAnimationData,
  unpackAnimationGeometryData,
} from '../../animation/animationPacking';
import { BlobPieces, type PieceMaker, SMALL_PIECE } from '../../base/blobPieces';
import { THREEkv } from '../../base/namespace';
import { publish } from '../../base/utilities';
import type { Geometry as AnyMesh, PlainPoint, SceneObject } from '../contracts';
import { Geometry } from '../geometry';
import { Mesh } from '../mesh';
import { ProfileGeometry } from '../sketch/profileGeometry';
import { type ByteSource, sourceOf } from './container';
import type { UndoRedoGeometryPackage } from './contracts';
import { GeometryPackerBase } from './geometryPackerBase';
import { packProfileElements } from './geometryPackerV6';
import { fingerprintOfMesh } from './meshFingerprint';
import { GEOMETRY_TYPES } from './oldPackages';
import { readProfileArcs, readProfileEdges, readProfileSplines, readProfileVertices } from './readProfile';
import { hasQuads } from './readTopology';

/**
 * Rows copied per round, which bounds the working buffer: with 6 words a row it takes at most
 * 960,000 bytes.
 */
const ROWS_AT_ONCE = 40_000;

/** The browser registers every Blob with its main process, and the page waits: thousands of objects hold it up. */
const NOTHING = new Blob([], { type: 'text/plain' });

/**
 * Shared by all packers of this module. Vertices and faces begin with the same geometry as their
 * key, so each kind has its own instance.
 */
const piecesOfVertices = new BlobPieces();
const piecesOfFaces = new BlobPieces();

type Words = Uint32Array | Int32Array;

/** A list of a record: its numbers as words of 32 bits, and how many of them belong to one vertex or face. */
type Column = readonly [words: Words, perRow: number];

/**
 * A view on the same memory, not a copy: filling the words fills the array. 10 vertices are 30
 * doubles, or 60 words, and their bits pass through unchanged.
 */
const wordsOf = (array: Float64Array | Float32Array, length: number) =>
  new Uint32Array(array.buffer, array.byteOffset, (length * array.BYTES_PER_ELEMENT) / 4);

/**
 * Three doubles of two words each make 6 words per vertex; the three 32-bit colour values below
 * make 3.
 */
const positionsOf = (vertices: Float64Array, count: number): Column => [wordsOf(vertices, count * 3), 6];
const colorsOf = (colors: Float32Array, count: number): Column => [wordsOf(colors, count * 3), 3];

/**
 * Words in one row: 9 for a vertex with colours, 6 without, and 6 for a face.
 */
const widthOf = (columns: readonly Column[]) => columns.reduce((sum, [, perRow]) => sum + perRow, 0);

/** The rows one after the other. They go into blobs piece by piece: a second copy of a large solid would hold up the page. */
function writeRows(count: number, columns: readonly Column[], { take, keep }: PieceMaker): BlobPart[] {
  const width = widthOf(columns);
  const piece = new Uint32Array(Math.min(count, ROWS_AT_ONCE) * width);
  const parts: BlobPart[] = [];
  // Small pieces are handed on as views of the buffer, which is right only while there is a single
  // round, since a second would overwrite them. SMALL_PIECE must therefore not exceed the 960,000
  // bytes of a full round of 6-word rows.
  const isSmall = piece.byteLength < SMALL_PIECE;
  for (let from = 0; from < count; from += ROWS_AT_ONCE) {
    const to = Math.min(from + ROWS_AT_ONCE, count);
    let offset = 0;
    for (const [words, perRow] of columns) {
      for (let row = from; row < to; row++) {
        // Columns are interleaved row by row. Row 40002 in the round from 40000, at width 9, has
        // its colours at 2 * 9 + 6 = 24.
        const at = (row - from) * width + offset;
        for (let place = 0; place < perRow; place++) piece[at + place] = words[row * perRow + place];
      }
      offset += perRow;
    }
    // The last round may be shorter, and the rest of the buffer still holds older rows. Of 50,000
    // rows at width 6 the second round passes on 240,000 bytes.
    const bytes = new Uint8Array(piece.buffer, 0, (to - from) * width * 4);
    // The next round reuses this memory, so take has to be done with the bytes when it returns.
    parts.push(isSmall ? bytes : take(bytes));
  }
  keep();
  return parts;
}

/** Fills the columns from the rows that begin at the byte `start`; answers where they end. */
async function readRows(source: ByteSource, start: number, count: number, columns: readonly Column[]): Promise<number> {
  // The columns must have the order and widths they were written with, as the blob itself holds no
  // description of them.
  const width = widthOf(columns);
  for (let from = 0; from < count; from += ROWS_AT_ONCE) {
    const to = Math.min(from + ROWS_AT_ONCE, count);
    const piece = new Uint32Array(await source.read(start + from * width * 4, start + to * width * 4));
    let offset = 0;
    for (const [words, perRow] of columns) {
      for (let row = from; row < to; row++) {
        const at = (row - from) * width + offset;
        // Typed arrays convert modulo 2 to the 32nd, so signs survive: a face corner of -1 is
        // stored as 4294967295 and becomes -1 again in an Int32Array.
        for (let place = 0; place < perRow; place++) words[row * perRow + place] = piece[at + place];
      }
      offset += perRow;
    }
  }
  // 10 vertices with colours, read from byte 0, end at 10 * 9 * 4 = 360, where the faces begin.
  return start + count * width * 4;
}

/**
 * A structured clone would strip a Vector3 of its methods, so records hold bare coordinates and
 * toVector makes vectors again. Null stays null both ways.
 */
const toPlain = (point: Vector3 | null): PlainPoint | null => point && { x: point.x, y: point.y, z: point.z };
const toVector = (point: PlainPoint | null) => point && new Vector3(point.x, point.y, point.z);

/**
 * Keeps the geometry of an object in the undo log and makes geometries of what was kept. A record is plain data: it
 * may pass through the browser database, and it can be read any number of times.
 */
export class UndoRedoGeometryPacker extends GeometryPackerBase {
  override currentPackerName = 'UndoRedoGeometryPacker';
  record: UndoRedoGeometryPackage | null = null;
  /**
   * Parts of the later blob in the order of writing: vertices, then faces.
   */
  readonly #rows: BlobPart[] = [];

  /**
   * Writes through a fresh packer, so one instance can pack many objects although each record gets
   * a single header.
   */
  pack(object: SceneObject): UndoRedoGeometryPackage {
    const packer = new UndoRedoGeometryPacker().writeGeometryHeader(object);
    const { geometry } = object;
    if (geometry.isMesh()) {
      packer.writeVertices(geometry).writeFaces(geometry).writeTextures(geometry);
      // Lets rebuildUnlessPresent recognise a mesh that is still the same; sketches get none.
      packer.openRecord().fingerprint = fingerprintOfMesh(geometry);
    } else Object.assign(packer.openRecord(), packProfileElements(geometry));
    return packer.writeAnimations(object).finishGeometry();
  }

  /**
   * Has to come first, because the other steps take the record and its counts from here. The empty
   * blob holds the place until finishGeometry.
   */
  writeGeometryHeader({ geometry }: SceneObject): this {
    if (this.record) throw new Error('header is already written ot this geometry pack');
    const isMesh = geometry.isMesh();
    const record: UndoRedoGeometryPackage = {
      geometryType: isMesh ? GEOMETRY_TYPES.mesh : GEOMETRY_TYPES.profile,
      verticesCount: geometry.getVertexAmount(),
      facesCount: isMesh ? geometry.getFaceAmount() : 0,
      vertexColorsUsed: isMesh && geometry.areVertexColorsUsed() && geometry.getVertexColors() !== null,
      globalColor: isMesh ? false : geometry.getColor().getHex(),
      groupIndex: geometry._groupIndex,
      groupObject: geometry._groupObject.pack(),
      prevPoint: toPlain(geometry._prevPoint),
      lastPoint: toPlain(geometry._lastPoint),
      lastSymmetricalPoint: toPlain(geometry._lastSymmetricalPoint),
      lastMode: geometry._lastMode,
      blob: NOTHING,
      immutable: false,
    };
    this.record = record;
    return this;
  }

  writeVertices(geometry: AnyMesh): this {
    const { verticesCount, vertexColorsUsed } = this.openRecord();
    // Follows the flag in the record, not the geometry, because readMesh works out the row width
    // from that same flag.
    const colors = vertexColorsUsed ? geometry.getVertexColors() : null;
    const columns = [positionsOf(geometry.getVertices(), verticesCount)];
    if (colors) columns.push(colorsOf(colors, verticesCount));
    this.#rows.push(...writeRows(verticesCount, columns, piecesOfVertices.begin(geometry)));
    return this;
  }

  /**
   * Has to follow writeVertices: readMesh looks for the faces right behind the last vertex row.
   */
  writeFaces(geometry: AnyMesh): this {
    const columns = [[geometry.getFaces(), 4] as const, [geometry._faceData.polygonsAndGroups(), 2] as const];
    this.#rows.push(...writeRows(this.openRecord().facesCount, columns, piecesOfFaces.begin(geometry)));
    return this;
  }

  /**
   * Slots and UVs are copied, so later edits of the geometry do not reach the record, and cut to
   * the faces in use: 100 faces keep 800 UV numbers. Fields left unset tell readMesh that the mesh
   * uses none.
   */
  writeTextures(geometry: AnyMesh): this {
    const record = this.openRecord();
    const slots = geometry.areFaceTexturesUsed() ? geometry.getFaceTextures() : null;
    const uvs = geometry.areFaceUVsUsed() ? geometry.getFaceUVs() : null;
    if (slots) record.faceTextures = slots.slice(0, record.facesCount);
    if (uvs) record.faceUVs = uvs.slice(0, record.facesCount * 8);
    return this;
  }

  writeAnimations({ geometry }: SceneObject): this {
    const record = this.openRecord();
    const state = packAnimationGeometryData(geometry);
    const animations = packAnimationData(geometry, 'undo');
    // Empty results leave no field behind, and unpack goes by the presence of the fields.
    if (state.length > 0) record.storedGeometryDataForAnimations = state;
    if (animations.length > 0) record.animations = animations;
    return this;
  }

  finishGeometry(): UndoRedoGeometryPackage {
    const record = this.openRecord();
    // The Blob takes its own copy of the parts, so the working buffers are free afterwards.
    record.blob = new Blob(this.#rows, { type: 'text/plain' });
    // From here on openRecord throws, which keeps a record in the undo log from being written
    // again.
    record.immutable = true;
    return record;
  }

  async unpack(record: UndoRedoGeometryPackage): Promise<SceneObject> {
    const isMesh = record.geometryType === GEOMETRY_TYPES.mesh;
    const geometry = isMesh ? await readMesh(record) : readProfile(record);
    // Stored animations are restored only together with the geometry state, whose fourth entry
    // they need; the state goes in first.
    if (record.storedGeometryDataForAnimations) {
      const state = record.storedGeometryDataForAnimations;
      unpackAnimationGeometryData(state, geometry);
      if (record.animations) unpackAnimationData(record.animations, Number(state[3]), geometry, 'undo');
    }
    geometry._groupIndex = record.groupIndex;
    if (record.groupObject) geometry._groupObject.unpack(record.groupObject);
    geometry._prevPoint = toVector(record.prevPoint);
    geometry._lastPoint = toVector(record.lastPoint);
    geometry._lastSymmetricalPoint = toVector(record.lastSymmetricalPoint);
    geometry._lastMode = record.lastMode;
    // Callers get an object with a geometry, the same shape that pack takes.
    return new Mesh(geometry);
  }

  /** The record while it may still be written. */
  openRecord(): UndoRedoGeometryPackage {
    // Every writing step passes through here, so a step before the header or after the end fails
    // loudly.
    if (!this.record) throw new Error('UndoRedoGeometryPacker: there is no record to write into.');
    if (this.record.immutable) throw new Error('geometry already was finished');
    return this.record;
  }
}

async function readMesh(record: UndoRedoGeometryPackage): Promise<Geometry> {
  const geometry = new Geometry();
  const { verticesCount, facesCount, vertexColorsUsed } = record;
  const vertices = new Float64Array(verticesCount * 3);
  const colors = new Float32Array(vertexColorsUsed ? verticesCount * 3 : 0);
  const faces = new Int32Array(facesCount * 4);
  const polygonsAndGroups = new Uint32Array(facesCount * 2);
  // These columns are views on the arrays above, so readRows fills vertices and colours directly.
  // Their order mirrors writeVertices.
  const ofVertices = [positionsOf(vertices, verticesCount)];
  if (vertexColorsUsed) ofVertices.push(colorsOf(colors, verticesCount));
  const source = await sourceOf(record.blob);
  const end = await readRows(source, 0, verticesCount, ofVertices);
  await readRows(source, end, facesCount, [
    [faces, 4],
    [polygonsAndGroups, 2],
  ]);
  geometry.setVertices(vertices);
  geometry.setVertexColorsUsed(vertexColorsUsed);
  if (vertexColorsUsed) geometry.setVertexColors(colors);
  geometry.setFaces(faces);
  // Worked out from the faces again, since the record does not keep it.
  geometry._hasOnlyTriangles = !hasQuads(faces);
  geometry.setFacePolygonsAndGroups(polygonsAndGroups);
  geometry.setFaceTexturesUsed(record.faceTextures !== undefined);
  // The geometry gets its own copy, as the record may be unpacked again and must not change with
  // it.
  geometry.setFaceTextures(record.faceTextures?.slice());
  geometry.setFaceUVsUsed(record.faceUVs !== undefined);
  const { faceUVs } = record;
  // UVs may also arrive as a Blob; its buffer is new on each read and needs no further copy.
  geometry.setFaceUVs(faceUVs instanceof Blob ? new Float32Array(await faceUVs.arrayBuffer()) : faceUVs?.slice());
  return geometry;
}

function readProfile(record: UndoRedoGeometryPackage): ProfileGeometry {
  const geometry = new ProfileGeometry();
  const { vertices, edges, edgeGroups, splines, splineVertexStartCount, splineVertexIds, splineGroups } = record;
  const { arcs, arcGroups } = record;
  const lists = { vertices, edges, edgeGroups, splines, splineVertexStartCount, splineVertexIds, splineGroups };
  // Shapes the lists like a loaded package, leaving out absent ones, so that the readers for
  // stored sketches can be used as they are.
  const source = Object.fromEntries(
    Object.entries({ ...lists, arcs, arcGroups }).flatMap(([name, list]) => (list ? [[name, list]] : [])),
  );
  // Vertices go first because the other three readers check their ids against them.
  readProfileVertices(geometry, source);
  readProfileEdges(geometry, source);
  readProfileSplines(geometry, source, true);
  readProfileArcs(geometry, source, true);
  // Compares with false, not by truthiness: black is 0 and has to be set too.
  if (record.globalColor !== false) geometry.setColor(new Color().setHex(record.globalColor));
  return geometry;
}

const functions = {
  extractGeometryDataForUndoRedo: (object: SceneObject): UndoRedoGeometryPackage =>
    new UndoRedoGeometryPacker().pack(object),
};

/**
 * Adds the types for what is published and assigned below; these declarations do nothing at run
 * time.
 */
declare module '../../base/utilities' {
  interface GeometryUtilsMembers extends Readonly<typeof functions> {}
}

declare module '../../base/namespace' {
  interface KernelMembers {
    UndoRedoGeometryPacker: typeof UndoRedoGeometryPacker;
  }
}

THREEkv.UndoRedoGeometryPacker = UndoRedoGeometryPacker;
publish(THREEkv.GeometryUtils, functions);
