/*
 * Splits polygons of more than four corners in LWO and LXO files and renumbers what refers to
 * them. The file is walked chunk by chunk; each goes through one LayerDivision and is written out
 * with its new length, and the length of the whole file is set last. The division keeps the latest
 * points and polygons between calls, so it relies on the chunks coming in file order: points
 * before polygons, polygons before the tags and values that name them by number. The old format,
 * which has the surface within each polygon, takes a simpler path.
 */
import { GrowingNumbers } from '../../../../kernel/base/growingNumbers';
import type { Bytes } from '../../../native/messages';
import { triangulate } from '../readers/polygons';

const HEADER = 12;
/** The second one has the same layers in it. */
const FORMATS = ['LWO2', 'LXOB'];
const OLD_FORMAT = 'LWOB';
const MOST_OLD_SURFACES = 0x7fff;
/** Of the number of corners; the other bits are marks of the polygon. */
const COUNT_BITS = 1023;
/** Ids that don't fit into two bytes begin with this one. */
const LONG_ID = 255;

/** A polygon, and the triangles that it has become. */
interface Divided {
  triangles: number[][];
  first: number;
}

class ChunkReader {
  at = 0;
  readonly #view: DataView;

  constructor(readonly bytes: Bytes) {
    this.#view = new DataView(bytes.buffer, bytes.byteOffset, bytes.length);
  }

  /**
   * A value takes at least two bytes, so a single byte left over counts as the end.
   */
  isAtEnd = (): boolean => this.at + 1 >= this.bytes.length;

  take(length: number): Bytes {
    this.at += length;
    return this.bytes.subarray(this.at - length, this.at);
  }

  readShort(): number {
    this.at += 2;
    return this.#view.getUint16(this.at - 2);
  }

  readLong(): number {
    this.at += 4;
    return this.#view.getUint32(this.at - 4);
  }

  readReal(): number {
    this.at += 4;
    return this.#view.getFloat32(this.at - 4);
  }

  readId(): number {
    // The bytes 255, 1, 0, 0 give 65536: the mask removes the leading 255.
    return this.bytes[this.at] === LONG_ID ? this.readLong() & 0xffffff : this.readShort();
  }

  readName(): string {
    return new TextDecoder('latin1').decode(this.take(4));
  }
}

class ChunkWriter {
  readonly #bytes = new GrowingNumbers(new Uint8Array(1024));

  put(bytes: Iterable<number>): void {
    for (const byte of bytes) this.#bytes.push(byte);
  }

  putShort(value: number): void {
    this.put([value >> 8, value & 255]);
  }

  putId(id: number): void {
    // 255 << 8 is 65280, the first number whose upper byte would be 255 in the short form and so
    // be read as the start of a long one.
    if (id < LONG_ID << 8) this.putShort(id);
    else this.put([LONG_ID, id >> 16, (id >> 8) & 255, id & 255]);
  }

  finish = (): Bytes => this.#bytes.finish();
}

function readPoints(chunk: Bytes): Float64Array {
  const reader = new ChunkReader(chunk);
  return new Float64Array(chunk.length >> 2).map(() => reader.readReal());
}

/** In the old form every polygon ends with the number of its surface, below 0 when others that lie on it follow. */
function divideOldPolygons(chunk: Bytes, points: Float64Array): Bytes {
  const [reader, writer] = [new ChunkReader(chunk), new ChunkWriter()];
  while (!reader.isAtEnd()) {
    const outline = Array.from({ length: reader.readShort() }, () => reader.readShort());
    const surface = reader.readShort();
    // As a signed number this is below 0, so more polygons follow inside this one. The whole chunk
    // then stays as it was, and what has been written so far is dropped.
    if (surface > MOST_OLD_SURFACES) return chunk;
    const places = outline.length > 4 ? triangulate(points, outline) : outline.keys();
    const corners = Array.from(places, (place) => outline[place]);
    const size = outline.length > 4 ? 3 : outline.length;
    // A polygon of five corners with surface 1 becomes three records of the form 3, a, b, c, 1. A
    // smaller one is written once, as it was.
    for (let at = 0; at < corners.length; at += size)
      for (const value of [size, ...corners.slice(at, at + size), surface]) writer.putShort(value);
  }
  return writer.finish();
}

/** The polygons of one layer; what follows them in the file names them by their numbers. */
class LayerDivision {
  /**
   * Indexed by the old polygon numbers. Empty when the latest polygons were left alone, and then
   * tags and values can pass unchanged.
   */
  #polygons: Divided[] = [];
  #points: Float64Array = new Float64Array(0);

