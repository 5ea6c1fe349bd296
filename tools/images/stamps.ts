import { MathUtils } from 'three';
import type { Picture } from './pictures';

const SIZE = 512;

MathUtils.seededRandom(1);
const between = (low: number, high: number) => Math.round((low + MathUtils.seededRandom() * (high - low)) * 10) / 10;
const repeat = (count: number, draw: (index: number) => string) =>
  Array.from({ length: count }, (_, index) => draw(index)).join('');

/** Lies over a pattern, so that a stamp leaves no step at its border. */
const FADE = `<radialGradient id="fade"><stop offset="0.45" stop-opacity="0"/><stop offset="0.75" stop-opacity="0.6"/><stop offset="0.98"/></radialGradient>
  <rect width="${SIZE}" height="${SIZE}" fill="url(#fade)"/>`;

function stamp(name: string, blur: number, pattern: string, cover = ''): Picture {
  const filter = `<filter id="soft" filterUnits="userSpaceOnUse" x="0" y="0" width="${SIZE}" height="${SIZE}" color-interpolation-filters="sRGB"><feGaussianBlur stdDeviation="${blur}"/></filter>`;
  const content = `${filter}<rect width="${SIZE}" height="${SIZE}"/><g filter="url(#soft)">${pattern}</g>${cover}`;
  const svg = `<svg xmlns="http://www.w3.org/2000/svg" width="${SIZE}" height="${SIZE}">${content}</svg>`;
  return { file: `alphas/${name}.jpg`, width: SIZE, height: SIZE, svg };
}

function fineLines(angle: number): string {
  const line = (row: number) => {
    const y = () => row * 46 - 110 + between(-14, 14);
    return `<path d="M-110 ${y()} Q40 ${y()} 160 ${y()} T400 ${y()} T640 ${y()}" stroke-width="${between(3, 7)}"/>`;
  };
  return `<g fill="none" stroke="#555" transform="rotate(${angle} 256 256)">${repeat(17, line)}</g>`;
}

const pore = () => `<circle cx="${between(0, SIZE)}" cy="${between(0, SIZE)}" r="${between(4, 9)}" fill="#222"/>`;

/** A ridge that swells and runs out; the picture's top points along the stroke. */
function fold(column: number): string {
  const x = 28 + column * 57;
  const [top, bottom, bend, width] = [between(-40, 110), between(400, 550), between(-26, 26), between(17, 27)];
  const [start, end] = [`${x + between(-12, 12)} ${top}`, `${x + between(-12, 12)} ${bottom}`];
  const outline = `M${start} C${x + bend + width} 190 ${x - bend + width} 330 ${end} C${x - bend - width} 330 ${x + bend - width} 190 ${start}`;
  return `<path d="${outline}" fill="#fff" fill-opacity="${between(0.7, 1)}"/>`;
}

export const STAMPS: readonly Picture[] = [
  stamp('square', 11, '<rect x="40" y="40" width="432" height="432" fill="#fff"/>'),
  stamp(
    'skin',
    2.5,
    `<rect width="${SIZE}" height="${SIZE}" fill="#e6e6e6"/>${fineLines(35)}${fineLines(-48)}${repeat(150, pore)}`,
    FADE,
  ),
  stamp('wrinkles', 7, repeat(9, fold), FADE),
];
