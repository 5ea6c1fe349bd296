import type { Bytes } from '../../../native/messages';
import { inflate } from '../archive';
import type { Vocabulary } from './binaryXml';

const viewOf = (bytes: Bytes) => new DataView(bytes.buffer, bytes.byteOffset, bytes.length);

/** The packed part behind a header, checked against the count that the header gives. */
function unpackList(bytes: Bytes, headerLength: number, countAt: number, bitsEach: number) {
  const content = inflate(bytes.subarray(headerLength));
  const count = bytes.length > headerLength ? viewOf(bytes).getUint32(countAt) : Number.POSITIVE_INFINITY;
  if (count * bitsEach > content.length * 8) throw new Error('A list of numbers in the X3D file is too short.');
  return { content, count };
}

/** Each whole number as its difference, plus one, to the number a fixed span before it. */
function unpackDifferences(bytes: Bytes): Int32Array {
  const { content, count } = unpackList(bytes, 5, 0, 32);
  const span = bytes[4];
  const view = viewOf(content);
  const numbers = new Int32Array(count);
  for (let at = 0; at < count; at++) {
    numbers[at] = view.getInt32(at * 4) - 1 + (span > 0 && at >= span ? numbers[at - span] : 0);
  }
  return numbers;
}

/** Floating-point numbers with as many bits for exponent and fraction as the first two bytes say. */
function unpackFloats(bytes: Bytes): Float32Array {
  const [exponentBits, fractionBits] = bytes;
  const { content, count } = unpackList(bytes, 10, 6, 1 + exponentBits + fractionBits);
  let bit = 0;
  const takeBits = (length: number) => {
    let value = 0;
    for (const end = bit + length; bit < end; bit++) value = value * 2 + ((content[bit >>> 3] >> (7 - (bit & 7))) & 1);
    return value;
  };
  const bias = 2 ** (exponentBits - 1);
  return new Float32Array(count).map(() => {
    const sign = takeBits(1) ? -1 : 1;
    const exponent = takeBits(exponentBits);
    const fraction = takeBits(fractionBits) / 2 ** fractionBits;
    return exponent === 0 ? 0 : sign * (1 + fraction) * 2 ** (exponent - bias);
  });
}

/** Of the words that binary X3D names by number, those that the reader asks for. */
export const X3D_VOCABULARY: Vocabulary = {
  elements: {
    0: 'Shape',
    1: 'Appearance',
    2: 'Material',
    3: 'IndexedFaceSet',
    5: 'Transform',
    6: 'ImageTexture',
    8: 'Coordinate',
    12: 'TextureCoordinate',
    16: 'LOD',
    17: 'Switch',
    20: 'IndexedTriangleSet',
    28: 'Sphere',
    29: 'Box',
    30: 'Cone',
    49: 'Cylinder',
    132: 'TriangleSet',
  },
  attributes: {
    0: 'DEF',
    1: 'USE',
    11: 'coordIndex',
    12: 'texCoordIndex',
    16: 'rotation',
    17: 'scale',
    18: 'center',
    19: 'scaleOrientation',
    20: 'translation',
    21: 'url',
    24: 'point',
    28: 'diffuseColor',
    29: 'emissiveColor',
    32: 'transparency',
    33: 'whichChoice',
    34: 'index',
    40: 'radius',
    41: 'size',
    42: 'height',
    44: 'ccw',
    79: 'bottomRadius',
  },
  values: ['false', 'true'],
  algorithms: { 33: unpackDifferences, 34: unpackFloats },
};