  divide(name: string, chunk: Bytes, isOld: boolean): Bytes {
    if (name === 'PNTS') this.#points = readPoints(chunk);
    if (isOld) return name === 'POLS' ? divideOldPolygons(chunk, this.#points) : chunk;
    if (name === 'POLS') return this.#dividePolygons(chunk);
    if (this.#polygons.length === 0) return chunk;
    if (name === 'PTAG') return this.#divideTags(chunk);
    return name === 'VMAD' ? this.#divideValues(chunk) : chunk;
  }

  #dividePolygons(chunk: Bytes): Bytes {
    // Cleared before the kind is checked: otherwise the tags of polygons that are not FACE would
    // be renumbered after those of an earlier chunk.
    this.#polygons = [];
    const [reader, writer] = [new ChunkReader(chunk), new ChunkWriter()];
    if (reader.readName() !== 'FACE') return chunk;
    writer.put(chunk.subarray(0, 4));
    let [amount, hasLarge] = [0, false];
    while (!reader.isAtEnd()) {
      const head = reader.readShort();
      const outline = Array.from({ length: head & COUNT_BITS }, () => reader.readId());
      const places = outline.length > 4 ? triangulate(this.#points, outline) : [];
      hasLarge ||= places.length > 0;
      const parts = Array.from({ length: places.length / 3 }, (_, part) =>
        places.slice(part * 3, part * 3 + 3).map((place) => outline[place]),
      );
      // Polygons of up to four corners stay whole, as do larger ones for which no triangles were
      // found. They are entered as one part, so that the numbering has no gaps.
      const triangles = parts.length > 0 ? parts : [outline];
      for (const corners of triangles) {
        // The marks in the upper six bits go to each part; only the count changes.
        writer.putShort((head & ~COUNT_BITS) | corners.length);
        for (const corner of corners) writer.putId(corner);
      }
      // If polygon 0 becomes six triangles, polygon 1 gets 6 as its first new number. An entry is
      // needed for undivided polygons too, since their numbers shift as well.
      this.#polygons.push({ triangles, first: amount });
      amount += triangles.length;
    }
    if (!hasLarge) this.#polygons = [];
    return hasLarge ? writer.finish() : chunk;
  }

  #divideTags(chunk: Bytes): Bytes {
    const [reader, writer] = [new ChunkReader(chunk), new ChunkWriter()];
    writer.put(reader.take(4));
    while (!reader.isAtEnd()) {
      const [polygon, tag] = [this.#polygons[reader.readId()], reader.readShort()];
      // The tag is repeated for each part: with first 6 and two triangles, it is written for 6 and
      // 7. A number without a polygon writes nothing.
      for (let part = 0; part < (polygon?.triangles.length ?? 0); part++) {
        writer.putId(polygon.first + part);
        writer.putShort(tag);
      }
    }
    return writer.finish();
  }

  /** Values of points that hold for one polygon only. */
  #divideValues(chunk: Bytes): Bytes {
    const [reader, writer] = [new ChunkReader(chunk), new ChunkWriter()];
    reader.take(4);
    const width = reader.readShort() * 4;
    // The name ends with a zero and is filled up to an even length: "UV" takes 3 bytes with its
    // zero, and 4 in the file.
    const nameLength = chunk.indexOf(0, reader.at) + 1 - reader.at;
    reader.take(nameLength + (nameLength % 2));
    writer.put(chunk.subarray(0, reader.at));
    while (!reader.isAtEnd()) {
      const [point, polygon, values] = [reader.readId(), this.#polygons[reader.readId()], reader.take(width)];
      for (const [part, corners] of polygon?.triangles.entries() ?? []) {
        // A corner shared by several triangles gets its values in each of them; triangles without
        // this point get no entry.
        if (!corners.includes(point)) continue;
        writer.putId(point);
        writer.putId(polygon.first + part);
        writer.put(values);
      }
    }
    return writer.finish();
  }
}

export function divideLwoPolygons(bytes: Bytes): Bytes {
  const [reader, writer, layer] = [new ChunkReader(bytes), new ChunkWriter(), new LayerDivision()];
  const format = new TextDecoder('latin1').decode(bytes.subarray(HEADER - 4, HEADER));
  if (![...FORMATS, OLD_FORMAT].includes(format)) return bytes;
  reader.take(HEADER);
  // Stops when there is no room left for a name and a length.
  while (reader.at + 8 <= bytes.length) {
    const name = reader.take(4);
    const length = reader.readLong();
    const chunk = layer.divide(
      new TextDecoder('latin1').decode(name),
      reader.take(length).slice(),
      format === OLD_FORMAT,
    );
    reader.at += length % 2;
    writer.put(name);
    writer.putShort(chunk.length >>> 16);
    writer.putShort(chunk.length & 0xffff);
    writer.put(chunk);
    // The filling byte is not counted in the length of the chunk, but it is in that of the file.
    if (chunk.length % 2 === 1) writer.put([0]);
  }
  const body = writer.finish();
  const file = new Uint8Array(HEADER + body.length);
  file.set(bytes.subarray(0, HEADER));
  file.set(body, HEADER);
  // The length in the header leaves out the first eight bytes, which are the name FORM and the
  // length itself.
  new DataView(file.buffer).setUint32(4, file.length - 8);
  return file;
}
