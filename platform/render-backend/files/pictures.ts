import { convertIndexedToRgb, decode } from 'fast-png';
import { FloatType } from 'three';
import { EXRLoader } from 'three/addons/loaders/EXRLoader.js';
import { share } from '../core/sharedArrays';

/** Red, green and blue of each pixel, the top row first. */
export interface Picture<Channels> {
  width: number;
  height: number;
  rgb: Channels;
}

export type Texture = Picture<Uint8Array>;

export function readPng(bytes: Uint8Array): Texture {
  const png = decode(bytes);
  const { width, height } = png;
  if (!png.palette && png.depth < 8) throw new Error('it has fewer than 8 bits a channel');
  const data = png.palette && png.channels === 1 ? convertIndexedToRgb(png) : png.data;
  const channels = data.length / (width * height);
  if (!Number.isInteger(channels) || channels < 1) throw new Error('it is cut off');
  const shift = png.depth === 16 ? 8 : 0;
  const step = channels < 3 ? 0 : 1;
  const rgb = share(Uint8Array, width * height * 3);
  for (let pixel = 0; pixel < width * height; pixel++) {
    for (let channel = 0; channel < 3; channel++) {
      rgb[pixel * 3 + channel] = data[pixel * channels + channel * step] >> shift;
    }
  }
  return { width, height, rgb };
}

/** What is no light (negative, endless, no number) counts as 0. */
export function readExr(bytes: Uint8Array): Picture<Float32Array> {
  const { width, height, data } = new EXRLoader().setDataType(FloatType).parse(Uint8Array.from(bytes).buffer);
  if (!width || !height || !(data instanceof Float32Array)) throw new Error('it holds no picture');
  const channels = data.length / (width * height);
  const step = channels < 3 ? 0 : 1;
  const rgb = share(Float32Array, width * height * 3);
  for (let row = 0, to = 0; row < height; row++) {
    for (let column = 0; column < width; column++) {
      const from = ((height - 1 - row) * width + column) * channels;
      for (let channel = 0; channel < 3; channel++) {
        const value = data[from + channel * step];
        rgb[to++] = value > 0 && value < Infinity ? value : 0;
      }
    }
  }
  return { width, height, rgb };
}
