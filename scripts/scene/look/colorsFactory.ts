/*
 * Registers a service that converts colours between RGB, HSV and hexadecimal text and hands out
 * colours from a fixed table. Conversions are pure functions; an adjusted table colour passes
 * through HSV and back to text. The turn-taking and the random choice share one cursor, so each
 * affects what the other gives next.
 */
import { Color } from 'three';
import { Services } from '../../core/services';
import { namedColorTable } from './namedColors';

/** Whole numbers from 0 to 255. */
export interface RGBColor {
  r: number;
  g: number;
  b: number;
}

/** Hue in degrees; saturation and value from 0 to 1. */
export interface HSVColor {
  h: number;
  s: number;
  v: number;
}

interface FeaturedColorOptions {
  saturationFactor?: number;
  valueFactor?: number;
  saturation?: number;
  value?: number;
}

interface ColorsFactory {
  RGBColor(r?: number, g?: number, b?: number): RGBColor;
  HSVColor(h?: number, s?: number, v?: number): HSVColor;
  /** "#" and six lower-case digits. */
  rgb_to_hex(color: RGBColor): string;
  rgb_to_hsv(color?: RGBColor | null): HSVColor | null;
  hsv_to_rgb(color?: HSVColor | null): RGBColor | null;
  hsv_to_hex(color: HSVColor): string;
  /** The next colour of the table: six upper-case digits, or adjusted, "#" and six lower-case ones. */
  getNextFeaturedColor(options?: FeaturedColorOptions): string;
  getRandomFeaturedColor(options?: FeaturedColorOptions): string;
  parseHexStrict(text: string): number;
  parseHexToRGBColor(text: string): Color;
}

declare module '../../core/services' {
  interface ServiceMap {
    colorsFactory: ColorsFactory;
  }
}

const TABLE = Object.values(namedColorTable);
const LAST = TABLE.length - 1;

const makeRGB = (r = 0, g = 0, b = 0): RGBColor => ({ r, g, b });
const makeHSV = (h = 0, s = 0, v = 0): HSVColor => ({ h, s, v });
const clamp = (share: number) => Math.min(1, Math.max(0, share));

/**
 * The added 0x1000000 keeps leading zeros and is cut off again: 0, 10, 255 gives 1000aff and then
 * "#000aff". Parts must be whole and within 0 to 255, or they spill into their neighbours.
 */
const toHex = ({ r, g, b }: RGBColor) => `#${(0x1000000 + r * 0x10000 + g * 0x100 + b).toString(16).slice(1)}`;

function toHSV({ r, g, b }: RGBColor): HSVColor {
  const [red, green, blue] = [r / 255, g / 255, b / 255];
  const lowest = Math.min(red, green, blue);
  const highest = Math.max(red, green, blue);
  // Greys leave here, as the range of 0 would otherwise be a divisor below.
  if (lowest === highest) return makeHSV(0, 0, lowest);
  const [sector, difference] =
    red === lowest ? [3, green - blue] : blue === lowest ? [1, red - green] : [5, blue - red];
  const range = highest - lowest;
  return makeHSV(60 * (sector - difference / range), range / highest, highest);
}

/**
 * The hue must not be negative; 360 wraps to 0. Parts are rounded down, so hue 210 at full
 * saturation and value gives 0, 127, 255.
 */
function toRGB({ h, s, v }: HSVColor): RGBColor {
  const sector = Math.floor(h / 60);
  const rest = h / 60 - sector;
  const [p, q, t] = [v * (1 - s), v * (1 - s * rest), v * (1 - s * (1 - rest))];
  const sectors = [
    [v, t, p],
    [q, v, p],
    [p, v, t],
    [p, q, v],
    [t, p, v],
    [v, p, q],
  ];
  const [r, g, b] = (s === 0 ? [v, v, v] : sectors[sector % 6]).map((share) => Math.floor(255 * share));
  return makeRGB(r, g, b);
}

/**
 * Expects six digits without "#". Factors are applied first and clamped to 0 to 1; a fixed
 * saturation or value then replaces the result and is not clamped.
 */
function adjust(color: string, options: FeaturedColorOptions): string {
  const number = Number.parseInt(color, 16);
  const hsv = toHSV(makeRGB(number >> 16, (number >> 8) & 255, number & 255));
  if (options.saturationFactor !== undefined) hsv.s = clamp(hsv.s * options.saturationFactor);
  if (options.valueFactor !== undefined) hsv.v = clamp(hsv.v * options.valueFactor);
  if (options.saturation !== undefined) hsv.s = options.saturation;
  if (options.value !== undefined) hsv.v = options.value;
  return toHex(toRGB(hsv));
}

function parseHex(text: string): number {
  // Reading stops at the first character that is no digit, so "12xy" gives 18. Text that does not
  // begin with a number throws.
  const number = Number.parseInt(text, 16);
  if (Number.isNaN(number)) throw new Error(`Unable to parse literal ${text} using radix 16`);
  return number;
}

Services.addFactory('colorsFactory', (): ColorsFactory => {
  let cursor = 0;
  const take = (options?: FeaturedColorOptions) => (options ? adjust(TABLE[cursor], options) : TABLE[cursor]);
  const moveOn = (places: number) => {
    cursor = (cursor + places) % TABLE.length;
  };
  return {
    RGBColor: makeRGB,
    HSVColor: makeHSV,
    rgb_to_hex: toHex,
    rgb_to_hsv: (color) => (color ? toHSV(color) : null),
    hsv_to_rgb: (color) => (color ? toRGB(color) : null),
    hsv_to_hex: (color) => toHex(toRGB(color)),
    getNextFeaturedColor(options) {
      // The last colour is never handed out in turn.
      if (cursor >= LAST) cursor = 0;
      const color = take(options);
      cursor++;
      return color;
    },
    getRandomFeaturedColor(options) {
      // Moves a random distance from the present place, and two places further after taking, so a
      // following call in turn continues from there. The last colour can come up here.
      moveOn(Math.floor(Math.random() * TABLE.length));
      const color = take(options);
      moveOn(2);
      return color;
    },
    parseHexStrict: parseHex,
    // The mask keeps the lower six digits: "#ff112233" gives 112233.
    parseHexToRGBColor: (text) => new Color(parseHex(text.replace(/^0x/, '').replace(/^#/, '')) & 0xffffff),
  };
});
