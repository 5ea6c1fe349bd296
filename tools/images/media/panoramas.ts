import { readFile } from 'node:fs/promises';
import { FloatType, Vector3 } from 'three';
import { EXRLoader } from 'three/addons/loaders/EXRLoader.js';
import { clamp, type Rgb, wrap } from './noise';

/** A photograph of everything around one spot, in linear light; its rows run upwards. */
export interface Panorama {
  width: number;
  height: number;
  pixels: Float32Array;
}

/** The mean brightness that every photograph is exposed to. */
const MIDDLE_GREY = 0.18;

const brightness = (pixels: Float32Array, at: number) =>
  pixels[at] * 0.21 + pixels[at + 1] * 0.72 + pixels[at + 2] * 0.07;

/** Lossy packing leaves black specks beside lights: channels far below all that is around them, or below nothing. */
function fillSpecks({ width, height, pixels }: Panorama): void {
  const source = pixels.slice();
  for (let at = 0; at < source.length; at++) {
    const [column, row] = [(at >> 2) % width, Math.floor((at >> 2) / width)];
    const around = [-2, -1, 0, 1, 2].flatMap((down) =>
      [-2, -1, 0, 1, 2].map(
        (right) => source[(clamp(row + down, 0, height - 1) * width + wrap(column + right, width)) * 4 + (at & 3)],
      ),
    );
    const lit = around.filter((value) => value > 0).sort((one, other) => one - other);
    const typical = lit[lit.length >> 1] ?? 0;
    const isBesideLight = (lit.at(-1) ?? 0) > typical * 4 || typical > 1;
    if (source[at] <= 0 || (isBesideLight && source[at] < typical * 0.3)) pixels[at] = typical;
  }
}

function expose({ pixels }: Panorama, stops: number): void {
  let logarithms = 0;
  for (let at = 0; at < pixels.length; at += 4) logarithms += Math.log(brightness(pixels, at) + 1e-4);
  const factor = (MIDDLE_GREY * 2 ** stops) / Math.exp(logarithms / (pixels.length / 4));
  for (let at = 0; at < pixels.length; at++) pixels[at] *= factor;
}

export async function readPanorama(name: string, stops = 0): Promise<Panorama> {
  const module = await readFile(
    new URL(`../../../node_modules/@pmndrs/assets/hdri/${name}.exr.js`, import.meta.url),
    'utf8',
  );
  const file = Uint8Array.from(Buffer.from(/base64,([^']+)/.exec(module)?.[1] ?? '', 'base64'));
  const { width, height, data } = new EXRLoader().setDataType(FloatType).parse(file.buffer);
  if (!width || !height || !data) throw new Error(`The photograph "${name}" can't be read.`);
  const panorama = { width, height, pixels: Float32Array.from(data) };
  fillSpecks(panorama);
  expose(panorama, stops);
  return panorama;
}

/** The light that comes from a direction of length 1. */
export function look({ width, height, pixels }: Panorama, { x, y, z }: Vector3): Rgb {
  const u = (Math.atan2(z, x) / (2 * Math.PI) + 0.5) * width - 0.5;
  const v = clamp((Math.asin(clamp(y, -1, 1)) / Math.PI + 0.5) * height - 0.5, 0, height - 1.001);
  const [right, up] = [wrap(u), wrap(v)];
  const channel = (offset: number) => {
    const at = (column: number, row: number) =>
      pixels[(Math.floor(v + row) * width + wrap(Math.floor(u + column), width)) * 4 + offset];
    return (at(0, 0) * (1 - right) + at(1, 0) * right) * (1 - up) + (at(0, 1) * (1 - right) + at(1, 1) * right) * up;
  };
  return [channel(0), channel(1), channel(2)];
}

/** From linear light to what a screen shows, with a shoulder for the lights. */
export function toneMap([red, green, blue]: Rgb): Rgb {
  const show = (light: number) => (1 - Math.exp(-light * 1.25)) ** (1 / 2.2);
  return [show(red), show(green), show(blue)];
}

/** Where a spot of each face lies, from its place right and down of the middle; cubes are stored mirrored in x. */
export const CUBE_FACES: Readonly<Record<string, (right: number, down: number) => Vector3>> = {
  px: (right, down) => new Vector3(-1, -down, -right),
  nx: (right, down) => new Vector3(1, -down, right),
  py: (right, down) => new Vector3(-right, 1, down),
  ny: (right, down) => new Vector3(-right, -1, -down),
  pz: (right, down) => new Vector3(-right, -down, 1),
  nz: (right, down) => new Vector3(right, -down, -1),
};
