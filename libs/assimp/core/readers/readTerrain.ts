/*
 * Turns the bytes of a terrain file into a model with a single mesh. The opening mark is checked
 * first, then one walk over the chunks collects the size, the scale and the raw heights. From
 * these the grid gets one position for each height and two triangles for each cell. The walk ends
 * at the heights, so size and scale count only if they stand before them.
 */
import type { Bytes } from '../../../native/messages';
import type { Model } from '../model';

const START = 'TERRAGENTERRAIN ';
const LARGEST_HEIGHT = 65536;

interface Landscape {
  width: number;
  depth: number;
  scale: [x: number, y: number, z: number];
  heights?: Int16Array;
  /** What one step of the heights means, and where they start. */
  heightScale: number;
  base: number;
}

/** The file is a row of named chunks, each at a multiple of four bytes. */
function readChunks(view: DataView): Landscape {
  const land: Landscape = { width: 0, depth: 0, scale: [30, 30, 30], heightScale: 0, base: 0 };
  const text = (at: number) => String.fromCharCode(...[0, 1, 2, 3].map((place) => view.getUint8(at + place)));
  for (let at = START.length; at + 8 <= view.byteLength; ) {
    const name = text(at);
    at += 4;
    if (name === 'EOF ') break;
    // The chunk gives the steps along a side, not the points: 256 means 257 by 257 points.
    if (name === 'SIZE') land.width = land.depth = view.getInt16(at, true) + 1;
    else if (name === 'XPTS') land.width = view.getInt16(at, true);
    else if (name === 'YPTS') land.depth = view.getInt16(at, true);
    else if (name === 'SCAL') {
      land.scale = [view.getFloat32(at, true), view.getFloat32(at + 4, true), view.getFloat32(at + 8, true)];
      // Three floats take twelve bytes: eight are skipped here, the last four below as for other
      // chunks.
      at += 8;
    } else if (name === 'ALTW') {
      land.heightScale = view.getInt16(at, true);
      land.base = view.getInt16(at + 2, true);
      const count = land.width * land.depth;
      if (count <= 0 || at + 4 + count * 2 > view.byteLength) throw new Error('The terrain file is too short.');
      land.heights = Int16Array.from({ length: count }, (_, point) => view.getInt16(at + 4 + point * 2, true));
      break;
    }
    at += 4;
  }
  return land;
}

/** A landscape as a grid of heights; the surface has no thickness. */
export function readTerrain(bytes: Bytes, name: string): Model {
  if (new TextDecoder().decode(bytes.subarray(0, START.length)) !== START) {
    throw new Error('The file does not begin as a terrain file does.');
  }
  const { width, depth, scale, heights, heightScale, base } = readChunks(
    new DataView(bytes.buffer, bytes.byteOffset, bytes.byteLength),
  );
  if (!heights) throw new Error('The terrain file holds no heights.');
  const positions = new Float32Array(width * depth * 3);
  for (const [point, height] of heights.entries()) {
    const [column, row] = [point % width, Math.floor(point / width)];
    positions[point * 3] = column * scale[0];
    // The third scale belongs to the height, which is Y here. With base 100, heightScale 200 and
    // scale 30, a height of 16384 gives (100 + 50) * 30 = 4500.
    positions[point * 3 + 1] = (base + (height * heightScale) / LARGEST_HEIGHT) * scale[2];
    // Rows run towards negative Z, so that the triangles below face upwards.
    positions[point * 3 + 2] = -row * scale[1];
  }
  const index: number[] = [];
  for (let row = 0; row + 1 < depth; row++) {
    for (let column = 0; column + 1 < width; column++) {
      const corner = row * width + column;
      // With a width of 3, the first cell gives 0, 1, 4 and 0, 4, 3.
      index.push(corner, corner + 1, corner + width + 1, corner, corner + width + 1, corner + width);
    }
  }
  return { meshes: [{ name, positions, index: Uint32Array.from(index) }] };
}
