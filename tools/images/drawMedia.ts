import { mkdir, writeFile } from 'node:fs/promises';
import path from 'node:path';
import { fileURLToPath } from 'node:url';
import { encode as encodePng } from 'fast-png';
import jpeg from 'jpeg-js';
import { BALLS, paintBall } from './media/matcaps';
import { blend, type Rgb, wrap } from './media/noise';
import { CUBE_FACES, look, type Panorama, readPanorama, toneMap } from './media/panoramas';
import { SURFACES, type Surface } from './media/surfaces';

/** Writes the pictures of `data/media-catalogue.json`, the same at every run: `npx tsx tools/images/drawMedia.ts`. */
const target = fileURLToPath(new URL('../../data/img', import.meta.url));

const SURFACE_SIZE = 512;
const PREVIEW_SIZE = 128;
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

async function writePicture(file: string, size: number, paint: (column: number, row: number) => Rgb, quality = 85) {
  const isPhoto = file.endsWith('.jpg');
  const channels = isPhoto ? 4 : 3;
  const data = new Uint8ClampedArray(size * size * channels);
  for (let at = 0; at < size * size; at++) {
    data.set(
      paint(at % size, Math.floor(at / size)).map((value) => value * 255),
      at * channels,
    );
  }
  const picture = { width: size, height: size, data, channels };
  await mkdir(path.dirname(path.join(target, file)), { recursive: true });
  await writeFile(path.join(target, file), isPhoto ? jpeg.encode(picture, quality).data : encodePng(picture));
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
  const size = SURFACE_SIZE;
  const spots = Array.from({ length: size * size }, (_, at) =>
    surface(((at % size) + 0.5) / size, (Math.floor(at / size) + 0.5) / size),
  );
  const spot = (column: number, row: number) => spots[wrap(row, size) * size + wrap(column, size)];
  const normal = (column: number, row: number): Rgb => {
    const right = ((spot(column - 1, row).height - spot(column + 1, row).height) * size * RELIEF) / 2;
    const up = ((spot(column, row + 1).height - spot(column, row - 1).height) * size * RELIEF) / 2;
    const length = 2 * Math.hypot(right, up, 1);
    return [right / length + 0.502, up / length + 0.502, 1 / length + 0.5];
  };
  await writePicture(`textures/${folder}/texture_map.jpg`, size, (column, row) => spot(column, row).color);
  await writePicture(`textures/${folder}/bump_map.jpg`, size, (column, row) => grey(spot(column, row).height), 90);
  await writePicture(`textures/${folder}/normal_map.jpg`, size, normal);
  await writePicture(
    `textures/${folder}.jpg`,
    PREVIEW_SIZE,
    smooth((x, y) => surface(x, y).color, PREVIEW_SIZE),
  );
}

for (const [folder, surface] of Object.entries(SURFACES)) await writeSurface(folder, surface);

const photographs = new Map<string, Panorama>();
for (const [id, [name, stops]] of Object.entries(ENVIRONMENTS)) {
  const panorama = await readPanorama(name, stops);
  photographs.set(name, panorama);
  for (const [face, towards] of Object.entries(CUBE_FACES)) {
    const paint = (x: number, y: number) => toneMap(look(panorama, towards(2 * x - 1, 2 * y - 1).normalize()));
    await writePicture(`textures/env/${id}/${face}.jpg`, SIZE, smooth(paint, SIZE), 90);
  }
}

for (const [folder, ball] of Object.entries(BALLS)) {
  const panorama = photographs.get(ball.photograph);
  if (!panorama) throw new Error(`${folder} is lit by "${ball.photograph}", which is no environment's photograph.`);
  const file = `${folder}/${folder.startsWith('matcap') ? 'matcap' : 'metal'}_map.png`;
  await writePicture(file, SIZE, smooth(paintBall(ball, panorama), SIZE));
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
