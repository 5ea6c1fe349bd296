import { Matrix3 } from 'three';

/** Where the numbers of an element stand, and what its percentages are shares of. */
export interface Place {
  matrix: Matrix3;
  width: number;
  height: number;
}

const NUMBER = /[+-]?(?:\d+\.?\d*|\.\d+)(?:e[+-]?\d+)?/gi;
const INCH = 25.4;
const MILLIMETRES = new Map([
  ['mm', 1],
  ['cm', 10],
  ['in', INCH],
  ['pt', INCH / 72],
  ['pc', INCH / 6],
]);
export const PIXELS_PER_INCH = 96;

/** Small files leave out the separator wherever a sign or a second point begins a number. */
export const readNumbers = (text: string | null): number[] => (text?.match(NUMBER) ?? []).map(Number);

const makeMatrix = (a: number, b: number, c: number, d: number, e: number, f: number) =>
  new Matrix3(a, c, e, b, d, f, 0, 0, 1);

function readStep(kind: string, numbers: readonly number[]): Matrix3 {
  const [a = 0, b = 0, c = 0, d = 0, e = 0, f = 0] = numbers;
  const angle = (a * Math.PI) / 180;
  const [sine, cosine] = [Math.sin(angle), Math.cos(angle)];
  if (kind === 'matrix' && numbers.length === 6) return makeMatrix(a, b, c, d, e, f);
  if (kind === 'translate') return makeMatrix(1, 0, 0, 1, a, b);
  if (kind === 'scale' && numbers.length > 0) return makeMatrix(a, 0, 0, numbers[1] ?? a, 0, 0);
  if (kind === 'rotate')
    return makeMatrix(cosine, sine, -sine, cosine, b - b * cosine + c * sine, c - b * sine - c * cosine);
  if (kind === 'skewX') return makeMatrix(1, 0, Math.tan(angle), 1, 0, 0);
  if (kind === 'skewY') return makeMatrix(1, Math.tan(angle), 0, 1, 0, 0);
  return new Matrix3();
}

function readTransform(element: Element): Matrix3 {
  const whole = new Matrix3();
  for (const step of (element.getAttribute('transform') ?? '').split(')')) {
    const [kind, numbers] = step.split('(');
    whole.multiply(readStep(kind.replace(',', '').trim(), readNumbers(numbers ?? '')));
  }
  return whole;
}

function findWhole(name: string, { width, height }: Place): number | undefined {
  if (name === 'r') return Math.hypot(width, height) / Math.SQRT2;
  if (/^(c?x|x[12]|rx|width)$/.test(name)) return width;
  return /^(c?y|y[12]|ry|height)$/.test(name) ? height : undefined;
}

/** A percentage in the element's own numbers; other values stay as they are written. */
export function resolveShare(name: string, value: string, place: Place): string {
  const whole = value.trim().endsWith('%') ? findWhole(name, place) : undefined;
  return whole === undefined ? value : String((Number.parseFloat(value) / 100) * whole);
}

/** A drawing that states its size in a unit of length gets it; in others one is a millimetre. */
export function placeDrawing(root: Element): Place {
  const box = readNumbers(root.getAttribute('viewBox')).slice(2);
  const sides = ['width', 'height'].map((name, side) => {
    const text = root.getAttribute(name)?.trim() ?? '';
    const stated = Number.parseFloat(text) * (MILLIMETRES.get(text.slice(-2)) ?? 0);
    const whole = box[side] || (stated / INCH) * PIXELS_PER_INCH || Number.parseFloat(text) || 0;
    return { whole, scale: stated / whole || Infinity };
  });
  const [{ whole: width }, { whole: height }] = sides;
  const least = Math.min(...sides.map(({ scale }) => scale));
  const scale = Number.isFinite(least) ? least : 1;
  return { matrix: makeMatrix(scale, 0, 0, scale, 0, 0).multiply(readTransform(root)), width, height };
}

/** Brings what counts in numbers of its own into the middle of its area. */
function fitContent(element: Element, area: Place): Place {
  const [left, top, width, height] = readNumbers(element.getAttribute('viewBox'));
  if (!(width > 0 && height > 0)) return area;
  const [across, down] = [area.width / width, area.height / height];
  const isStretched = element.getAttribute('preserveAspectRatio')?.trim() === 'none';
  const [scaleX, scaleY] = isStretched ? [across, down] : [Math.min(across, down), Math.min(across, down)];
  const x = (area.width - width * scaleX) / 2 - left * scaleX;
  const y = (area.height - height * scaleY) / 2 - top * scaleY;
  return { matrix: area.matrix.clone().multiply(makeMatrix(scaleX, 0, 0, scaleY, x, y)), width, height };
}

/** The place of an element, and of what it holds or uses. */
export function placeWithin(around: Place, element: Element): Place {
  const kind = element.nodeName;
  const place = { ...around, matrix: around.matrix.clone().multiply(readTransform(element)) };
  const read = (name: string) => Number.parseFloat(resolveShare(name, element.getAttribute(name) ?? '', around)) || 0;
  if (kind === 'use' || kind === 'svg') {
    place.matrix.multiply(makeMatrix(1, 0, 0, 1, read('x'), read('y')));
    place.width = read('width') || around.width;
    place.height = read('height') || around.height;
  }
  return kind === 'svg' || kind === 'symbol' ? fitContent(element, place) : place;
}
