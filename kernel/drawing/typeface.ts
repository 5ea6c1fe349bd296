/**
 * Turns a parsed font into the typeface that is stored as JSON, and reads such a typeface back.
 * One factor, derived from the font's units per em, scales every measure, so glyphs, ascender and
 * box stay in proportion. Each outline becomes a single string of commands and numbers, in the
 * order in which the code that draws the text takes them apart.
 */
interface TypefaceGlyph {
  /** The advance to the next letter. */
  ha: number;
  x_min: number;
  x_max: number;
  /** Commands with their points, the end point first. */
  o: string;
}

/** An outline font as the editor stores it. */
export interface Typeface {
  glyphs: Record<string, TypefaceGlyph>;
  familyName: string;
  ascender: number;
  descender: number;
  underlinePosition: number;
  underlineThickness: number;
  boundingBox: { yMin: number; xMin: number; yMax: number; xMax: number };
  resolution: number;
  original_font_information: unknown;
  cssFontWeight: 'bold' | 'normal';
  cssFontStyle: 'italic' | 'normal';
}

type Coordinates = Partial<Record<'x' | 'y' | 'x1' | 'y1' | 'x2' | 'y2', number>>;

interface ParsedGlyph {
  unicodes: readonly number[];
  advanceWidth?: number | undefined;
  xMin?: number | undefined;
  xMax?: number | undefined;
  path: { commands: readonly ({ type: string } & Coordinates)[] };
}

/** What is read of a font that the font parser gives. */
export interface ParsedFont {
  unitsPerEm?: number;
  ascender: number;
  descender: number;
  glyphs: { length: number; get(index: number): ParsedGlyph };
  tables: Record<string, Record<string, number>>;
  getEnglishName(name: string): string | undefined;
}

const DEFAULT_UNITS_PER_EM = 2048;

export const readFontNames = (font: ParsedFont): { family: string; style: string } => ({
  family: font.getEnglishName('fontFamily') ?? '',
  style: font.getEnglishName('fontSubfamily') ?? '',
});

function convertGlyph(
  { path, advanceWidth, xMin, xMax }: ParsedGlyph,
  scale: (value?: number) => number,
): TypefaceGlyph {
  // The end point comes before the control points, and the reader counts on 2, 4 or 6 numbers by
  // command. At a scale of 1, a Q to (10, 20) with its control point at (5, 0) becomes "q 10 20 5
  // 0". Only undefined is dropped, as a coordinate of 0 must stay.
  const words = path.commands.flatMap(({ type, x, y, x1, y1, x2, y2 }) => [
    type === 'C' ? 'b' : type.toLowerCase(),
    ...[x, y, x1, y1, x2, y2].filter((value) => value !== undefined).map((value) => scale(value)),
  ]);
  // Fonts of cubic curves don't state their extent.
  const xs = path.commands.flatMap(({ x }) => x ?? []);
  // The fallback extent looks at end points only. Without any, as in a space, it is 0, because
  // `Math.min` of nothing is Infinity, which JSON can't hold.
  return {
    ha: scale(advanceWidth),
    x_min: scale(xMin ?? (xs.length > 0 ? Math.min(...xs) : 0)),
    x_max: scale(xMax ?? (xs.length > 0 ? Math.max(...xs) : 0)),
    o: words.map((word) => `${word} `).join(''),
  };
}

export function convert(font: ParsedFont): Typeface {
  // At 1000 units per em the factor is about 1.389, so an advance of 500 is stored as 694. A
  // missing or zero value falls back to the default.
  const factor = 100_000 / (72 * (font.unitsPerEm || DEFAULT_UNITS_PER_EM));
  // A missing value counts as 0, and adding 0 turns the -0 that rounding -0.3 gives into 0.
  const scale = (value = 0) => Math.round(value * factor) + 0;
  const glyphs: Typeface['glyphs'] = {};
  for (let index = 0; index < font.glyphs.length; index++) {
    const glyph = font.glyphs.get(index);
    // A glyph is stored once for each of its code points, and one without any is left out.
    // Characters beyond 16 bits become one key of two units, which matches a text that is split by
    // code point.
    for (const codePoint of glyph.unicodes) glyphs[String.fromCodePoint(codePoint)] = convertGlyph(glyph, scale);
  }
  const { family, style } = readFontNames(font);
  const { post, head, name } = font.tables;
  return {
    glyphs,
    familyName: family,
    ascender: scale(font.ascender),
    descender: scale(font.descender),
    underlinePosition: scale(post.underlinePosition),
    underlineThickness: scale(post.underlineThickness),
    boundingBox: { yMin: scale(head.yMin), xMin: scale(head.xMin), yMax: scale(head.yMax), xMax: scale(head.xMax) },
    resolution: 1000,
    original_font_information: name,
    cssFontWeight: /bold/i.test(style) ? 'bold' : 'normal',
    cssFontStyle: /italic/i.test(style) ? 'italic' : 'normal',
  };
}

/** Reads a stored typeface; throws on anything that could not be drawn with. */
export function parseTypeface(json: string): Typeface {
  const typeface: Partial<Typeface> | null = JSON.parse(json);
  // `JSON.parse` may return null, hence the `?.`. Sizes are divided by the resolution, so it must
  // be above 0; a missing one becomes NaN and fails the comparison.
  const isDrawable = typeface?.glyphs && typeface.boundingBox && Number(typeface.resolution) > 0;
  if (!isDrawable) throw new Error('The text is no typeface: it lacks its glyphs, its box or its resolution.');
  return typeface as Typeface;
}
