import { Color, Vector3 } from 'three';
import {
  packAnimationData,
  packAnimationGeometryData,
  unpackAnimationData,
  unpackAnimationGeometryData,
} from '../../animation/animationPacking';
import { THREEkv } from '../../base/namespace';
import { publish } from '../../base/utilities';
import type { Geometry as AnyMesh, PlainPoint, SceneObject } from '../contracts';
import { Geometry } from '../geometry';
import { Mesh } from '../mesh';
import { ProfileGeometry } from '../profileGeometry';
import type { UndoRedoGeometryPackage } from './contracts';
import { GeometryPackerBase } from './geometryPackerBase';
import { packProfileElements } from './geometryPackerV6';
import { GEOMETRY_TYPES } from './oldPackages';
import { readProfileArcs, readProfileEdges, readProfileSplines, readProfileVertices } from './readProfile';

/** Sizes in words of 32 bits: three doubles, three colours, four corners with polygon and part. */
const POSITION_WORDS = 6;
const COLOR_WORDS = 3;
const FACE_WORDS = 6;

const wordsOf = (array: Float64Array | Float32Array, length: number) =>
  new Uint32Array(array.buffer, array.byteOffset, (length * array.BYTES_PER_ELEMENT) / 4);

const toPlain = (point: Vector3 | null): PlainPoint | null => point && { x: point.x, y: point.y, z: point.z };
const toVector = (point: PlainPoint | null) => point && new Vector3(point.x, point.y, point.z);

/**
 * Keeps the geometry of an object in the undo log and makes geometries of what was kept. A record is plain data: it
 * may pass through the browser database, and it can be read any number of times.
 */
export class UndoRedoGeometryPacker extends GeometryPackerBase {
  override currentPackerName = 'UndoRedoGeometryPacker';
  record: UndoRedoGeometryPackage | null = null;
  #words = new Uint32Array(0);
  #offset = 0;

