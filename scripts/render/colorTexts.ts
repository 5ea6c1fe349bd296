/*
 * Converts colours between channels from 0 to 1 and hex text, rounding to bytes: 0.5 becomes 128.
 */
import { hexToRgb, rgbToHex } from '../ui/widgets/colors';
import type { Rgb } from './contracts';

export const toColorText = ({ r, g, b }: Rgb) =>
  rgbToHex([Math.round(r * 255), Math.round(g * 255), Math.round(b * 255)]);

export function fromColorText(hex: string): Rgb {
  const [r, g, b] = hexToRgb(hex).map((byte) => byte / 255);
  return { r, g, b };
}
