import type { Bytes } from '../../../native/messages';
import { ByteScanner } from './byteScanner';
import type { PointModel } from './pointModel';

const START = '3dmodel';
const HASH = 35;
const SLASH = 47;
/** Behind the first line: the name, the licence and the author, each on a line that may be empty. */
const TITLE_LINES = 3;

export const isA3d = (bytes: Bytes): boolean =>
  new TextDecoder().decode(bytes.subarray(0, START.length)).toLowerCase() === START;

/** Every section is a line with its name and rows up to an empty line. */
function readRows(scanner: ByteScanner, read: () => void): void {
  while (!scanner.isAtLineEnd()) {
    const start = scanner.at;
    read();
    // Whoever has read to the end of the line stands on the next already.
    if (scanner.bytes[scanner.at - 1] !== 10 || scanner.at === start) scanner.skipLine();
  }
}

function readPoint(scanner: ByteScanner, model: PointModel): void {
  const [x, y, z] = [scanner.readNumber(), scanner.readNumber(), scanner.readNumber()];
  if (Number.isNaN(x + y + z)) throw new Error('The A3D file holds a point without three coordinates.');
  scanner.readNumber();
  scanner.skipBlanks();
  const color = scanner.bytes[scanner.at] === HASH ? Number.parseInt(scanner.readWord().slice(1), 16) : 0;
  model.addPoint(x, y, z, color || 0);
}

/** Point, texture point and normal, parted by slashes and counted from 0; the last two may be missing. */
function readCorner(scanner: ByteScanner): [point: number, uv: number, normal: number] {
  const ids: [number, number, number] = [scanner.readNumber(), -1, -1];
  for (let place = 1; scanner.bytes[scanner.at] === SLASH; place++) {
    scanner.at++;
    const start = scanner.at;
    const id = scanner.readNumber();
    if (Number.isNaN(id)) scanner.at = start;
    else if (place < 3) ids[place] = id;
  }
  return ids;
}

function readFace(scanner: ByteScanner, model: PointModel): void {
  const start = scanner.at;
  const first = readCorner(scanner);
  if (Number.isNaN(first[0])) {
    scanner.at = start;
    const [statement, ...words] = scanner.readRest().split(/\s+/);
    if (statement === 'use') model.beginPart(words.join(' '));
    return;
  }
  for (const corner of [first, readCorner(scanner), readCorner(scanner)]) model.addCorner(...corner);
}

function readProperty(scanner: ByteScanner, model: PointModel, material: ReturnType<PointModel['addMaterial']>): void {
  const [property, ...words] = scanner.readRest().split(/\s+/);
  const value = words.join(' ');
  if (property.startsWith('map_')) model.setPicture(material, property, value);
  else if (value.startsWith('#')) model.setProperty(material, property, Number.parseInt(value.slice(1), 16) || 0);
  else model.setProperty(material, property, Number(value) || 0);
}

export function readA3d(bytes: Bytes, model: PointModel): void {
  const scanner = new ByteScanner(bytes, START.length);
  const scale = scanner.readNumber();
  if (scale > 0) model.scale = scale;
  for (let line = 0; line <= TITLE_LINES; line++) scanner.skipLine();
  readRows(scanner, () => scanner.readRest());
  for (scanner.skipWhitespace(); !scanner.isAtEnd(); scanner.skipWhitespace()) {
    const [section, ...words] = scanner.readRest().split(/\s+/);
    if (section === 'Vertex') readRows(scanner, () => readPoint(scanner, model));
    else if (section === 'Textmap') {
      readRows(scanner, () => {
        model.uvs.push(scanner.readNumber() || 0);
        model.uvs.push(1 - (scanner.readNumber() || 0));
      });
    } else if (section === 'Material') {
      const material = model.addMaterial(words.join(' '));
      readRows(scanner, () => readProperty(scanner, model, material));
    } else if (section === 'Mesh') readRows(scanner, () => readFace(scanner, model));
    else readRows(scanner, () => scanner.readRest());
  }
}
