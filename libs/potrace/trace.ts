import { type Pixels, readBitmap } from './bitmap';
import { type TraceSettings, TURN_POLICIES } from './messages';

/** The engine, which is loaded from its own file. */
export type Tracer = (pixels: Pixels, options: Record<string, number | boolean>) => Promise<string>;

/** The engine writes its points in tenths of a pixel. */
const ENGINE_UNIT = 10;

/** Lays the picture on white and leaves only black, for what is traced, and white. */
function separate({ data }: Pixels, { blacklevel, invert }: TraceSettings): void {
  for (let at = 0; at < data.length; at += 4) {
    const opacity = data[at + 3] / 255;
    const brightness = ((data[at] + data[at + 1] + data[at + 2]) / 765) * opacity + 1 - opacity;
    const isDark = brightness <= blacklevel;
    data.fill(isDark === Boolean(invert) ? 255 : 0, at, at + 3);
    data[at + 3] = 255;
  }
}

/** Rounds the points themselves: the steps between them, which the engine writes, would add up their errors. */
function roundOutline(outline: string, step: number): string {
  const current = [0, 0];
  const start = [0, 0];
  return outline.replace(/([Mmlcz])([^Mmlcz]*)/g, (_, command: string, list: string) => {
    if (command === 'z') {
      current.splice(0, 2, ...start);
      return 'z ';
    }
    const perSegment = command === 'c' ? 6 : 2;
    const points = list
      .trim()
      .split(/\s+/)
      .map((word, place) => {
        const value = Number(word) + (command === 'M' ? 0 : current[place % 2]);
        if (place % perSegment >= perSegment - 2) current[place % 2] = value;
        return Number((Math.round(value / step) * step).toFixed(3));
      });
    if (command === 'M' || command === 'm') start.splice(0, 2, ...current);
    return `${command.toUpperCase()}${points.join(' ')} `;
  });
}

/** The outlines of a bitmap's dark parts, as an SVG document. */
export async function trace(bitmap: ArrayBuffer, settings: TraceSettings, tracer: Tracer): Promise<string> {
  const { turdsize, alphamax, opttolerance, unit } = settings;
  const turnpolicy = TURN_POLICIES.indexOf(settings.turnpolicy);
  if (turnpolicy < 0)
    throw new Error(`The turn policy "${settings.turnpolicy}" is none of ${TURN_POLICIES.join(', ')}.`);
  const pixels = readBitmap(bitmap);
  separate(pixels, settings);
  const opticurve = settings.longcurve ? 0 : 1;
  const svg = await tracer(pixels, { extractcolors: false, turdsize, turnpolicy, alphamax, opticurve, opttolerance });
  if (!(unit > 0 && unit < ENGINE_UNIT)) return svg;
  return svg.replace(/ d="([^"]*)"/g, (_, outline: string) => ` d="${roundOutline(outline, ENGINE_UNIT / unit)}"`);
}
