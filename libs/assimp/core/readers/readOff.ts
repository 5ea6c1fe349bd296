/*
 * Reads text forms of OFF into a single mesh, or answers undefined when the header announces a
 * form it does not handle. The counts come first, then one line per point and one per face; faces
 * are cut into triangles at once, so the points must be complete before them. If any face has a
 * colour, the vertices are no longer shared and the point colours are ignored; otherwise the mesh
 * keeps its index.
 */
import { GrowingNumbers } from '../../../../kernel/base/growingNumbers';
import type { Bytes } from '../../../native/messages';
import { gather } from '../cornerTable';
import { GREY, type Model } from '../model';
import { ByteScanner } from './byteScanner';
import { triangulate } from './polygons';

const HASH = '#'.charCodeAt(0);
const WHITE = { name: '', color: [1, 1, 1] } as const;

/** The letters before the name of the format say what each point has beside its place, in this order. */
const HEADER = /^(ST)?(C)?(N)?OFF$/i;

class OffReader {
  readonly positions = new GrowingNumbers(new Float32Array(1024));
  readonly pointColors = new GrowingNumbers(new Float32Array(64));
  readonly corners = new GrowingNumbers(new Int32Array(1024));
  /** r, g, b per triangle. */
  readonly faceColors = new GrowingNumbers(new Float32Array(64));
  readonly #scanner: ByteScanner;

  constructor(bytes: Bytes) {
    this.#scanner = new ByteScanner(bytes);
  }

  /** False for the rarer forms. */
  read(): boolean {
    this.#findLine();
    const start = this.#scanner.at;
    const header = this.#scanner.readWord();
    const [, , , hasNormals] = HEADER.exec(header) ?? [];
    if (!HEADER.test(header) && !/^\d+$/.test(header)) return false;
    // A file without the header word starts with its counts, so the number just read is given
    // back.
    if (/^\d+$/.test(header)) this.#scanner.at = start;
    if (Number.isNaN(this.#peekNumber())) {
      // The counts may share the line with the header, as in "OFF 8 6 12". Other text there, such
      // as "BINARY", means a form that is not read here.
      if (!this.#scanner.isAtLineEnd()) return false;
      this.#findLine();
    }
    const [points, faces] = this.#readLine();
    // With normals, a point's colour begins behind six numbers; without them, behind its three
    // coordinates.
    for (let point = 0; point < points; point++) this.#readPoint(hasNormals ? 6 : 3);
    for (let face = 0; face < faces; face++) this.#readFace(points);
    return true;
  }

  #peekNumber(): number {
    const { at } = this.#scanner;
    const number = this.#scanner.readNumber();
    this.#scanner.at = at;
    return number;
  }

  /** Behind empty lines and notes. */
  #findLine(): void {
    this.#scanner.skipWhitespace();
    while (this.#scanner.bytes[this.#scanner.at] === HASH) {
      this.#scanner.skipLine();
      this.#scanner.skipWhitespace();
    }
  }

  #readLine(): number[] {
    this.#findLine();
    if (this.#scanner.isAtEnd()) throw new Error('The file breaks off in the middle.');
    const numbers: number[] = [];
    // Reading stops at the line end or at the first text, so a note behind the numbers is dropped
    // with its line.
    for (let next = this.#scanner.readNumber(); !Number.isNaN(next); next = this.#scanner.readNumber())
      numbers.push(next);
    this.#scanner.skipLine();
    return numbers;
  }

  #readPoint(colorAt: number): void {
    const numbers = this.#readLine();
    for (let axis = 0; axis < 3; axis++) this.positions.push(numbers[axis]);
    addColor(this.pointColors, numbers, colorAt);
  }

  #readFace(points: number): void {
    const numbers = this.#readLine();
    const outline = numbers.slice(1, numbers[0] + 1);
    if (outline.length < numbers[0]) throw new Error('A face of the file breaks off in the middle.');
    if (outline.some((point) => !(point >= 0 && point < points)))
      throw new Error('The faces of the file name points that it does not hold.');
    if (outline.length < 3) return;
    const places = triangulate(this.positions.view(), outline);
    for (const place of places) this.corners.push(outline[place]);
    // The face "4 0 1 2 3 255 0 0" has its colour at 5. It is pushed once per triangle, which
    // keeps faceColors in step with corners.
    for (let at = 0; at < places.length; at += 3) addColor(this.faceColors, numbers, numbers[0] + 1);
  }
}

/** A single number would be a place in a list of colours that lies elsewhere. */
function addColor(colors: GrowingNumbers<Float32Array>, numbers: readonly number[], from: number): void {
  // Three entries are pushed in either case, NaN where the line is too short, so colours stay
  // aligned with their points or triangles.
  for (let part = from; part < from + 3; part++) colors.push(numbers.length >= from + 3 ? numbers[part] : Number.NaN);
}

/** From 0 to 1, or from 0 to 255; nothing when there are none. */
function finishColors(colors: Float32Array): Float32Array | undefined {
  if (colors.every(Number.isNaN)) return undefined;
  const brightest = colors.some((part) => part > 1) ? 255 : 1;
  return colors.map((part, at) => (Number.isNaN(part) ? GREY[at % 3] : part / brightest));
}

/** Nothing for the forms that only the module knows. */
export function readOff(bytes: Bytes, name: string): Model | undefined {
  const reader = new OffReader(bytes);
  if (!reader.read()) return undefined;
  const [positions, corners] = [reader.positions.finish(), reader.corners.finish()];
  const faceColors = finishColors(reader.faceColors.view());
  if (!faceColors) {
    const colors = finishColors(reader.pointColors.view());
    return { meshes: [{ name, positions, index: Uint32Array.from(corners), colors, material: colors && WHITE }] };
  }
  // Each triangle has nine numbers: at 13 lies in triangle 1, channel 1, and takes faceColors[4].
  const colors = new Float32Array(corners.length * 3).map((_, at) => faceColors[Math.floor(at / 9) * 3 + (at % 3)]);
  return { meshes: [{ name, positions: gather(positions, corners, 3), colors, material: WHITE }] };
}
