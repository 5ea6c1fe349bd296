import type { Page } from 'playwright-core';
import { afterAll, beforeAll, beforeEach, expect, test } from 'vitest';
import { countUndoSteps, listScene, undo, waitForNotice } from '../../exchangeHands';
import { boxSolid } from '../../kernel/solids';
import {
  activeTool,
  addSolids,
  applyTool,
  panelButton,
  pressToolbarEntry,
  setSwitch,
  startAfresh,
  type TestSolid,
  typeSetting,
} from '../../modellingHands';
import { type OpenEditor, openEditor } from '../../openEditor';
import { addSketches, clickPoint, hoverPoint, lookFrom, type Sketch, type WorldPoint } from '../../pickingHands';
import { polygonSketch } from '../../sketchShapes';

let editor: OpenEditor;
let page: Page;

const line = (name: string, from: WorldPoint, to: WorldPoint): Sketch => ({
  name,
  points: [from, to],
  edges: [[0, 1]],
});
const cube: TestSolid = { name: 'Cube', ...boxSolid([-5, 100, -5], [5, 110, 5]) };
/** Along z. */
const bar: TestSolid = { name: 'Bar', ...boxSolid([-5, 100, -50], [5, 110, 50]) };

const listNew = async (...old: string[]) => (await listScene(page)).filter(({ name }) => !old.includes(name));
const chooseMode = (mode: string) => panelButton(page, mode).click();

async function start(solids: TestSolid[], ...sketches: Sketch[]): Promise<void> {
  await addSolids(page, ...solids);
  await addSketches(page, ...sketches);
  await pressToolbarEntry(page, 'Tools', 'followPath');
  await expect.poll(() => activeTool(page)).toBe('followPath');
}

beforeAll(async () => {
  editor = await openEditor();
  page = editor.page;
  await lookFrom(page, [150, 250, 350], [50, 50, 0]);
});
afterAll(() => editor.close());
beforeEach(() => startAfresh(page));

test('copies stand along a path at a fixed spacing, and one step takes all of them back', async () => {
  await start([cube], line('Path', [0, 0, 0], [100, 0, 0]));
  await setSwitch(page, 'spacingEnabled', true);
  await typeSetting(page, 'spacing', 30);
  await applyTool(page);
  const copies = await listNew('Cube', 'Path');
  expect(copies.map(({ min }) => Math.round(min[0] + 5)).sort((a, b) => a - b)).toEqual([0, 30, 60, 90]);
  expect(copies.every(({ isClosed, volume, selected }) => isClosed && volume > 999 && selected)).toBe(true);
  expect(await countUndoSteps(page)).toBe(1);
  await undo(page);
  await expect.poll(async () => (await listNew('Cube', 'Path')).length).toBe(0);
});

test('shorter paths get fewer copies, the picked point lies on the path, and a plane is drawn once', async () => {
  const paths: Sketch = {
    name: 'Paths',
    points: [
      [0, 0, 0],
      [100, 0, 0],
      [0, 0, 60],
      [50, 0, 60],
    ],
    edges: [
      [0, 1],
      [2, 3],
    ],
  };
  await start([cube], paths);
  await setSwitch(page, 'spacingEnabled', false);
  await panelButton(page, 'setOrigin').click();
  await hoverPoint(page, [5, 100, 5]);
  await clickPoint(page, [5, 100, 5]);
  await panelButton(page, 'setOrigin').waitFor();
  await applyTool(page);
  const copies = await listNew('Cube', 'Paths');
  expect(copies.filter(({ min }) => min[2] < 30).length).toBe(10);
  expect(copies.filter(({ min }) => min[2] > 30).length).toBe(5);
  expect(copies.every(({ min }) => Math.abs(min[1]) < 1e-3)).toBe(true);

  await startAfresh(page);
  await start([cube], line('Path', [0, 0, 0], [100, 0, 0]));
  for (let round = 0; round < 2; round++) {
    await panelButton(page, 'drawPlane').click();
    for (const point of [
      [20, 0, 40],
      [60, 0, 40],
      [20, 0, 80],
    ] as const) {
      await hoverPoint(page, point);
      await clickPoint(page, point);
    }
    await panelButton(page, 'drawPlane').waitFor();
  }
  await page.click('[data-setting="direction"] .select-toggle');
  expect(await page.locator('.select-menu:visible').getByText('Custom Plane').count()).toBe(1);
  await page.keyboard.press('Escape');
});

test('copies stand straight on an upright path, whichever way rounding makes it lean', async () => {
  await start([cube], line('Path', [0, 0, 0], [2e-6, 100, 2e-6]));
  await setSwitch(page, 'spacingEnabled', false);
  await applyTool(page);
  const copies = await listNew('Cube', 'Path');
  expect(copies.map(({ size }) => size)).toEqual(copies.map(() => [10, 10, 10].map((side) => expect.closeTo(side, 5))));
});

