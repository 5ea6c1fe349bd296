import { type Shape, ShapePath } from 'three';
import type { Typeface } from './typeface';

const NUMBERS_OF_COMMAND: Readonly<Record<string, number>> = { m: 2, l: 2, q: 4, b: 6 };

function drawGlyph(outline: string, scale: number, left: number, base: number): ShapePath {
  const path = new ShapePath();
  const words = outline.split(' ');
  for (let at = 0; at < words.length; ) {
    const command = words[at++];
    const numbers = words.slice(at, at + (NUMBERS_OF_COMMAND[command] ?? 0));
    at += numbers.length;
    const [x, y, x1, y1, x2, y2] = numbers.map((word, place) => Number(word) * scale + (place % 2 ? base : left));
    if (command === 'm') path.moveTo(x, y);
    if (command === 'l') path.lineTo(x, y);
    if (command === 'q') path.quadraticCurveTo(x1, y1, x, y);
    if (command === 'b') path.bezierCurveTo(x1, y1, x2, y2, x, y);
  }
  return path;
}

/** Sets texts in one typeface. A character that it lacks shows as "?", or not at all. */
export class TypefaceFont {
  constructor(readonly data: Typeface) {}

  /** From one baseline to the next. */
  getLineHeight(size: number): number {
    const { resolution, boundingBox, underlineThickness } = this.data;
    return (boundingBox.yMax - boundingBox.yMin + underlineThickness) * (size / resolution);
  }

  /** Per character its outlines as the font draws them: they may overlap, and holes run the other way. */
  generatePaths(text: string, size = 100): ShapePath[] {
    const { glyphs, resolution } = this.data;
    const scale = size / resolution;
    const lineHeight = this.getLineHeight(size);
    // An accent can come as a character of its own behind its letter, as in file names; fonts have the two as one.
    const lines = text.normalize().split('\n');
    return lines.flatMap((line, row) => {
      let left = 0;
      return [...line].flatMap((character) => {
        const glyph = glyphs[character] ?? glyphs['?'];
        if (!glyph) return [];
        const path = drawGlyph(glyph.o, scale, left, -row * lineHeight);
        left += glyph.ha * scale;
        return path;
      });
    });
  }

  generateShapes(text: string, size?: number): Shape[] {
    return this.generatePaths(text, size).flatMap((path) => path.toShapes());
  }
}
