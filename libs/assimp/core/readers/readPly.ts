/*
 * Reads PLY models, as text or binary, into at most one mesh. The header yields a list of elements
 * with their properties, and a body reader hides the encoding behind read and endElement. The
 * elements are then taken in the order of the header from that one body, which remembers its
 * place, so even unwanted values must be read. Faces check their corners against the vertices read
 * before them, and at the end both are joined, with shared vertices where the faces allow it.
 */
import { GrowingNumbers } from '../../../../kernel/base/growingNumbers';
import type { Bytes } from '../../../native/messages';
import type { Companions } from '../companions';
import { gather } from '../cornerTable';
import type { Model, ModelMaterial, ModelMesh } from '../model';
import { ByteScanner } from './byteScanner';
import { triangulate } from './polygons';
import { readPicture } from './readMtl';

type Encoding = 'ascii' | 'binary_little_endian' | 'binary_big_endian';

interface Property {
  name: string;
  type: string;
  /** The type of the count in front of a list. */
  countType?: string;
}

interface Element {
  name: string;
  count: number;
  properties: Property[];
}

/**
 * Bytes per value in the binary forms. The keys also decide which types checkCount accepts.
 */
const SIZES: Record<string, number> = {
  char: 1,
  uchar: 1,
  int8: 1,
  uint8: 1,
  short: 2,
  ushort: 2,
  int16: 2,
  uint16: 2,
  int: 4,
  uint: 4,
  int32: 4,
  uint32: 4,
  float: 4,
  float32: 4,
  double: 8,
  float64: 8,
};

/** What follows the header. */
interface Body {
  /** The next value of that type. */
  read(type: string): number;
  /** Call it after the last value of each element. */
  endElement(): void;
}

function makeBinaryReader(bytes: Bytes, start: number, littleEndian: boolean): Body {
  // The bytes may be a window into a larger buffer, so the view starts at their offset. Reading
  // past its end throws a RangeError.
  const view = new DataView(bytes.buffer, bytes.byteOffset, bytes.byteLength);
  let at = start;
  const read = (type: string) => {
    const from = at;
    at += SIZES[type];
    switch (type) {
      case 'float':
      case 'float32':
        return view.getFloat32(from, littleEndian);
      case 'double':
      case 'float64':
        return view.getFloat64(from, littleEndian);
      case 'uchar':
      case 'uint8':
        return view.getUint8(from);
      case 'char':
      case 'int8':
        return view.getInt8(from);
      case 'ushort':
      case 'uint16':
        return view.getUint16(from, littleEndian);
      case 'short':
      case 'int16':
        return view.getInt16(from, littleEndian);
      case 'uint':
      case 'uint32':
        return view.getUint32(from, littleEndian);
      default:
        return view.getInt32(from, littleEndian);
    }
  };
  return { read, endElement() {} };
}

function makeTextReader(bytes: Bytes, start: number): Body {
  const scanner = new ByteScanner(bytes, start);
  return {
    read() {
      scanner.skipWhitespace();
      const value = scanner.readNumber();
      if (Number.isNaN(value)) throw new Error('The PLY file ends early, or holds something else than numbers.');
      return value;
    },
    // An element may go on over several lines, and some programs write more values than the header names.
    endElement: () => scanner.skipLine(),
  };
}

interface Header {
  encoding: Encoding;
  elements: Element[];
  /** The picture that many programs name in a comment. */
  picture?: string;
}

function readHeader(scanner: ByteScanner): Header {
  let encoding: Encoding = 'ascii';
  let picture: string | undefined;
  const elements: Element[] = [];
  for (;;) {
    if (scanner.isAtEnd()) throw new Error('The header of the PLY file has no end.');
    // readRest moves on to the next line, so after "end_header" the scanner stands at the first
    // byte of the body.
    const words = scanner.readRest().split(/\s+/);
    const [keyword] = words;
    if (keyword === 'end_header') return { encoding, elements, picture };
    if (keyword === 'comment' && words[1] === 'TextureFile') picture = words.slice(2).join(' ');
    if (keyword === 'format') encoding = words[1] as Encoding;
    if (keyword === 'element') elements.push({ name: words[1], count: Number(words[2]), properties: [] });
    if (keyword !== 'property') continue;
    // Reversed, "list uchar int vertex_indices" starts with the name, then the value type int and
    // the count type uchar. "float x" gives just a name and a type.
    const [name = '', type = '', countType] = words.slice(1).reverse();
    elements.at(-1)?.properties.push(countType === 'list' || !countType ? { name, type } : { name, type, countType });
  }
}

