import { fileURLToPath } from 'node:url';
import { Vector3 } from 'three';
import { beforeAll, describe, expect, test, vi } from 'vitest';
import { solidOf } from '../../tests/kernel/meshes';
import { makeTypeface } from '../../tools/fonts/typefaces';
import { createPathObject } from '../algorithms/pathObject';
import { BUILT_IN_FONTS } from '../drawing/builtInFonts';
import { DrawingFonts } from '../drawing/drawingFonts';
import type { Geometry } from '../geometry/geometry';
import '../threekv';
import { makeText } from './lettering';
import { makeTextOnPath, type TextOnPath } from './textOnPath';

const root = fileURLToPath(new URL('../..', import.meta.url));
const STYLE = { font: 'gentilis', height: 10, smoothness: 8, spacing: 1 };
const SOLID = { depth: 10, fillFront: true, fillBack: true };

beforeAll(async () => {
  vi.stubGlobal('fetch', async (address: string) => {
    const font = BUILT_IN_FONTS.find(({ file }) => address.endsWith(file));
    return font ? Response.json(await makeTypeface(root, font)) : new Response('', { status: 404 });
  });
  await DrawingFonts.init();
}, 60_000);

function boxOf(geometry: Geometry | undefined): { min: number[]; max: number[] } {
  geometry?.computeBoundingBox();
  const { min, max } = geometry?.boundingBox ?? { min: new Vector3(), max: new Vector3() };
  return { min: min.toArray(), max: max.toArray() };
}

test.each(BUILT_IN_FONTS.map(({ id }) => id))('%s gives closed solids, also where letters overlap', async (font) => {
  for (const spacing of [1, 0.5]) {
    const text = await makeText('Corvane &8', { ...STYLE, font, spacing }, SOLID);
    expect(text && solidOf(text)).toMatchObject({ closed: true, outward: true });
    const { min, max } = boxOf(text);
    expect([max[1] - min[1], min[2], max[2]].map((value) => Math.round(value * 100) / 100 + 0)).toEqual([10, -10, 0]);
  }
});

test('depth 0 is a surface, and a text without letters is nothing', async () => {
  const flat = await makeText('AB', STYLE, { ...SOLID, depth: 0 });
  expect(boxOf(flat).max[2] - boxOf(flat).min[2]).toBe(0);
  expect(await makeText('  ', STYLE, SOLID)).toBeUndefined();
});

const LINE = createPathObject([new Vector3(0, 0, 0), new Vector3(200, 0, 0)], false);
const ACROSS = createPathObject([new Vector3(0, 0, 0), new Vector3(0, 0, 200)], false);
const UP_AND_ACROSS = createPathObject([new Vector3(0, 0, 0), new Vector3(0, 100, 0), new Vector3(100, 100, 0)], false);
const USUAL: TextOnPath = {
  path: LINE,
  facing: new Vector3(0, 1, 0),
  placement: 'above',
  keepOriginalSize: false,
  rangeStart: 0,
  rangeEnd: 100,
  position: 0,
  reverse: false,
  tangent: true,
};
const makeOnPath = (changes: Partial<TextOnPath>, text = 'Corvane') =>
  makeTextOnPath(text, STYLE, SOLID, { ...USUAL, ...changes });
const rounded = ({ min, max }: ReturnType<typeof boxOf>) => [...min, ...max].map((value) => Math.round(value) + 0);

describe('text on a line of 200 reaches from one end to the other', () => {
  test.each<[string, Partial<TextOnPath>, number[]]>([
    ['flat', {}, [0, -5, -10, 200, 5, 0]],
    ['upright', { facing: new Vector3(0, 0, 1) }, [0, 0, -5, 200, 10, 5]],
    ['to the side', { facing: new Vector3(-1, 0, 0) }, [0, 0, -5, 200, 10, 5]],
    ['to the side, unturned', { facing: new Vector3(-1, 0, 0), tangent: false, path: ACROSS }, [-5, 0, 0, 5, 10, 200]],
    ['reversed', { reverse: true }, [0, -5, 0, 200, 5, 10]],
    ['in a range without length', { rangeStart: 50, rangeEnd: 50 }, [0, -5, -10, 200, 5, 0]],
    ['up a wall', { facing: new Vector3(0, 0, 1), path: UP_AND_ACROSS }, [-10, 0, -5, 100, 107, 5]],
    ['upright, below', { facing: new Vector3(0, 0, 1), placement: 'below' }, [0, -10, -5, 200, 0, 5]],
  ])('%s', async (_, changes, box) => {
    const text = await makeOnPath(changes);
    expect(rounded(boxOf(text))).toEqual(box);
    expect(text && solidOf(text)).toMatchObject({ closed: true, outward: true });
  });
});

