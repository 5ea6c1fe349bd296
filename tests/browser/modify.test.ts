import type { Page } from 'playwright-core';
import { Matrix4, SphereGeometry } from 'three';
import { afterAll, beforeAll, beforeEach, expect, test } from 'vitest';
import { countUndoSteps, listScene, undo, waitForNotice } from '../exchangeHands';
import { moved, trianglesOf } from '../kernel/solids';
import {
  addSolids,
  applyTool,
  flipSetting,
  panelButton,
  pressToolbarEntry,
  startAfresh,
  typeSetting,
} from '../modellingHands';
import { type OpenEditor, openEditor } from '../openEditor';
import { checkSolids, chooseMode, clickPoint, GRID_CUBE, lookFrom, setScene, type WorldPoint } from '../pickingHands';

let editor: OpenEditor;
let page: Page;

const start = (command: string) => pressToolbarEntry(page, 'Modify', command);
const preview = () => panelButton(page, 'preview').click();
const expectSolid = (expected: object) =>
  expect.poll(() => checkSolids(page)).toMatchObject([{ closed: true, outward: true, ...expected }]);

beforeAll(async () => {
  editor = await openEditor();
  page = editor.page;
});
afterAll(() => editor.close());
beforeEach(async () => {
  await startAfresh(page);
  await setScene(page, {});
  await lookFrom(page, [250, 300, 400]);
});

test.each<['object' | 'edge' | 'polygon' | 'vertex', WorldPoint, number, string]>([
  ['object', [0, 100, 0], 945_333, '49'],
  ['edge', [0, 100, 50], 995_000, '98'],
  ['polygon', [0, 100, 0], 981_333, '49'],
  ['vertex', [50, 100, 50], 999_833, '98'],
])('a chamfer of a picked %s, and the cube again after Cancel', async (mode, point, volume, largest) => {
  if (mode !== 'object') {
    await chooseMode(page, mode);
    await clickPoint(page, point);
  }
  await start('chamfer');
  await preview();
  await expectSolid({ volume });
  const box = page.locator('[data-setting="size"] .numeric-box input');
  await expect.poll(() => box.getAttribute('max')).toBe(largest);
  await panelButton(page, 'cancel').click();
  await expectSolid({ vertices: 8, volume: 1_000_000 });
});

test('a fillet is one step, and without anything to fill it says so and stays open', async () => {
  await start('fillet');
  await typeSetting(page, 'level', 10);
  await expectSolid({ volume: 975_216 });
  await page.locator('.panel-advanced summary').last().click();
  for (const name of ['fillPolygons', 'fillEdges', 'fillCorners']) await flipSetting(page, name);
  await panelButton(page, 'apply').click();
  await waitForNotice(page, 'Fillet has no result');
  await expectSolid({ volume: 1_000_000 });
  for (const name of ['fillPolygons', 'fillEdges', 'fillCorners']) await flipSetting(page, name);
  await expectSolid({ volume: 975_216 });
  await applyTool(page);
  expect(await countUndoSteps(page)).toBe(1);
  await undo(page);
  await expectSolid({ vertices: 8, volume: 1_000_000 });
});

test('a cube is rounded, only in part where a side is picked, and not when that makes too many faces', async () => {
  await start('roundCorners');
  await preview();
  await expectSolid({ vertices: 26, faces: 24 });
  await page.click('.round-object-panel .select-toggle');
  await page.locator('.select-menu:visible').getByText('Doo Sabin').click();
  await expectSolid({ vertices: 24, faces: 26, volume: 708_333 });
  await panelButton(page, 'cancel').click();
  await expectSolid({ vertices: 8, volume: 1_000_000 });
  await chooseMode(page, 'polygon');
  await clickPoint(page, [0, 100, 0]);
  await start('roundCorners');
  await applyTool(page);
  await expectSolid({ min: [-50, 0, -50], max: [50, 100, 50] });
  await setScene(page, GRID_CUBE);
  await start('roundCorners');
  await typeSetting(page, 'smoothness', 5);
  await waitForNotice(page, 'too complex');
  await panelButton(page, 'cancel').click();
  await expectSolid({ volume: 1_000_000 });
});

test('solids are simplified together or not at all: neither a cancel nor a broken worker changes any', async () => {
  const colors = [1, 0, 0, 1, 1, 0, 0, 0, 1];
  const ball = trianglesOf(new SphereGeometry(20, 32, 16));
  const balls = [0, 1, 2].map((at) => ({
    name: `Ball ${at}`,
    ...moved(ball, new Matrix4().setPosition(at * 50, 20, 0)),
    color: colors.slice(at * 3, at * 3 + 3) as [number, number, number],
  }));
  await startAfresh(page);
  await addSolids(page, ...balls);
  const before = await listScene(page);
  const answerWorker = (body: string) =>
    page.route('**/libs/qeec/wasm', (route) => route.fulfill({ contentType: 'text/javascript', body }));

  await answerWorker('');
  await start('simplifyShape');
  await preview();
  await page.locator('.modal').getByRole('button', { name: 'Cancel' }).click();
  await waitForNotice(page, 'Simplify was cancelled');
  expect(await listScene(page)).toEqual(before);

  await answerWorker('throw new Error("Broken")');
  await preview();
  await waitForNotice(page, 'Broken');
  expect([await listScene(page), await countUndoSteps(page)]).toEqual([before, 0]);
  editor.consoleErrors.length = 0;

  await page.unrouteAll();
  await typeSetting(page, 'smoothness', 5);
  await applyTool(page);
  const after = await listScene(page);
  expect(after.map(({ faces, isClosed }) => [faces, isClosed])).toEqual(before.map(({ faces }) => [faces / 10, true]));
  await undo(page);
  await expect.poll(() => listScene(page)).toEqual(before);
});
