import { NUMBER_ARRAYS, type NumberArray } from '../../kernel/base/numberArrays';

const MARK = 'encoded-array:';
/** More arguments than this at once overflow the stack. */
const BLOCK = 0x8000;

type ArrayKind = keyof typeof NUMBER_ARRAYS;

declare global {
  var Base64Encoding: typeof encoding;
}

function encodeArrayBuffer(buffer: ArrayBufferLike): string {
  const bytes = new Uint8Array(buffer);
  let text = '';
  for (let start = 0; start < bytes.length; start += BLOCK) {
    text += String.fromCharCode(...bytes.subarray(start, start + BLOCK));
  }
  return btoa(text);
}

const decodeArrayBuffer = (text: string): ArrayBuffer =>
  Uint8Array.from(atob(text), (character) => character.charCodeAt(0)).buffer;

const encodedLiteralHasMetadata = (text: string) => text.startsWith(MARK);

/** Bytes and typed arrays as text; a literal with its mark knows what kind of array it was. */
const encoding = {
  encodeArrayBuffer,
  decodeArrayBuffer,
  encodedLiteralHasMetadata,
  encodeTypedArray(array: NumberArray, withType = false): string {
    const text = encodeArrayBuffer(array.buffer);
    return withType ? `${MARK}${array.constructor.name}:${text}` : text;
  },
  decodeTypedArray(text: string, kind?: ArrayKind): NumberArray {
    const [, namedKind = '', content = ''] = encodedLiteralHasMetadata(text) ? text.split(':') : ['', '', text];
    const name = kind ?? namedKind;
    if (!Object.hasOwn(NUMBER_ARRAYS, name))
      throw new Error(`"${name}" is no kind of typed array that a text can hold.`);
    return new NUMBER_ARRAYS[name as ArrayKind](decodeArrayBuffer(content));
  },
};

globalThis.Base64Encoding = encoding;

export { encoding as Base64Encoding };
