/*
 * Turns the text of an OBJ model into meshes. One pass over the lines gathers points, texture
 * points and normals in growing arrays, and stores each face as triples of ids in the part for the
 * current name and material. Faces resolve their ids against the counts reached so far, so the
 * lines must be taken in order. Material libraries are noted during the pass and loaded after it,
 * and the colours are completed last, when the number of points is known.
 */
import { GrowingNumbers } from '../../../../kernel/base/growingNumbers';
import type { Bytes } from '../../../native/messages';
import type { Companions } from '../companions';
import type { Model, ModelMaterial } from '../model';
import { ByteScanner } from './byteScanner';
import { buildParts, type Part } from './parts';
import { triangulate } from './polygons';
import { readMtl } from './readMtl';

const SLASH = 47;
const BACKSLASH = 92;
const NEW_LINE = 10;
const RETURN = 13;
const BLANK = 32;

/** A backslash at the end of a line joins it with the next. */
function joinLines(bytes: Bytes): Bytes {
  if (!bytes.includes(BACKSLASH)) return bytes;
  // Line breaks are overwritten with blanks in a copy, which leaves the caller's bytes alone and
  // the length unchanged. A backslash elsewhere, as in a path, stays.
  const joined = bytes.slice();
  for (let at = joined.indexOf(BACKSLASH); at >= 0; at = joined.indexOf(BACKSLASH, at + 1)) {
    const breakLength = joined[at + 1] === RETURN && joined[at + 2] === NEW_LINE ? 2 : 1;
    if (joined[at + breakLength] === NEW_LINE) joined.fill(BLANK, at, at + breakLength + 1);
  }
  return joined;
}

class ObjReader {
  readonly positions = new GrowingNumbers(new Float64Array(1024));
  readonly uvs = new GrowingNumbers(new Float32Array(64));
  readonly normals = new GrowingNumbers(new Float32Array(64));
  /** Per position; empty until one names a colour. */
  readonly colors = new GrowingNumbers(new Float32Array(64));
  readonly libraries: string[] = [];
  readonly #parts = new Map<string, Part>();
  readonly #scanner: ByteScanner;
  readonly #hasObjects: boolean;
  readonly #fallbackName: string;
  /**
   * One array serves all faces: #readFace empties it, and #addFace copies its numbers out.
   */
  readonly #face: number[] = [];
  #name: string;
  #material = '';
  #part: Part | undefined;

  constructor(bytes: Bytes, fallbackName: string) {
    this.#scanner = new ByteScanner(joinLines(bytes));
    this.#hasObjects = hasLineOf(this.#scanner.bytes, 'o');
    this.#fallbackName = fallbackName;
    this.#name = fallbackName;
  }

  read(): Part[] {
    const scanner = this.#scanner;
    while (!scanner.isAtEnd()) {
      scanner.skipWhitespace();
      const [first, second] = [scanner.bytes[scanner.at], scanner.bytes[scanner.at + 1]];
      if (first === 118 && second <= BLANK) this.#readPoint();
      else if (first === 118 && second === 116) this.#readTexturePoint();
      else if (first === 118 && second === 110) this.#readValues(this.normals, 3, 2);
      else if (first === 102 && second <= BLANK) this.#readFace();
      else this.#readStatement();
      scanner.skipLine();
    }
    return [...this.#parts.values()].filter(({ corners }) => corners.length > 0);
  }

  #readValues(target: GrowingNumbers<Float64Array | Float32Array>, count: number, keywordLength: number): void {
    this.#scanner.at += keywordLength;
    // A number that is missing is pushed as NaN, so later ids still count the right points.
    for (let part = 0; part < count; part++) target.push(this.#scanner.readNumber());
  }

  /** A fourth number alone is a weight; three more are a colour. */
  #readPoint(): void {
    const scanner = this.#scanner;
    this.#readValues(this.positions, 3, 1);
    if (scanner.isAtLineEnd()) return;
    const [red, green, blue] = [scanner.readNumber(), scanner.readNumber(), scanner.readNumber()];
    if (Number.isNaN(blue)) return;
    // Earlier points without a colour get NaN first. If the third point is the first with one, the
    // list is filled to length 6 and the colour lands at 6 to 8.
    this.#fillColors(this.positions.length - 3);
    for (const part of [red, green, blue]) this.colors.push(part);
  }

