/** Red, green, blue and alpha per pixel, the top row first. */
export interface Pixels {
  width: number;
  height: number;
  data: Uint8ClampedArray;
}

const HEADER_SIZE = 54;
const INFO_SIZE = 40;
const PIXELS_PER_METRE = 2835;
/**
 * Byte offsets into the header; every number there is written and read as little-endian.
 */
const AT = { size: 2, start: 10, info: 14, width: 18, height: 22, planes: 26, bits: 28, bytes: 34, density: 38 };

function swapRedAndBlue(data: Uint8ClampedArray): void {
  for (let at = 0; at < data.length; at += 4) {
    const red = data[at];
    data[at] = data[at + 2];
    data[at + 2] = red;
  }
}

/** An uncompressed BMP file whose rows run from the top down. */
export function writeBitmap({ width, height, data }: Pixels): ArrayBuffer {
  // Four bytes per pixel make each row a multiple of four, so the format's row padding never
  // arises and the size is simply 54 plus the data.
  const file = new ArrayBuffer(HEADER_SIZE + data.length);
  const header = new DataView(file);
  new TextEncoder().encodeInto('BM', new Uint8Array(file));
  header.setUint32(AT.size, file.byteLength, true);
  header.setUint32(AT.start, HEADER_SIZE, true);
  header.setUint32(AT.info, INFO_SIZE, true);
  header.setInt32(AT.width, width, true);
  // The minus sign marks rows that run downwards, so the pixels can be copied unflipped;
  // `readBitmap` negates it back and refuses a file with a positive height.
  header.setInt32(AT.height, -height, true);
  header.setUint16(AT.planes, 1, true);
  header.setUint16(AT.bits, 32, true);
  header.setUint32(AT.bytes, data.length, true);
  header.setInt32(AT.density, PIXELS_PER_METRE, true);
  header.setInt32(AT.density + 4, PIXELS_PER_METRE, true);
  const pixels = new Uint8ClampedArray(file, HEADER_SIZE);
  pixels.set(data);
  // Swapped in the file's copy, so the caller's `data` keeps its order.
  swapRedAndBlue(pixels);
  return file;
}

export function readBitmap(file: ArrayBuffer): Pixels {
  const header = new DataView(file);
  const width = header.getInt32(AT.width, true);
  const height = -header.getInt32(AT.height, true);
  // `slice` copies, so swapping here and the later changes that `trace` makes to the pixels leave
  // `file` as it was.
  const data = new Uint8ClampedArray(file.slice(header.getUint32(AT.start, true)));
  if (header.getUint16(AT.bits, true) !== 32 || !(width > 0 && height > 0) || data.length !== width * height * 4) {
    throw new Error('The picture cannot be traced: it is no bitmap of 32 bits whose rows run from the top down.');
  }
  swapRedAndBlue(data);
  return { width, height, data };
}