test('more than 500 copies are refused path by path', async () => {
  const paths: Sketch = {
    name: 'Paths',
    points: [0, 50, 100].flatMap((z): WorldPoint[] => [
      [0, 0, z],
      [100, 0, z],
    ]),
    edges: [
      [0, 1],
      [2, 3],
      [4, 5],
    ],
  };
  await start([cube], paths);
  await setSwitch(page, 'spacingEnabled', false);
  await typeSetting(page, 'numberOfCopies', 250);
  await waitForNotice(page, 'more than 500 copies');
  await expect
    .poll(() => page.evaluate(() => Corvane.Services.followPathService.currentSession()?.result?.added?.length))
    .toBe(500);
  await panelButton(page, 'cancel').click();
  await expect.poll(() => activeTool(page)).toBeUndefined();
  expect(await listScene(page)).toHaveLength(2);
});

test('a solid is laid along a path, at its own length or again and again', async () => {
  await start([bar], line('Path', [0, 0, 0], [300, 0, 0]));
  await chooseMode('wrap');
  await setSwitch(page, 'keepOriginalSize', true);
  await typeSetting(page, 'position', 50);
  await applyTool(page);
  const [laid] = await listNew('Bar', 'Path');
  expect(laid).toMatchObject({ isClosed: true, volume: expect.closeTo(10_000, 0) });
  expect([laid.min[0], laid.min[0] + laid.size[0]]).toEqual([expect.closeTo(100), expect.closeTo(200)]);

  await startAfresh(page);
  await start([bar], line('Path', [0, 0, 0], [250, 0, 0]));
  await chooseMode('wrap');
  await setSwitch(page, 'keepOriginalSize', false);
  await setSwitch(page, 'repeat', true);
  await applyTool(page);
  const row = (await listNew('Bar', 'Path')).sort((one, other) => one.min[0] - other.min[0]);
  expect(row.map(({ volume, isClosed }) => [Math.round(volume), isClosed])).toEqual([
    [10_000, true],
    [10_000, true],
    [5000, true],
  ]);
});

test('a solid without points between its ends tells why it does not bend with the path', async () => {
  const ring = polygonSketch('Ring', [
    [0, 0, 0],
    [60, 0, 0],
    [60, 0, 60],
    [0, 0, 60],
  ]);
  await start([bar], ring);
  await chooseMode('wrap');
  await setSwitch(page, 'keepOriginalSize', false);
  await setSwitch(page, 'repeat', false);
  await waitForNotice(page, 'too few points');
});

test('a sketch is swept along another into solids, one for each path or one in all', async () => {
  const section = polygonSketch('Section', [
    [0, 0, 100],
    [8, 0, 100],
    [8, 8, 100],
    [0, 8, 100],
  ]);
  const paths: Sketch = {
    name: 'Paths',
    points: [
      [38, 20, 0],
      [68, 20, 0],
      [68, 60, 0],
      [38, 60, 0],
      [0, 0, 50],
      [100, 0, 50],
    ],
    edges: [
      [0, 1],
      [1, 2],
      [2, 3],
      [4, 5],
    ],
  };
  await start([], section, paths);
  await chooseMode('extrude');
  await applyTool(page);
  const swept = await listNew('Section', 'Paths');
  expect(swept.map(({ volume, isClosed }) => [Math.round(volume), isClosed]).sort()).toEqual([
    [6400, true],
    [6400, true],
  ]);

  await startAfresh(page);
  await start([], section, paths);
  await chooseMode('extrude');
  await setSwitch(page, 'mergeAllObjects', true);
  await applyTool(page);
  expect(await listNew('Section', 'Paths')).toMatchObject([{ volume: expect.closeTo(12_800, 0), isClosed: true }]);
});

test('copies that would reach below the floor are lifted together, in the preview already', async () => {
  const centres = () =>
    page.evaluate(() => {
      const { followPathService, threejsService } = Corvane.Services;
      const shown = followPathService.currentSession()?.result?.added ?? threejsService.getSelectedObjects();
      return shown.map(({ position }) => Math.round(position.y));
    });
  await start([cube], line('Path', [0, 0, 0], [100, 80, 0]));
  await setSwitch(page, 'spacingEnabled', false);
  await setSwitch(page, 'tangent', false);
  await typeSetting(page, 'numberOfCopies', 5);
  await expect.poll(centres).toEqual([5, 25, 45, 65, 85]);
  await applyTool(page);
  expect(await centres()).toEqual([5, 25, 45, 65, 85]);
});

test('a section with a line across its outline is named before it is swept', async () => {
  const corners = polygonSketch('Section', [
    [0, 100, 0],
    [10, 100, 0],
    [10, 100, 10],
    [0, 100, 10],
  ]);
  await start([], { ...corners, edges: [...(corners.edges ?? []), [0, 2]] }, line('Path', [0, 0, 0], [0, 80, 0]));
  await chooseMode('extrude');
  await waitForNotice(page, 'Lines across an outline');
});
