/** Red, green and blue from 0 to 255. */
export type Rgb = readonly [red: number, green: number, blue: number];
/** Hue from 0 to 360, saturation and brightness from 0 to 100. */
export type Hsb = readonly [hue: number, saturation: number, brightness: number];

/** "#" and six digits of a text that is a colour ("#3af", "33AAFF"), or nothing. */
export function normalizeHex(text: string): string | undefined {
  const digits = text.trim().replace(/^#/, '').toLowerCase();
  if (/^[0-9a-f]{3}$/.test(digits)) return `#${[...digits].map((digit) => digit + digit).join('')}`;
  return /^[0-9a-f]{6}$/.test(digits) ? `#${digits}` : undefined;
}

export function hexToRgb(hex: string): Rgb {
  const value = Number.parseInt(hex.slice(1), 16);
  return [(value >> 16) & 255, (value >> 8) & 255, value & 255];
}

export function rgbToHex(rgb: Rgb): string {
  return `#${rgb.map((channel) => Math.round(channel).toString(16).padStart(2, '0')).join('')}`;
}

export function rgbToHsb([red, green, blue]: Rgb): Hsb {
  const high = Math.max(red, green, blue);
  const spread = high - Math.min(red, green, blue);
  let hue = 0;
  if (spread > 0) {
    if (high === red) hue = ((green - blue) / spread + 6) % 6;
    else if (high === green) hue = (blue - red) / spread + 2;
    else hue = (red - green) / spread + 4;
  }
  return [hue * 60, high === 0 ? 0 : (spread / high) * 100, (high / 255) * 100];
}

export function hsbToRgb([hue, saturation, brightness]: Hsb): Rgb {
  const top = (brightness / 100) * 255;
  const channel = (offset: number) => {
    const place = (offset + hue / 60) % 6;
    return top - top * (saturation / 100) * Math.max(0, Math.min(place, 4 - place, 1));
  };
  return [channel(5), channel(3), channel(1)];
}

/** The colours that the picker offers by name. */
export const PALETTE = {
  White: '#ffffff',
  Silver: '#c4ccd4',
  Grey: '#8a949e',
  Graphite: '#4a525a',
  Black: '#16191c',
  Brown: '#8d5a3b',
  Red: '#e53935',
  Coral: '#ff7d6b',
  Orange: '#fb8c00',
  Amber: '#f2b84b',
  Yellow: '#fdd835',
  Lime: '#c0ca33',
  Green: '#43a047',
  Mint: '#5fd3a6',
  Teal: '#00897b',
  Cyan: '#4ad7ff',
  Azure: '#1e88e5',
  Blue: '#3949ab',
  Violet: '#7c6cf0',
  Purple: '#8e24aa',
  Magenta: '#d81b60',
  Pink: '#f48fb1',
  Beige: '#e8d5b7',
  Olive: '#7d8b3a',
} as const;
