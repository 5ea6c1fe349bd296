/*
 * Blends the four pixels round a place, for textures that repeat both ways and for panoramas that
 * repeat only sideways. Both readers first call `surround`, which leaves offsets and weights in
 * two shared arrays, then sum three channels into the caller's target. The next call overwrites
 * those arrays, so a reader must finish its sum before another starts.
 */
import type { Vector3 } from 'three';
import type { Picture, Texture } from '../files/pictures';
import { SCREEN_GAMMA } from './colors';

/** What the bytes of a texture stand for. */
export const AS_LIGHT = Float32Array.from({ length: 256 }, (_, byte) => (byte / 255) ** SCREEN_GAMMA);
export const AS_SHARE = Float32Array.from({ length: 256 }, (_, byte) => byte / 255);

/** The four pixels round a place, and their weights. */
const places = new Int32Array(4);
const weights = new Float64Array(4);

/**
 * Also right for negative indices, where % would stay negative: -1 of 4 gives -1 + 4 = 3.
 */
const wrap = (index: number, size: number) => index - Math.floor(index / size) * size;

function surround(width: number, height: number, x: number, y: number): void {
  const column = Math.floor(x);
  const row = Math.floor(y);
  for (let corner = 0; corner < 4; corner++) {
    const right = corner & 1;
    const down = corner >> 1;
    places[corner] = (wrap(row + down, height) * width + wrap(column + right, width)) * 3;
    // At x = 2.25 column 2 weighs 0.75 and column 3 weighs 0.25; the four products add up to 1.
    weights[corner] = (right ? x - column : 1 - x + column) * (down ? y - row : 1 - y + row);
  }
}

/** Textures repeat; their first row is t = 0. */
export function readTexture(texture: Texture, s: number, t: number, meaning: Float32Array, target: Vector3): Vector3 {
  const { width, height, rgb } = texture;
  // Pixel centres lie at halves, so s = 0.5 / width gives x = 0: the first column alone.
  surround(width, height, s * width - 0.5, t * height - 0.5);
  target.set(0, 0, 0);
  for (let corner = 0; corner < 4; corner++) {
    // Bytes are turned into their meaning before they are weighted, because a blend of gamma-coded
    // bytes is not a blend of light.
    target.x += meaning[rgb[places[corner]]] * weights[corner];
    target.y += meaning[rgb[places[corner] + 1]] * weights[corner];
    target.z += meaning[rgb[places[corner] + 2]] * weights[corner];
  }
  return target;
}

/** A panorama goes round, and ends at its poles. */
export function readPanorama(picture: Picture<Float32Array>, across: number, down: number, target: Vector3): Vector3 {
  const { width, height, rgb } = picture;
  // Held between the first and last row, the blend cannot wrap to the opposite pole: at height - 1
  // the row below weighs 0.
  surround(width, height, across * width - 0.5, Math.min(height - 1, Math.max(0, down * height - 0.5)));
  target.set(0, 0, 0);
  for (let corner = 0; corner < 4; corner++) {
    target.x += rgb[places[corner]] * weights[corner];
    target.y += rgb[places[corner] + 1] * weights[corner];
    target.z += rgb[places[corner] + 2] * weights[corner];
  }
  return target;
}
