export type Rgb = readonly [red: number, green: number, blue: number];

export const clamp = (value: number, low = 0, high = 1): number => Math.min(high, Math.max(low, value));
export const mix = (from: number, to: number, share: number): number => from + (to - from) * share;
export const wrap = (value: number, period = 1): number => value - Math.floor(value / period) * period;

export function smoothstep(from: number, to: number, value: number): number {
  const share = clamp((value - from) / (to - from));
  return share * share * (3 - 2 * share);
}

export const rgb = (hex: number): Rgb => [(hex >> 16) / 255, ((hex >> 8) & 255) / 255, (hex & 255) / 255];
export const shade = ([red, green, blue]: Rgb, factor: number): Rgb => [red * factor, green * factor, blue * factor];
export const blend = (from: Rgb, to: Rgb, share: number): Rgb => [
  mix(from[0], to[0], share),
  mix(from[1], to[1], share),
  mix(from[2], to[2], share),
];

/** From 0 to 1, always the same for the same three whole numbers. */
export function random(x: number, y: number, seed: number): number {
  let bits = Math.imul(x + 1, 0x27d4eb2d) ^ Math.imul(y + 1, 0x165667b1) ^ Math.imul(seed + 1, 0x9e3779b1);
  bits = Math.imul(bits ^ (bits >>> 15), 0x85ebca6b);
  bits = Math.imul(bits ^ (bits >>> 13), 0xc2b2ae35);
  return ((bits ^ (bits >>> 16)) >>> 0) / 2 ** 32;
}

/** From -1 to 1, with so many bumps across and down; it repeats with the unit square. */
export function noise(x: number, y: number, across: number, down: number, seed: number): number {
  const [column, row] = [Math.floor(x * across), Math.floor(y * down)];
  const at = (right: number, below: number) => random(wrap(column + right, across), wrap(row + below, down), seed);
  const [u, v] = [smoothstep(0, 1, x * across - column), smoothstep(0, 1, y * down - row)];
  return 2 * mix(mix(at(0, 0), at(1, 0), u), mix(at(0, 1), at(1, 1), u), v) - 1;
}

/** Noise with finer and finer noise on it. */
export function clouds(x: number, y: number, bumps: number, seed: number, octaves = 4): number {
  let sum = 0;
  for (let octave = 0; octave < octaves; octave++) {
    sum += noise(x, y, bumps << octave, bumps << octave, seed + octave) * 0.6 ** (octave + 1);
  }
  return sum;
}

export interface Cell {
  /** The distance to the cell's border, in cells; corners are rounded. */
  inside: number;
  /** From 0 to 1, the cell's own. */
  tone: number;
}

export interface CellPattern {
  count: number;
  seed: number;
  /** 0 is a regular grid. */
  scatter: number;
  /** How far every second row is shifted. */
  stagger?: number;
  rounding: number;
}

/** The cell around the nearest of scattered points; the pattern repeats with the unit square. */
export function findCell(x: number, y: number, { count, seed, scatter, stagger = 0, rounding }: CellPattern): Cell {
  const points: { dx: number; dy: number; tone: number }[] = [];
  for (let row = Math.floor(y * count) - 2; row <= Math.floor(y * count) + 2; row++) {
    for (let column = Math.floor(x * count) - 2; column <= Math.floor(x * count) + 2; column++) {
      const own = (salt: number) => random(wrap(column, count), wrap(row, count), seed + salt);
      const dx = column + 0.5 + wrap(row, 2) * stagger + (own(0) - 0.5) * scatter - x * count;
      points.push({ dx, dy: row + 0.5 + (own(1) - 0.5) * scatter - y * count, tone: own(2) });
    }
  }
  const nearest = points.reduce((one, other) =>
    one.dx ** 2 + one.dy ** 2 <= other.dx ** 2 + other.dy ** 2 ? one : other,
  );
  let closeness = 0;
  for (const { dx, dy } of points) {
    const apart = Math.sqrt((dx - nearest.dx) ** 2 + (dy - nearest.dy) ** 2);
    if (apart === 0) continue;
    const toBorder = (dx * dx + dy * dy - nearest.dx ** 2 - nearest.dy ** 2) / (2 * apart);
    closeness += Math.exp(-toBorder / rounding);
  }
  return { inside: -rounding * Math.log(closeness), tone: nearest.tone };
}
