import type { Bytes } from '../../../native/messages';
import { inflate } from '../archive';
import type { Companions } from '../companions';
import type { Model } from '../model';
import { PointModel } from './pointModel';
import { isA3d, readA3d } from './readA3d';

/** Name and length in bytes, both counted in the length. */
const CHUNK_HEAD = 8;
/** Scale and sizes of numbers follow the head of the first chunk, then its texts. */
const FIRST_TEXT = 16;

/** How many bytes the numbers of this file take; 0 for those it leaves out. */
interface Sizes {
  coordinate: number;
  point: number;
  text: number;
  color: number;
  uv: number;
  skin: number;
}

function readSizes(types: number): Sizes {
  const sizeAt = (bit: number) => 1 << ((types >>> bit) & 3);
  const optionalAt = (bit: number) => sizeAt(bit) % 8;
  return {
    coordinate: sizeAt(0),
    point: sizeAt(2),
    text: sizeAt(4),
    color: optionalAt(6),
    uv: optionalAt(8),
    skin: optionalAt(14),
  };
}

/** The kind of each property of a material by its number. Those from 128 on name a picture. */
const PROPERTIES: Record<number, [name: string, kind: 'color' | 'float' | 'byte'] | undefined> = {
  0: ['Kd', 'color'],
  1: ['Ka', 'color'],
  2: ['Ks', 'color'],
  3: ['Ns', 'float'],
  4: ['Ke', 'color'],
  5: ['Tf', 'color'],
  6: ['Km', 'float'],
  7: ['d', 'float'],
  8: ['il', 'byte'],
  64: ['Pr', 'float'],
  65: ['Pm', 'float'],
  66: ['Ps', 'float'],
  67: ['Ni', 'float'],
  68: ['Nt', 'float'],
};
const FIRST_PICTURE = 128;
const PICTURES: Record<number, string | undefined> = { 128: 'map_Kd', 132: 'map_Ke', 134: 'map_Km', 136: 'map_N' };

/** Reads the numbers of one chunk, and never beyond its end. */
class ChunkReader {
  at: number;
  readonly end: number;
  readonly #view: DataView;
  readonly #sizes: Sizes;
  readonly #palette: readonly number[];

  constructor(view: DataView, at: number, end: number, sizes: Sizes, palette: readonly number[]) {
    this.#view = view;
    this.at = at;
    this.end = end;
    this.#sizes = sizes;
    this.#palette = palette;
  }

  isAtEnd(): boolean {
    return this.at >= this.end;
  }

  take(size: number): number {
    if (this.at + size > this.end) throw new Error('The M3D file is damaged: one of its parts breaks off.');
    this.at += size;
    return this.at - size;
  }

  byte(): number {
    return this.#view.getUint8(this.take(1));
  }

  float(): number {
    return this.#view.getFloat32(this.take(4), true);
  }

