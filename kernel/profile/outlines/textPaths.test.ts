/*
 * Checks the outlines of text, both straight from `text` and as the edges that the text drawing
 * tool leaves after two clicks, on a plane and on round bodies. One hook first connects the
 * warning mock and a stubbed fetch, then loads the fonts; the tests share what it loaded. The mock
 * is not reset in between, so its count takes in whatever was reported before the check.
 */
import { fileURLToPath } from 'node:url';
import opentype from 'opentype.js';
import { CylinderGeometry, MathUtils } from 'three';
import { beforeAll, expect, test, vi } from 'vitest';
import { makeSoupMesh } from '../../../tests/kernel/meshes';
import { startSketch } from '../../../tests/kernel/sketching';
import { makeTypeface } from '../../../tools/fonts/typefaces';
import { connectKernel } from '../../base/hooks';
import { chainLoops } from '../../base/solids/loops';
import { BUILT_IN_FONTS } from '../../drawing/builtInFonts';
import { DrawingFonts } from '../../drawing/drawingFonts';
import { PATH_SCALE, pathArea } from './paths';
import { text } from './textPaths';

const root = fileURLToPath(new URL('../../..', import.meta.url));
const fonts = ['gentilis', 'montserrat', 'niconne'];
const reportWarning = vi.fn();
const write = (content: string, font: string, align?: string) => [
  ...text(content, 10, 100, 3, null, 0, -1, font, false, align),
];

async function makeRing() {
  // The cylinder's axis is Y until the quarter turn lays it along Z; the clicks then run across
  // its round side.
  const ring = await makeSoupMesh(new CylinderGeometry(10.494, 10.494, 30, 96).rotateX(Math.PI / 2));
  ring.updateMatrixWorld(true);
  return ring;
}

beforeAll(async () => {
  // Must come before the fonts load, or their warnings would miss the mock.
  connectKernel({ reportWarning });
  vi.stubGlobal('fetch', async (address: string) => {
    // Built-in fonts outside `fonts` get a 404, which is how the loading failures come about.
    const font = BUILT_IN_FONTS.find(({ id, file }) => fonts.includes(id) && address.endsWith(file));
    return font ? Response.json(await makeTypeface(root, font)) : new Response('', { status: 404 });
  });
  await DrawingFonts.init();
}, 60_000);

test('fonts that fail to load are reported and left out, and their ids stay taken', () => {
  expect(DrawingFonts.getFontStylesList().map(({ value }) => value)).toEqual(fonts);
  // Depends on how many built-in fonts the stub refuses, so it changes with either list.
  expect(reportWarning).toHaveBeenCalledTimes(12);
  expect([DrawingFonts.canFontBeAdded('roboto'), DrawingFonts.canFontBeRemoved('gentilis')]).toEqual([false, false]);
});

test('a text ends at its width, each outline before its holes', () => {
  const paths = write('Bob 8', 'gentilis');
  // The sign of the area tells outlines from holes: B gives Ohh, o and b give Oh, 8 gives Ohh.
  expect(paths.map((path) => (pathArea(path) > 0 ? 'O' : 'h')).join('')).toBe('OhhOhOhOhh');
  // The width of 100 times `PATH_SCALE`, 1000 units.
  expect(Math.max(...paths.flat().map(({ X }) => X))).toBe(100_000);
  expect(
    Math.min(
      ...write('Bob 8', 'gentilis', 'top')
        .flat()
        .map(({ Y }) => Y),
    ),
  ).toBe(0);
});

test('overlapping strokes are one loop, blanks are nothing, and a missing letter is a question mark', () => {
  expect(write('1', 'niconne')).toHaveLength(1);
  expect(write('  ', 'gentilis')).toEqual([]);
  // Both fall back: the unknown font to gentilis, the missing letter to its question mark.
  expect(write('中', 'a removed font')).toEqual(write('?', 'gentilis'));
  // A letter with a combining accent must draw the same as the single composed character.
  expect(write('e\u0301', 'gentilis')).toEqual(write('é', 'gentilis'));
});