  #fillColors(length: number): void {
    while (this.colors.length < length) this.colors.push(Number.NaN);
  }

  /** Written from 0 to 1 or from 0 to 255; white where a point names none. */
  finishColors(): Float32Array | undefined {
    if (this.colors.length === 0) return undefined;
    this.#fillColors(this.positions.length);
    const colors = this.colors.view();
    // NaN fails the comparison, so gaps have no say. Divided by 255, a part of 51 becomes 0.2.
    const brightest = colors.some((part) => part > 1.5) ? 255 : 1;
    return colors.map((part) => (Number.isNaN(part) ? 1 : part / brightest));
  }

  #readTexturePoint(): void {
    this.#scanner.at += 2;
    this.uvs.push(this.#scanner.readNumber());
    // V is flipped: 0.25 becomes 0.75. A missing V counts as 0 and so becomes 1.
    this.uvs.push(1 - (this.#scanner.readNumber() || 0));
  }

  #readStatement(): void {
    const scanner = this.#scanner;
    const keyword = scanner.readWord();
    if (!['o', 'g', 'usemtl', 'mtllib'].includes(keyword)) return;
    const start = scanner.at;
    const value = scanner.readRest();
    // readRest ends behind the line break. One step back keeps the skipLine in read() from
    // swallowing the next line, and the lower bound keeps the scanner from moving in front of the
    // value.
    scanner.at = Math.max(start, scanner.at - 1);
    // Splitting behind ".mtl" keeps names with blanks whole: "my box.mtl b.mtl" gives two names.
    if (keyword === 'mtllib') this.libraries.push(...value.split(/(?<=\.mtl)\s+/i));
    else if (keyword === 'usemtl') this.#material = value;
    else if (keyword === 'o' || !this.#hasObjects) this.#name = value || this.#fallbackName;
    this.#part = undefined;
  }

  /** Numbers from 1; negative ones count back from the latest. */
  #readId(count: number): number {
    const id = this.#scanner.readNumber();
    if (Number.isNaN(id)) return -1;
    // With 8 points, 1 gives 0 and -1 gives 7, while 0 and 9 fall outside and give -1.
    const resolved = id < 0 ? count + id : id - 1;
    return resolved >= 0 && resolved < count ? resolved : -1;
  }

  #readFace(): void {
    const scanner = this.#scanner;
    const face = this.#face;
    const pointCount = this.positions.length / 3;
    face.length = 0;
    scanner.at++;
    for (scanner.skipBlanks(); !scanner.isAtLineEnd(); scanner.skipBlanks()) {
      const start = scanner.at;
      const position = this.#readId(pointCount);
      const ids = [-1, -1];
      for (let place = 0; place < 2 && scanner.bytes[scanner.at] === SLASH; place++) {
        scanner.at++;
        // In 1//3 the texture place is empty: its id stays -1, and the second slash leads on to
        // the normal.
        if (scanner.bytes[scanner.at] === SLASH || scanner.bytes[scanner.at] <= BLANK) continue;
        ids[place] = this.#readId(place === 0 ? this.uvs.length / 2 : this.normals.length / 3);
      }
      // Nothing was consumed, so no number stands here; without this the loop would never end.
      if (scanner.at === start) break;
      // A bad position drops the whole face, while a bad texture point or normal just stays -1.
      if (position < 0) return;
      face.push(position, ids[0], ids[1]);
    }
    if (face.length >= 9) this.#addFace(face);
  }

  #addFace(face: readonly number[]): void {
    this.#part ??= this.#findPart();
    const { corners } = this.#part;
    if (face.length === 9) {
      for (let at = 0; at < 9; at++) corners.push(face[at]);
      return;
    }
    const outline = face.filter((_, at) => at % 3 === 0);
    for (const place of triangulate(this.positions.view(), outline)) {
      // Each corner takes three numbers, so place 2 copies face[6] to face[8].
      for (let part = 0; part < 3; part++) corners.push(face[place * 3 + part]);
    }
  }

  #findPart(): Part {
    // A name and material that come back later in the file find their earlier part and add to it.
    const key = `${this.#name}\n${this.#material}`;
    const known = this.#parts.get(key);
    if (known) return known;
    const part = { name: this.#name, material: this.#material, corners: new GrowingNumbers(new Int32Array(64)) };
    this.#parts.set(key, part);
    return part;
  }
}

/** True when a line consists of the keyword and a value. */
function hasLineOf(bytes: Uint8Array, keyword: string): boolean {
  const code = keyword.charCodeAt(0);
  for (let at = bytes.indexOf(code); at >= 0; at = bytes.indexOf(code, at + 1)) {
    if ((at === 0 || bytes[at - 1] === NEW_LINE || bytes[at - 1] === RETURN) && bytes[at + 1] === BLANK) return true;
  }
  return false;
}

function readLibraries(names: readonly string[], companions: Companions): Map<string, ModelMaterial> {
  const materials = new Map<string, ModelMaterial>();
  for (const name of new Set(names)) {
    const file = companions.ask(name);
    // The set reads a library named twice just once. Where two define the same material, the later
    // one wins; one that is not found adds nothing.
    for (const [id, material] of file ? readMtl(file.bytes, companions) : []) materials.set(id, material);
  }
  return materials;
}

/** One mesh per object and material, with its faces in the order of the file. */
export function readObj(bytes: Bytes, companions: Companions, name: string): Model {
  const reader = new ObjReader(bytes, name);
  const parts = reader.read();
  const materials = readLibraries(reader.libraries, companions);
  const values = { positions: reader.positions.view(), uvs: reader.uvs.view(), normals: reader.normals.view() };
  return { meshes: buildParts(parts, { ...values, colors: reader.finishColors() }, materials) };
}