test('on a wall, letters around a ring face the room, and stand inside or outside as it runs', async () => {
  const corners = [new Vector3(0, 0, 0), new Vector3(99, 0, 0), new Vector3(99, 99, 0), new Vector3(0, 99, 0)];
  const ring = { path: createPathObject(corners, true), facing: new Vector3(0, 0, 1) };
  const boxes = await Promise.all([false, true].map((reverse) => makeOnPath({ ...ring, reverse }, 'HHHHHHHH')));
  expect(boxes.map(boxOf).map(rounded)).toEqual([
    [0, 0, -5, 99, 99, 5],
    [-10, -10, -5, 109, 109, 5],
  ]);
});

test.each(['', '  '])('a text without letters is nothing on a path either: "%s"', async (text) => {
  expect(await makeOnPath({}, text)).toBeUndefined();
});

test('in its own size the text slides within the room that it leaves', async () => {
  const [start, end] = await Promise.all([0, 100].map((position) => makeOnPath({ keepOriginalSize: true, position })));
  expect(boxOf(start).min[0]).toBeCloseTo(0);
  expect(boxOf(end).max[0]).toBeCloseTo(200);
  expect(boxOf(end).max[0] - boxOf(end).min[0]).toBeCloseTo(boxOf(start).max[0]);
  expect(await makeOnPath({ keepOriginalSize: true, position: 100 }, 'Corvane '.repeat(20))).toBeUndefined();
});

test('several lines stand on their side of the path, and keep every letter at its end', async () => {
  const upright = { facing: new Vector3(0, 0, 1), keepOriginalSize: true, position: 100 };
  const places = (['above', 'center', 'below'] as const).map((placement) =>
    makeOnPath({ ...upright, placement }, 'HHHH\nHH'),
  );
  const boxes = (await Promise.all(places)).map(boxOf);
  expect(boxes.map(({ min, max }) => [min[1], max[1], max[0]].map((value) => Math.round(value) + 0))).toEqual([
    [0, 10, 200],
    [-5, 5, 200],
    [-10, 0, 200],
  ]);
  expect(boxes[0].max[0] - boxes[0].min[0]).toBeGreaterThan(10);
});

test.each([false, true])('around a circle the letters share one baseline; reversed: %s', async (reverse) => {
  const points = Array.from({ length: 90 }, (_, at) => {
    const angle = (at * Math.PI) / 45;
    return new Vector3(80 * Math.cos(angle), 0, 80 * Math.sin(angle));
  });
  const text = await makeOnPath({ path: createPathObject(points, true), reverse }, 'HHHHHHHH');
  const radii = Array.from({ length: text?.getVertexAmount() ?? 0 }, (_, vertex) => {
    const [x, , z] = (text as Geometry).getVertices().slice(vertex * 3, vertex * 3 + 3);
    return Math.hypot(x, z);
  });
  const [nearest, farthest] = [Math.min(...radii), Math.max(...radii)];
  expect(Math.abs(farthest - nearest - 10)).toBeLessThan(1);
  expect(Math.min(Math.abs(nearest - 80), Math.abs(farthest - 80))).toBeLessThan(1);
});

test('texts are there by name, and whole at once', async () => {
  const straight = new THREEkv.TextGeometry('AB', 'gentilis', 10, 10, 8, 1, true, true, 0, 0, 0, 90);
  expect(solidOf(straight)).toMatchObject({ closed: true, outward: true });
  expect(boxOf(straight)).toEqual(boxOf(await makeText('AB', STYLE, SOLID, [90, 0, 0])));
  const path = { initPoints: LINE.points, closedPath: false, totalDistance: 200 };
  const place = [false, 0, 100, 0, 'above', false, true, [path], 'Bottom / Top'] as const;
  const along = new THREEkv.FollowPathTextGeometry('AB', 'gentilis', 10, 10, 8, 1, true, true, ...place);
  expect(boxOf(along)).toEqual(boxOf(await makeTextOnPath('AB', STYLE, SOLID, USUAL)));
  expect(new THREEkv.TextGeometry(' ', 'gentilis', 10, 10, 8, 1, true, true).getFaceAmount()).toBe(0);
});