/** A wrong count must not reserve memory: every element takes at least so many bytes. */
function checkCount({ name, count, properties }: Element, encoding: Encoding, size: number): void {
  const least = properties.reduce((sum, { type, countType }) => {
    if (!SIZES[type] || (countType && !SIZES[countType]))
      throw new Error(`PLY files know no numbers of type "${type}".`);
    // In text, a digit and a separator make 2 bytes. In binary, a list may be empty, so just its
    // count is certain. Three floats make 12 bytes, so 1000 such vertices need 12000.
    return sum + (encoding === 'ascii' ? 2 : SIZES[countType ?? type]);
  }, 0);
  // The negated comparison also catches a count that is NaN.
  if (!(count >= 0) || count * least > size) {
    throw new Error(`The PLY file says that it holds ${count} of "${name}", but it is too short for them.`);
  }
}

type Vertices = Pick<ModelMesh, 'positions' | 'uvs' | 'colors'>;

const COLOR_NAMES = ['red', 'green', 'blue'];
const TRIANGLE = [0, 1, 2];

/** Colours are shares of the largest value that their type holds. */
const BRIGHTEST: Record<string, number> = { uchar: 255, uint8: 255, ushort: 65535, uint16: 65535 };

function readVertices({ count, properties }: Element, { read, endElement }: Body): Vertices {
  const positions = new Float32Array(count * 3);
  const find = (...names: string[]) => properties.findIndex(({ name }) => names.includes(name));
  // Half a texture point is of no use, so both names must be present.
  const hasUVs = find('u', 's', 'texture_u') >= 0 && find('v', 't', 'texture_v') >= 0;
  const uvs = hasUVs ? new Float32Array(count * 2) : undefined;
  const colors = find('red') >= 0 ? new Float32Array(count * 3) : undefined;
  // For each property, the axis it fills or -1, so the properties may come in any order.
  const targets = properties.map(({ name }) => ['x', 'y', 'z'].indexOf(name));
  const colorTargets = properties.map(({ name }) => COLOR_NAMES.indexOf(name));
  const uvTargets = properties.map(({ name }) =>
    ['u', 's', 'texture_u'].includes(name) ? 0 : ['v', 't', 'texture_v'].includes(name) ? 1 : -1,
  );
  for (let vertex = 0; vertex < count; vertex++) {
    for (let at = 0; at < properties.length; at++) {
      const { type, countType } = properties[at];
      if (countType) {
        // A list on a vertex is read and dropped; leaving it unread would shift all values behind
        // it.
        for (let rest = read(countType); rest > 0; rest--) read(type);
        continue;
      }
      const value = read(type);
      if (targets[at] >= 0) positions[vertex * 3 + targets[at]] = value;
      else if (colors && colorTargets[at] >= 0) {
        // A uchar of 51 becomes 0.2. Types without an entry, such as float, are divided by 1.
        colors[vertex * 3 + colorTargets[at]] = value / (BRIGHTEST[type] ?? 1);
      } else if (uvs && uvTargets[at] === 0) uvs[vertex * 2] = value;
      else if (uvs && uvTargets[at] === 1) uvs[vertex * 2 + 1] = 1 - value;
    }
    endElement();
  }
  return { positions, uvs, colors };
}

/** What faces may say of their corners themselves, per corner of every triangle. */
interface Faces {
  index: Uint32Array;
  uvs?: Float32Array;
  colors?: Float32Array;
}

