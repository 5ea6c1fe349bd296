import type { Point, Rgb } from './contracts';

/** A value that is missing writes no line. */
export function writeLines(prefix: string, values: Record<string, string | number | false | undefined>): string {
  return Object.entries(values)
    .flatMap(([key, value]) => (value === undefined || value === false ? [] : `${prefix}.${key} = ${value}\n`))
    .join('');
}

export const quoted = (value: string | number) => `"${value}"`;
export const writeColor = ({ r, g, b }: Rgb) => `${r} ${g} ${b}`;
/** From the editor's axes, where Y is up, into the renderer's, where Z is. */
export const writeTurned = ({ x, y, z }: Point) => `${x} ${-z} ${y}`;

/** The sliders of lights go by the eighth power, so that one of them spans from a candle to the sun. */
export function writeGain(gain: number, { r, g, b }: Rgb = { r: 1, g: 1, b: 1 }): string {
  const strength = gain ** 8;
  return writeColor({ r: strength * r, g: strength * g, b: strength * b });
}
