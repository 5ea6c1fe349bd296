import { DataTexture, FloatType, RGBAFormat } from 'three';
import { EXRExporter } from 'three/addons/exporters/EXRExporter.js';
import type { Picture } from '../../platform/render-backend/files/pictures';

const LARGEST_HALF_FLOAT = 65_504;

export function writeExr({ width, height, rgb }: Picture<Float32Array>): Promise<Uint8Array> {
  const rgba = new Float32Array(width * height * 4).fill(1);
  for (let row = 0; row < height; row++) {
    for (let column = 0; column < width; column++) {
      for (let channel = 0; channel < 3; channel++) {
        const value = Math.min(LARGEST_HALF_FLOAT, rgb[(row * width + column) * 3 + channel]);
        rgba[((height - 1 - row) * width + column) * 4 + channel] = value;
      }
    }
  }
  return new EXRExporter().parse(new DataTexture(rgba, width, height, RGBAFormat, FloatType));
}