  /** Small numbers keep their last two values for "none". */
  id(size: number): number {
    if (size === 0) return -1;
    const at = this.take(size);
    if (size === 4) return Math.max(-1, this.#view.getInt32(at, true));
    const id = size === 1 ? this.#view.getUint8(at) : this.#view.getUint16(at, true);
    return id > (size === 1 ? 253 : 65533) ? -1 : id;
  }

  /** From -1 to 1 in small numbers. */
  coordinate(): number {
    const { coordinate: size } = this.#sizes;
    const at = this.take(size);
    if (size === 1) return this.#view.getInt8(at) / 127;
    if (size === 2) return this.#view.getInt16(at, true) / 32767;
    return size === 4 ? this.#view.getFloat32(at, true) : this.#view.getFloat64(at, true);
  }

  /** From 0 to 1 in small numbers. */
  share(): number {
    const { coordinate: size } = this.#sizes;
    if (size > 2) return this.coordinate();
    const at = this.take(size);
    return size === 1 ? this.#view.getUint8(at) / 255 : this.#view.getUint16(at, true) / 65535;
  }

  color(): number {
    const { color: size } = this.#sizes;
    if (size === 4) return this.#view.getUint32(this.take(4), true);
    return this.#palette[this.id(size)] ?? 0;
  }

  /** Texts stand together at the start of the model. */
  text(): string {
    const offset = this.id(this.#sizes.text);
    if (offset <= 0) return '';
    let end = FIRST_TEXT + offset;
    while (end < this.#view.byteLength && this.#view.getUint8(end) !== 0) end++;
    const start = Math.min(FIRST_TEXT + offset, end);
    return new TextDecoder().decode(new Uint8Array(this.#view.buffer, this.#view.byteOffset + start, end - start));
  }
}

type ReadChunk = (chunk: ChunkReader, model: PointModel, sizes: Sizes) => void;

/** A wrong idea of the sizes of numbers shows here, before a point is read. */
function countRecords(chunk: ChunkReader, size: number): number {
  const count = (chunk.end - chunk.at) / size;
  if (!Number.isInteger(count)) throw new Error('The M3D file is damaged: its lists have no whole number of entries.');
  return count;
}

const readPoints: ReadChunk = (chunk, model, { coordinate, color, skin }) => {
  for (let rest = countRecords(chunk, 4 * coordinate + color + skin); rest > 0; rest--) {
    const [x, y, z] = [chunk.coordinate(), chunk.coordinate(), chunk.coordinate()];
    chunk.coordinate();
    model.addPoint(x, y, z, chunk.color());
    chunk.id(skin);
  }
};

const readTexturePoints: ReadChunk = (chunk, model, { coordinate }) => {
  for (let rest = countRecords(chunk, 2 * coordinate); rest > 0; rest--) {
    model.uvs.push(chunk.share());
    model.uvs.push(1 - chunk.share());
  }
};

const readMaterial: ReadChunk = (chunk, model) => {
  const material = model.addMaterial(chunk.text());
  while (!chunk.isAtEnd()) {
    const id = chunk.byte();
    if (id >= FIRST_PICTURE) {
      model.setPicture(material, PICTURES[id] ?? '', chunk.text());
      continue;
    }
    // Nobody knows how long a property of another kind is.
    const [name, kind] = PROPERTIES[id] ?? [];
    if (!name) return;
    model.setProperty(
      material,
      name,
      kind === 'color' ? chunk.color() : kind === 'float' ? chunk.float() : chunk.byte(),
    );
  }
};

/** The upper half of each record's first byte counts the corners, the lower tells what they have beside a point. */
const readFaces: ReadChunk = (chunk, model, { point, uv }) => {
  while (!chunk.isAtEnd()) {
    const kind = chunk.byte();
    const corners = kind >> 4;
    if (corners === 0) {
      const name = chunk.text();
      if (kind === 0) model.beginPart(name);
      continue;
    }
    if (corners !== 3) throw new Error(`The M3D file has faces of ${corners} corners; only triangles can be read.`);
    for (let corner = 0; corner < corners; corner++) {
      const id = chunk.id(point);
      const texturePoint = kind & 1 ? chunk.id(uv) : -1;
      const normal = kind & 2 ? chunk.id(point) : -1;
      if (kind & 4) chunk.id(point);
      model.addCorner(id, texturePoint, normal);
    }
  }
};

/** In the order in which one needs the other, whatever the order of the file. */
const READERS: readonly [name: string, read: ReadChunk][] = [
  ['TMAP', readTexturePoints],
  ['VRTS', readPoints],
  ['MTRL', readMaterial],
  ['MESH', readFaces],
];

const nameAt = (bytes: Uint8Array, at: number) => String.fromCharCode(...bytes.subarray(at, at + 4));

interface Chunk {
  name: string;
  start: number;
  end: number;
}

function findChunks(bytes: Bytes, view: DataView): Chunk[] {
  const chunks: Chunk[] = [];
  for (let at = 0; at + 4 <= bytes.length && nameAt(bytes, at) !== 'OMD3'; ) {
    const length = at + CHUNK_HEAD <= bytes.length ? view.getUint32(at + 4, true) : 0;
    if (length < CHUNK_HEAD || at + length > bytes.length) throw new Error('The M3D file breaks off.');
    chunks.push({ name: nameAt(bytes, at), start: at + CHUNK_HEAD, end: at + length });
    at += length;
  }
  return chunks;
}

/** The chunks of the model, unpacked, without the preview that may stand before them. */
function openModel(bytes: Bytes): Bytes {
  const view = new DataView(bytes.buffer, bytes.byteOffset, bytes.byteLength);
  const end = bytes.length < CHUNK_HEAD ? 0 : view.getUint32(4, true);
  if (end > bytes.length || end < 2 * CHUNK_HEAD) throw new Error('The M3D file breaks off.');
  const hasPreview = nameAt(bytes, CHUNK_HEAD) === 'PRVW';
  const start = CHUNK_HEAD + (hasPreview ? view.getUint32(CHUNK_HEAD + 4, true) : 0);
  const content = bytes.subarray(start, end);
  const model = nameAt(content, 0) === 'HEAD' ? content : inflate(content);
  if (nameAt(model, 0) !== 'HEAD' || model.length < FIRST_TEXT) throw new Error('The M3D file holds no model.');
  return model;
}

function readBinary(bytes: Bytes, model: PointModel): void {
  const content = openModel(bytes);
  const view = new DataView(content.buffer, content.byteOffset, content.byteLength);
  const scale = view.getFloat32(CHUNK_HEAD, true);
  const sizes = readSizes(view.getUint32(CHUNK_HEAD + 4, true));
  if (scale > 0) model.scale = scale;
  const chunks = findChunks(content, view);
  const palette: number[] = [];
  const open = ({ start, end }: Chunk) => new ChunkReader(view, start, end, sizes, palette);
  const named = (wanted: string) => chunks.filter(({ name }) => name === wanted);
  for (const { start, end } of named('CMAP')) {
    for (let at = start; at + 4 <= end; at += 4) palette.push(view.getUint32(at, true));
  }
  for (const chunk of named('ASET')) {
    const asset = open(chunk);
    model.pictures.set(asset.text(), content.subarray(asset.at, asset.end));
  }
  for (const [name, read] of READERS) for (const chunk of named(name)) read(open(chunk), model, sizes);
}

/** Reads M3D files, and A3D files, which say the same in text, whichever ending they have. */
export function readM3d(bytes: Bytes, companions: Companions, name: string): Model {
  const model = new PointModel(companions, name);
  if (isA3d(bytes)) readA3d(bytes, model);
  else if (nameAt(bytes, 0) === '3DMO') readBinary(bytes, model);
  else throw new Error('The file does not begin as an M3D or A3D file does.');
  return model.build();
}