test('a font of cubic curves is converted, and a letter beyond 16 bits replaces no other', () => {
  const path = new opentype.Path();
  path.moveTo(0, 0);
  path.curveTo(72, 0, 144, 72, 144, 144);
  const glyph = (name: string, unicode: number, advanceWidth: number) =>
    new opentype.Glyph({ name, unicode, advanceWidth, path });
  // Cut to 16 bits, 0x20041 would be 0x41, which is 65, the code of A.
  const glyphs = [glyph('.notdef', 0, 1), glyph('A', 65, 500), glyph('far', 0x20041, 1000)];
  const made = new opentype.Font({
    familyName: 'Own',
    styleName: 'Bold Italic',
    unitsPerEm: 1000,
    ascender: 800,
    descender: -200,
    glyphs,
  });
  const typeface = DrawingFonts.convert(opentype.parse(made.toArrayBuffer()));
  expect(typeface).toMatchObject({ familyName: 'Own', cssFontWeight: 'bold', cssFontStyle: 'italic' });
  // Lengths are divided by 0.72: 144 becomes 200, 72 becomes 100, and the advance of 500 becomes
  // 694. After b comes the end of the curve, then its two control points.
  expect(typeface.glyphs.A).toEqual({ ha: 694, x_min: 0, x_max: 200, o: 'm 0 0 b 200 200 100 0 200 100 z ' });
  expect(typeface.glyphs['\u{20041}'].ha).toBe(1389);
});

test('text of any size is drawn as closed loops', () => {
  for (const length of [10, 20, 25, 30, 36, 40, 60, 100, 200]) {
    const { click, edges, points } = startSketch('textDrawing', { text: 'Text 8', smoothness: 3 });
    click([0, 0], [length, 0]);
    const ends = edges().flat();
    // In closed loops a point is the end of exactly two edges; any other count marks a gap or a
    // branch.
    const open = points().filter((_, id) => ends.filter((end) => end === id).length !== 2);
    // The length is compared along with the points only so that a failure shows which size broke.
    expect([length, open]).toEqual([length, []]);
  }
});

test.each([
  ['a plane', 6],
  ['a ring', 8],
])('small letters on %s cover what their font does', async (place, length) => {
  const { click, drawing, edges, points, show } = startSketch('textDrawing', { text: 'In Liebe', smoothness: 3 });
  if (place === 'a ring') {
    show(await makeRing());
    drawing.setDrawOnObject(true);
  }
  click([-length / 2, 0], [length / 2, 0]);
  const corners = points();
  // The shoelace sum over X and Z gives twice the area, and edges round a hole take away. It needs
  // no order of edges, only that they keep their direction.
  const area = edges().reduce((sum, [a, b]) => sum + corners[a][0] * corners[b][2] - corners[b][0] * corners[a][2], 0);
  const letters = text('In Liebe', (length / 8) * 1.5, length, 3, null, 0, -1, 'gentilis');
  // Path units are thousandths, so an area is divided by 1000 squared.
  const own = letters.reduce((sum, path) => sum + pathArea(path), 0) / PATH_SCALE ** 2;
  expect(Math.abs(Math.abs(area / 2 / own) - 1)).toBeLessThan(0.05);
});

test('a small text on a ring keeps the few points that draw it rightly', async () => {
  const { click, drawing, points, show } = startSketch('textDrawing', { text: '14.02.27', smoothness: 3 });
  show(await makeRing());
  drawing.setDrawOnObject(true);
  drawing._font = 'montserrat';
  click([-3.33, 0], [3.33, 0]);
  expect(points()).toHaveLength(155);
});

test('across a round body, letters are closed loops of much the same width, from click to click', async () => {
  const { click, drawing, edges, points, show } = startSketch('textDrawing', { text: 'HHHH', smoothness: 3 });
  const cup = await makeSoupMesh(new CylinderGeometry(40, 40, 100, 36).rotateX(Math.PI / 2));
  cup.updateMatrixWorld(true);
  show(cup);
  drawing.setDrawOnObject(true);
  click([-19, 0], [21, 0]);
  // Angles round the Z axis, counted from Y; widths along X would shrink towards the sides of the
  // cup.
  const angles = points().map(([x, y]) => MathUtils.radToDeg(Math.atan2(x, y)));
  const [starts, ends] = [0, 1].map((end) => edges().map((edge) => edge[end]));
  const letters = chainLoops(starts, ends).map((loop) => loop.map((edge) => angles[starts[edge]]));
  const widths = letters.map((letter) => Math.max(...letter) - Math.min(...letter));
  // Four loops, as an H has no hole, and together they use as many corners as there are points.
  expect([letters.length, letters.flat().length]).toEqual([4, points().length]);
  expect(Math.max(...widths) / Math.min(...widths)).toBeLessThan(1.1);
  // The clicks lie 40 apart on a radius of 40, and such a chord spans 60 degrees. A precision of
  // -0.5 allows about 1.6 degrees, so an arc of length 40, some 57.3 degrees, would fail.
  expect(Math.max(...angles) - Math.min(...angles)).toBeCloseTo(60, -0.5);
});
