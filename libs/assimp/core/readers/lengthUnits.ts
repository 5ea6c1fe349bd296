import type { Bytes } from '../../../native/messages';
import { listColladaScenes } from './checkCollada';

/** Where the text begins; -1 when the bytes don't hold it. */
function findText(bytes: Bytes, text: string): number {
  const codes = Uint8Array.from(text, (character) => character.charCodeAt(0));
  let at = bytes.indexOf(codes[0]);
  while (at >= 0 && !codes.every((code, place) => bytes[at + place] === code)) at = bytes.indexOf(codes[0], at + 1);
  return at;
}

const readPiece = (bytes: Bytes, from: number, length: number) =>
  new TextDecoder('latin1').decode(bytes.subarray(from, from + length));

/** The module has turned the numbers into metres already, with a factor of single precision. */
function readColladaScale(bytes: Bytes): number {
  const asset = readPiece(bytes, 0, Math.max(0, findText(bytes, '</asset>')));
  const metres = Number(/<unit\b[^>]*\smeter\s*=\s*["']([^"']+)["']/.exec(asset)?.[1]);
  const isOldOwn = metres === 1 && asset.includes('<authoring_tool>Corvane<');
  return metres > 0 && !isOldOwn ? (1000 * metres) / Math.fround(metres) : 1;
}

/** A text in the binary form has its length before it. */
const UNIT_IN_BINARY = '\x0f\0\0\0UnitScaleFactor';
const UNIT_IN_TEXT = '"UnitScaleFactor"';
const OWN_MARK = 'CreatorS\x07\0\0\0Corvane';

function readBinaryUnit(bytes: Bytes, from: number): number {
  const view = new DataView(bytes.buffer, bytes.byteOffset, bytes.length);
  let at = from;
  // Its kind and its flags come before the number.
  while (view.getUint8(at) === 'S'.charCodeAt(0)) at += 5 + view.getUint32(at + 1, true);
  return view.getFloat64(at + 1, true);
}

/** In centimetres. */
function readFbxUnit(bytes: Bytes): number {
  const inBinary = findText(bytes, UNIT_IN_BINARY);
  if (inBinary >= 0) return readBinaryUnit(bytes, inBinary + UNIT_IN_BINARY.length);
  const inText = findText(bytes, UNIT_IN_TEXT);
  return inText < 0 ? 0 : Number(/,\s*([\d.e+-]+)/i.exec(readPiece(bytes, inText, 200))?.[1]);
}

function readFbxScale(bytes: Bytes): number {
  const unit = readFbxUnit(bytes);
  const isOldOwn = unit === 1 && findText(bytes, OWN_MARK) >= 0;
  return unit > 0 && !isOldOwn ? unit * 10 : 1;
}

/**
 * What turns the module's numbers into millimetres. Where a file states no unit they stay, and so do those of our own
 * older files, which held millimetres under another name.
 */
export function readLengthScale(bytes: Bytes, name: string): number {
  const [scene] = listColladaScenes(bytes, name);
  if (scene) return readColladaScale(scene);
  return /\.fbx$/i.test(name) ? readFbxScale(bytes) : 1;
}