function readFaces({ count, properties }: Element, { read, endElement }: Body, positions: ArrayLike<number>): Faces {
  const grow = (name: string) =>
    properties.some((property) => property.name === name) ? new GrowingNumbers(new Float32Array(64)) : undefined;
  const [uvs, colors] = [grow('texcoord'), grow('red')];
  const index = new GrowingNumbers(new Uint32Array(count * 3));
  const vertexCount = positions.length / 3;
  const corners: number[] = [];
  const points: number[] = [];
  const color = [1, 1, 1];
  // Each property feeds the corners, the texture points or neither; both arrays are emptied for
  // each face.
  const lists = properties.map(({ name }) =>
    /^vertex_ind/.test(name) ? corners : name === 'texcoord' ? points : null,
  );
  const colorTargets = properties.map(({ name }) => COLOR_NAMES.indexOf(name));
  // The place is a corner of the polygon: place 2 takes corners[2] with points[4] and points[5].
  // Missing texture numbers count as 0, and V is flipped.
  const addCorner = (place: number) => {
    index.push(corners[place]);
    uvs?.push(points[place * 2] ?? 0);
    uvs?.push(1 - (points[place * 2 + 1] ?? 0));
    if (colors) for (const part of color) colors.push(part);
  };
  for (let face = 0; face < count; face++) {
    corners.length = points.length = 0;
    for (let at = 0; at < properties.length; at++) {
      const { type, countType } = properties[at];
      for (let rest = countType ? read(countType) : 1; rest > 0; rest--) {
        const value = read(type);
        lists[at]?.push(value);
        if (colorTargets[at] >= 0) color[colorTargets[at]] = value / (BRIGHTEST[type] ?? 1);
      }
    }
    endElement();
    // This check follows endElement, so a face that is dropped still leaves the body at the start
    // of the next one.
    if (corners.length < 3 || corners.some((corner) => !(corner >= 0 && corner < vertexCount))) continue;
    // Corners are added after all properties are read, because the colour of a face may stand
    // behind its list of corners.
    for (const place of corners.length === 3 ? TRIANGLE : triangulate(positions, corners)) addCorner(place);
  }
  return { index: index.finish(), uvs: uvs?.finish(), colors: colors?.finish() };
}

/** Faces with colours or texture points of their own share no vertices. */
function joinFaces(vertices: Vertices, { index, uvs, colors }: Faces): Omit<ModelMesh, 'name'> {
  if (!uvs && !colors) return { ...vertices, index };
  // From here each corner gets its own vertex: 8 points and 12 triangles become 36 corners with
  // 108 position numbers, and no index is returned.
  const ids = Int32Array.from(index);
  return {
    positions: gather(vertices.positions, ids, 3),
    uvs: uvs ?? (vertices.uvs && gather(vertices.uvs, ids, 2)),
    colors: colors ?? (vertices.colors && gather(vertices.colors, ids, 3)),
  };
}

/**
 * The lengths of lists are known just from the data, so an element cannot be jumped over by its
 * size. Each value is read and thrown away.
 */
function skipElement({ count, properties }: Element, { read, endElement }: Body): void {
  for (let rest = count; rest > 0; rest--) {
    for (const { type, countType } of properties) {
      for (let values = countType ? read(countType) : 1; values > 0; values--) read(type);
    }
    endElement();
  }
}

export function readPly(bytes: Bytes, companions: Companions, name: string): Model {
  const scanner = new ByteScanner(bytes);
  if (scanner.readRest() !== 'ply') throw new Error('The file does not begin as a PLY file does.');
  const { encoding, elements, picture } = readHeader(scanner);
  const body =
    encoding === 'ascii'
      ? makeTextReader(bytes, scanner.at)
      : makeBinaryReader(bytes, scanner.at, encoding === 'binary_little_endian');
  // If faces come before any vertices, this empty array puts every corner out of range, and all
  // those faces are dropped.
  let vertices: Vertices = { positions: new Float32Array(0) };
  let faces: Faces = { index: new Uint32Array(0) };
  for (const element of elements) {
    checkCount(element, encoding, bytes.length);
    if (element.name === 'vertex') vertices = readVertices(element, body);
    else if (element.name === 'face') faces = readFaces(element, body, vertices.positions);
    else skipElement(element, body);
  }
  const surface = joinFaces(vertices, faces);
  // The picture is asked for just when there are texture points to place it with.
  const map = picture && surface.uvs ? readPicture(companions, picture) : undefined;
  const material: ModelMaterial | undefined = map && { name: '', color: [1, 1, 1], map };
  // A file of points without triangles gives an empty list of meshes.
  return { meshes: faces.index.length > 0 ? [{ name, ...surface, material }] : [] };
}
