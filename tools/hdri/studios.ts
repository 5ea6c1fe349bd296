import { MathUtils } from 'three';
import type { Picture } from '../../platform/render-backend/files/pictures';
import type { Triple } from '../../platform/render-backend/texts/properties';

/** Angles in degrees; the turn counts from the middle of the panorama. */
interface SoftBox {
  turn: number;
  height: number;
  halfWidth: number;
  halfHeight: number;
  light: Triple;
}

export interface Studio {
  walls: number;
  floor: number;
  boxes: readonly SoftBox[];
}

export const STUDIOS: Record<string, Studio> = {
  soft_studio: {
    walls: 0.35,
    floor: 0.25,
    boxes: [
      { turn: 130, height: 45, halfWidth: 24, halfHeight: 20, light: [4.4, 4.4, 4.4] },
      { turn: 10, height: 25, halfWidth: 20, halfHeight: 18, light: [1.5, 1.5, 1.6] },
    ],
  },
  dark_studio: {
    walls: 0.02,
    floor: 0.03,
    boxes: [
      { turn: 0, height: 78, halfWidth: 26, halfHeight: 14, light: [4, 4, 4] },
      { turn: -160, height: 20, halfWidth: 4, halfHeight: 28, light: [16, 16, 16] },
      { turn: -40, height: 20, halfWidth: 4, halfHeight: 28, light: [12, 12, 12] },
    ],
  },
  two_tone_studio: {
    walls: 0.12,
    floor: 0.1,
    boxes: [
      { turn: 120, height: 38, halfWidth: 16, halfHeight: 16, light: [10, 7.4, 4.8] },
      { turn: -20, height: 30, halfWidth: 14, halfHeight: 22, light: [2.4, 3.8, 6.4] },
    ],
  },
};

const { degToRad, smoothstep } = MathUtils;

/** How much of a box's light comes from a direction: a rectangle with soft edges, a little brighter in its middle. */
function findShare(box: SoftBox, turn: number, height: number): number {
  const tilt = degToRad(box.height);
  const ahead = Math.cos(height) * Math.cos(turn - degToRad(box.turn));
  const depth = ahead * Math.cos(tilt) + Math.sin(height) * Math.sin(tilt);
  if (depth <= 0) return 0;
  const x = (Math.cos(height) * Math.sin(turn - degToRad(box.turn))) / depth / Math.tan(degToRad(box.halfWidth));
  const y = (Math.sin(height) * Math.cos(tilt) - ahead * Math.sin(tilt)) / depth / Math.tan(degToRad(box.halfHeight));
  const inside = (1 - smoothstep(Math.abs(x), 0.9, 1)) * (1 - smoothstep(Math.abs(y), 0.9, 1));
  return inside && inside * (1 - 0.15 * (x * x + y * y));
}

export function paintStudio({ walls, floor, boxes }: Studio, width: number): Picture<Float32Array> {
  const rows = width / 2;
  const rgb = new Float32Array(width * rows * 3);
  for (let row = 0; row < rows; row++) {
    const height = Math.PI * (0.5 - (row + 0.5) / rows);
    rgb.fill(floor + (walls - floor) * smoothstep(height, -0.3, 0.2), row * width * 3, (row + 1) * width * 3);
    for (let column = 0; column < width; column++) {
      for (const box of boxes) {
        const share = findShare(box, 2 * Math.PI * ((column + 0.5) / width - 0.5), height);
        for (let channel = 0; channel < 3; channel++)
          rgb[(row * width + column) * 3 + channel] += share * box.light[channel];
      }
    }
  }
  return { width, height: rows, rgb };
}
