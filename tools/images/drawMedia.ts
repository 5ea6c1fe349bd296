import { mkdir } from 'node:fs/promises';
import path from 'node:path';
import { fileURLToPath } from 'node:url';
import sharp from 'sharp';
import { BALLS, paintBall } from './media/matcaps';
import { blend, type Rgb, wrap } from './media/noise';
import { CUBE_FACES, look, type Panorama, readPanorama, toneMap } from './media/panoramas';
import { SURFACES, type Surface } from './media/surfaces';

/** Writes the pictures of `data/media-catalogue.json`, the same at every run: `npx tsx tools/images/drawMedia.ts`. */
const target = fileURLToPath(new URL('../../data/img', import.meta.url));

/** All pictures are loaded at the start, so each is only as large as it is seen. */
const COLOR_SIZE = 384;
const RELIEF_SIZE = 256;
const PREVIEW_SIZE = 128;
const METAL_SIZE = 128;
const SIZE = 256;
/** The full range of heights, as a share of a surface's width. */
const RELIEF = 0.022;

/** The photograph of each environment, and how many stops darker than usual it is exposed. */
const ENVIRONMENTS = {
  pillars: ['esplanade', 0],
  hangar: ['warehouse', 0],
  nightbridge: ['night', -2],
  hansaplatz: ['city', 0.5],
  forest: ['forest', 0],
} as const;

async function writePicture(file: string, size: number, paint: (column: number, row: number) => Rgb, quality = 75) {
  const data = new Uint8ClampedArray(size * size * 3);
  for (let at = 0; at < size * size; at++) {
    data.set(
      paint(at % size, Math.floor(at / size)).map((value) => value * 255),
      at * 3,
    );
  }
  const picture = sharp(data, { raw: { width: size, height: size, channels: 3 } });
  // What a relief tells stands in its colours, which photographs keep at half the size.
  const chromaSubsampling = file.endsWith('normal_map.jpg') ? '4:4:4' : '4:2:0';
  const packed = file.endsWith('.jpg')
    ? picture.jpeg({ quality, mozjpeg: true, chromaSubsampling })
    : picture.png({ compressionLevel: 9, adaptiveFiltering: true });
  await mkdir(path.dirname(path.join(target, file)), { recursive: true });
  await packed.toFile(path.join(target, file));
}

const grey = (value: number): Rgb => [value, value, value];

/** The mean of four spots in a pixel. */
function smooth(paint: (x: number, y: number) => Rgb, size: number) {
  return (column: number, row: number): Rgb => {
    const at = (right: number, down: number) => paint((column + right) / size, (row + down) / size);
    return blend(blend(at(0.25, 0.25), at(0.75, 0.25), 0.5), blend(at(0.25, 0.75), at(0.75, 0.75), 0.5), 0.5);
  };
}

async function writeSurface(folder: string, surface: Surface): Promise<void> {
  const size = RELIEF_SIZE;
  const heights = Array.from(
    { length: size * size },
    (_, at) => surface(((at % size) + 0.5) / size, (Math.floor(at / size) + 0.5) / size).height,
  );
  const height = (column: number, row: number) => heights[wrap(row, size) * size + wrap(column, size)];
  const normal = (column: number, row: number): Rgb => {
    const right = ((height(column - 1, row) - height(column + 1, row)) * size * RELIEF) / 2;
    const up = ((height(column, row + 1) - height(column, row - 1)) * size * RELIEF) / 2;
    const length = 2 * Math.hypot(right, up, 1);
    return [right / length + 0.502, up / length + 0.502, 1 / length + 0.5];
  };
  const color = (x: number, y: number) => surface(x, y).color;
  await writePicture(`textures/${folder}/texture_map.jpg`, COLOR_SIZE, smooth(color, COLOR_SIZE));
  await writePicture(`textures/${folder}/bump_map.jpg`, size, (column, row) => grey(height(column, row)));
  await writePicture(`textures/${folder}/normal_map.jpg`, size, normal);
  await writePicture(`textures/${folder}.jpg`, PREVIEW_SIZE, smooth(color, PREVIEW_SIZE));
}

for (const [folder, surface] of Object.entries(SURFACES)) await writeSurface(folder, surface);

const photographs = new Map<string, Panorama>();
for (const [id, [name, stops]] of Object.entries(ENVIRONMENTS)) {
  const panorama = await readPanorama(name, stops);
  photographs.set(name, panorama);
  for (const [face, towards] of Object.entries(CUBE_FACES)) {
    const paint = (x: number, y: number) => toneMap(look(panorama, towards(2 * x - 1, 2 * y - 1).normalize()));
    await writePicture(`textures/env/${id}/${face}.jpg`, SIZE, smooth(paint, SIZE));
  }
}

for (const [folder, ball] of Object.entries(BALLS)) {
  const panorama = photographs.get(ball.photograph);
  if (!panorama) throw new Error(`${folder} is lit by "${ball.photograph}", which is no environment's photograph.`);
  const isMatcap = folder.startsWith('matcap');
  const size = isMatcap ? SIZE : METAL_SIZE;
  const file = isMatcap ? 'matcap_map.jpg' : 'metal_map.png';
  await writePicture(`${folder}/${file}`, size, smooth(paintBall(ball, panorama), size), 85);
}

for (const [name, steps] of Object.entries({ threeTone: 3, fiveTone: 5 })) {
  // Eight pixels are one block of the format, which then keeps every step exact.
  await writePicture(
    `gradient-maps/${name}.jpg`,
    steps * 8,
    (column) => grey(Math.floor(column / 8) / (steps - 1)),
    100,
  );
}