  pack(object: SceneObject): UndoRedoGeometryPackage {
    const packer = new UndoRedoGeometryPacker().writeGeometryHeader(object);
    const { geometry } = object;
    if (geometry.isMesh()) packer.writeVertices(geometry).writeFaces(geometry).writeTextures(geometry);
    else Object.assign(packer.openRecord(), packProfileElements(geometry));
    return packer.writeAnimations(object).finishGeometry();
  }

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
      blob: new Blob([], { type: 'text/plain' }),
      immutable: false,
    };
    const vertexWords = POSITION_WORDS + (record.vertexColorsUsed ? COLOR_WORDS : 0);
    const words = isMesh ? record.verticesCount * vertexWords + record.facesCount * FACE_WORDS : 0;
    this.#words = new Uint32Array(words);
    this.record = record;
    return this;
  }

  writeVertices(geometry: AnyMesh): this {
    const { verticesCount, vertexColorsUsed } = this.openRecord();
    const positions = wordsOf(geometry.getVertices(), verticesCount * 3);
    const vertexColors = vertexColorsUsed ? geometry.getVertexColors() : null;
    if (!vertexColors) {
      this.#words.set(positions, this.#offset);
      this.#offset += positions.length;
      return this;
    }
    const colors = wordsOf(vertexColors, verticesCount * 3);
    for (let vertex = 0; vertex < verticesCount; vertex++) {
      for (let at = 0; at < POSITION_WORDS; at++) this.#words[this.#offset++] = positions[vertex * POSITION_WORDS + at];
      for (let at = 0; at < COLOR_WORDS; at++) this.#words[this.#offset++] = colors[vertex * COLOR_WORDS + at];
    }
    return this;
  }

  writeFaces(geometry: AnyMesh): this {
    const { facesCount } = this.openRecord();
    const faces = geometry.getFaces();
    const polygonsAndGroups = geometry._faceData.polygonsAndGroups();
    const words = this.#words;
    let at = this.#offset;
    for (let face = 0; face < facesCount; face++) {
      for (let corner = 0; corner < 4; corner++) words[at++] = faces[face * 4 + corner];
      words[at++] = polygonsAndGroups[face * 2];
      words[at++] = polygonsAndGroups[face * 2 + 1];
    }
    this.#offset = at;
    return this;
  }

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
    if (state.length > 0) record.storedGeometryDataForAnimations = state;
    if (animations.length > 0) record.animations = animations;
    return this;
  }

  finishGeometry(): UndoRedoGeometryPackage {
    const record = this.openRecord();
    record.blob = new Blob([this.#words as Uint32Array<ArrayBuffer>], { type: 'text/plain' });
    record.immutable = true;
    return record;
  }

  async unpack(record: UndoRedoGeometryPackage): Promise<SceneObject> {
    const words = new Uint32Array(await record.blob.arrayBuffer());
    const isMesh = record.geometryType === GEOMETRY_TYPES.mesh;
    const geometry = isMesh ? readMesh(record, words) : readProfile(record);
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
    return new Mesh(geometry);
  }

  /** The record while it may still be written. */
  openRecord(): UndoRedoGeometryPackage {
    if (!this.record) throw new Error('UndoRedoGeometryPacker: there is no record to write into.');
    if (this.record.immutable) throw new Error('geometry already was finished');
    return this.record;
  }
}

function readMesh(record: UndoRedoGeometryPackage, words: Uint32Array): Geometry {
  const geometry = new Geometry();
  const { verticesCount, facesCount, vertexColorsUsed } = record;
  const vertices = new Float64Array(verticesCount * 3);
  const positions = wordsOf(vertices, vertices.length);
  const colors = new Float32Array(vertexColorsUsed ? verticesCount * 3 : 0);
  const colorWords = wordsOf(colors, colors.length);
  let offset = 0;
  for (let vertex = 0; vertex < verticesCount; vertex++) {
    for (let at = 0; at < POSITION_WORDS; at++) positions[vertex * POSITION_WORDS + at] = words[offset++];
    if (!vertexColorsUsed) continue;
    for (let at = 0; at < COLOR_WORDS; at++) colorWords[vertex * COLOR_WORDS + at] = words[offset++];
  }
  const faces = new Int32Array(facesCount * 4);
  const polygonsAndGroups = new Uint32Array(facesCount * 2);
  for (let face = 0; face < facesCount; face++) {
    for (let corner = 0; corner < 4; corner++) faces[face * 4 + corner] = words[offset++];
    polygonsAndGroups[face * 2] = words[offset++];
    polygonsAndGroups[face * 2 + 1] = words[offset++];
  }
  geometry.setVertices(vertices);
  geometry.setVertexColorsUsed(vertexColorsUsed);
  if (vertexColorsUsed) geometry.setVertexColors(colors);
  geometry.setFaces(faces);
  geometry._hasOnlyTriangles = faces.every((id, at) => at % 4 !== 3 || id < 0);
  geometry.setFacePolygonsAndGroups(polygonsAndGroups);
  geometry.setFaceTexturesUsed(record.faceTextures !== undefined);
  geometry.setFaceTextures(record.faceTextures?.slice());
  geometry.setFaceUVsUsed(record.faceUVs !== undefined);
  geometry.setFaceUVs(record.faceUVs?.slice());
  return geometry;
}

function readProfile(record: UndoRedoGeometryPackage): ProfileGeometry {
  const geometry = new ProfileGeometry();
  const { vertices, edges, edgeGroups, splines, splineVertexStartCount, splineVertexIds, splineGroups } = record;
  const { arcs, arcGroups } = record;
  const lists = { vertices, edges, edgeGroups, splines, splineVertexStartCount, splineVertexIds, splineGroups };
  const source = Object.fromEntries(
    Object.entries({ ...lists, arcs, arcGroups }).flatMap(([name, list]) => (list ? [[name, list]] : [])),
  );
  readProfileVertices(geometry, source);
  readProfileEdges(geometry, source);
  readProfileSplines(geometry, source, true);
  readProfileArcs(geometry, source, true);
  if (record.globalColor !== false) geometry.setColor(new Color().setHex(record.globalColor));
  return geometry;
}

const functions = {
  extractGeometryDataForUndoRedo: (object: SceneObject): UndoRedoGeometryPackage =>
    new UndoRedoGeometryPacker().pack(object),
};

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
