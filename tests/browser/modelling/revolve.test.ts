/*
 * Turns a small square into solids of revolution and checks them against volumes that can be
 * worked out by hand. The axis is set in turn by default, by dragging its handle, by typed
 * numbers, by a clicked side and by a drawn line; different ways to the same axis must give the
 * same solid. The tests share one page and one view, so a test that turns the camera or changes
 * the orientation sets it back at its end.
 */
import type { Page } from 'playwright-core';
import { afterAll, beforeAll, beforeEach, expect, test } from 'vitest';
import { countUndoSteps, listScene, undo, waitForNotice } from '../../exchangeHands';
import {
  activeTool,
  applyTool,
  findAxisHandle,
  flipSetting,
  panelButton,
  pressToolbarEntry,
  startAfresh,
  typeSetting,
} from '../../modellingHands';
import { type OpenEditor, openEditor } from '../../openEditor';
import { addSketches, clickPoint, hoverPoint, lookFrom, type WorldPoint, waitForScene } from '../../pickingHands';
import { polygonSketch } from '../../sketchShapes';

let editor: OpenEditor;
let page: Page;

/** 10 × 10, standing. */
const SQUARE: WorldPoint[] = [
  [0, 20, 0],
  [10, 20, 0],
  [10, 30, 0],
  [0, 30, 0],
];
/**
 * Sixteen segments give a circle the area 3.06147 r². With the axis 2.5 beside the square, the
 * radii are 2.5 and 12.5: 3.06147 × (156.25 − 6.25) × 10 = 4592.2.
 */
const DEFAULT_VOLUME = 4592.2;

const readSolid = async () => (await listScene(page)).find(({ isMesh }) => isMesh);
const near = (value: number) => expect.closeTo(value, 0);

async function start(points = SQUARE): Promise<void> {
  await addSketches(page, polygonSketch('Square', points));
  await pressToolbarEntry(page, 'Tools', 'revolve');
  await expect.poll(() => activeTool(page)).toBe('revolve');
}

beforeAll(async () => {
  editor = await openEditor();
  page = editor.page;
  await lookFrom(page, [60, 60, 140], [0, 25, 0]);
});
afterAll(() => editor.close());
beforeEach(() => startAfresh(page));

test('a square turned about the axis beside it becomes a ring, and one step brings the sketch back', async () => {
  await start();
  await applyTool(page);
  // Four corners times sixteen segments make 64 vertices, and four sides as many faces.
  const ring = { name: 'revolvedMesh_1', vertices: 64, faces: 64, isClosed: true, volume: near(DEFAULT_VOLUME) };
  expect(await readSolid()).toMatchObject({ ...ring, selected: true });
  expect(await countUndoSteps(page)).toBe(1);
  await undo(page);
  await expect.poll(async () => (await listScene(page)).map(({ name }) => name)).toEqual(['Square']);
});

test('seen from above, the axis follows its handle, however the hand sways', async () => {
  // The 0.01 keeps the view from pointing exactly straight down, where the upward direction would
  // vanish from the picture.
  await lookFrom(page, [0, 300, 0.01], [0, 0, 0]);
  // Lays the square flat, with y from 20 to 30 becoming z from −5 to 5.
  await start(SQUARE.map(([x, y]): WorldPoint => [x, 0, y - 25]));
  const from = await findAxisHandle(page, 0xff0000);
  await hoverPoint(page, from);
  // The handle is red at rest and yellow under the pointer. Pressing before it turns yellow could
  // miss it.
  await expect.poll(() => findAxisHandle(page, 0xffff00)).toEqual(from);
  await waitForScene(page);
  await page.mouse.down();
  // The hand also strays by 5 in z, yet the axis must move by the 20 in x.
  await hoverPoint(page, [from[0] + 20, from[1], from[2] + 5]);
  await page.mouse.up();
  expect((await findAxisHandle(page, 0xffff00))[0] - from[0]).toBeCloseTo(20, 0);
  await panelButton(page, 'cancel').click();
  await lookFrom(page, [60, 60, 140], [0, 25, 0]);
});

test('the axis moves by its handle and by typed numbers', async () => {
  await start();
  const from = await findAxisHandle(page, 0xff0000);
  // Moves the axis away from the square, whichever side it stands on, so that it never cuts
  // through. The radii grow by 10 to 12.5 and 22.5: 3.06147 × 350 × 10 = 10,715.
  const away = from[0] > 10 ? 10 : -10;
  await hoverPoint(page, from);
  await expect.poll(() => findAxisHandle(page, 0xffff00)).toEqual(from);
  await waitForScene(page);
  await page.mouse.down();
  await hoverPoint(page, [from[0] + away, from[1], from[2]]);
  await page.mouse.up();
  await applyTool(page);
  const volume = (await readSolid())?.volume ?? 0;
  // A drag lands on whole pixels, so 2 % is allowed; the typed number below has to match within
  // 0.5.
  expect(Math.abs(volume / 10_715 - 1)).toBeLessThan(0.02);

  await startAfresh(page);
  await start();
  await typeSetting(page, 'x', away);
  await applyTool(page);
  expect((await readSolid())?.volume).toBeCloseTo(10_715.1, 0);

  const setOrientation = (mode: 'XYZ' | 'XZY') =>
    page.evaluate((mode) => Corvane.Services.mainService.setOrientation(mode), mode);
  await setOrientation('XYZ');
  await startAfresh(page);
  await start();
  const upward = page.locator('.revolve-panel [data-setting="y"]:visible');
  await expect.poll(() => upward.textContent()).toContain('Z');
  await panelButton(page, 'cancel').click();
  await setOrientation('XZY');
});

test('a clicked side and a drawn line become the axis; an arc does not', async () => {
  await addSketches(page, {
    name: 'Arc',
    points: [
      [-30, 20, 0],
      [-20, 30, 0],
      [-30, 40, 0],
    ],
    arcs: [[0, 1, 2]],
  });
  // Leaves the arc out of the selection, so that only the square is revolved.
  await page.evaluate(() => Corvane.Services.threejsService.deselectAllObjects());
  await start();
  await panelButton(page, 'revolveAroundEdge').click();
  await hoverPoint(page, [-20, 30, 0]);
  await clickPoint(page, [-20, 30, 0]);
  await waitForNotice(page, 'An arc cannot be the axis');
  await hoverPoint(page, [0, 25, 0]);
  await clickPoint(page, [0, 25, 0]);
  await panelButton(page, 'revolveAroundEdge').waitFor();
  await applyTool(page);
  // With its own side as axis the square becomes a full cylinder: two rings of 16 vertices and two
  // points on the axis make 34, and 3.06147 × 10² × 10 = 3061.5.
  const solid = { vertices: 34, isClosed: true, volume: near(3061.5) };
  expect(await readSolid()).toMatchObject(solid);

  await startAfresh(page);
  await start();
  await panelButton(page, 'revolveAroundEdge').click();
  await panelButton(page, 'draw').click();
  // The first point is clicked twice on purpose: a line without length must not become the axis.
  for (const point of [SQUARE[0], SQUARE[0], SQUARE[3]]) {
    await hoverPoint(page, point);
    await clickPoint(page, point);
  }
  await panelButton(page, 'revolveAroundEdge').waitFor();
  await applyTool(page);
  expect(await readSolid()).toMatchObject(solid);
});

test('a part of a turn is closed by its ends, and Cancel leaves the sketch as it was', async () => {
  await start();
  await typeSetting(page, 'angle', 22.5);
  await applyTool(page);
  // The sixteen segments now share 22.5°, which takes 17 rows of four corners, 68 in all. The two
  // ends add four faces to the 64 around.
  expect(await readSolid()).toMatchObject({ vertices: 68, faces: 68, isClosed: true, volume: near(294.5) });

  await startAfresh(page);
  await start();
  await flipSetting(page, 'hideAll');
  await panelButton(page, 'revolveAroundEdge').click();
  await panelButton(page, 'backToSettings').click();
  await panelButton(page, 'cancel').click();
  await expect.poll(() => activeTool(page)).toBeUndefined();
  expect(await listScene(page)).toMatchObject([{ name: 'Square', selected: true }]);
  expect(
    await page.evaluate(() => Corvane.Services.threejsService.getAllRealObjects().every(({ visible }) => visible)),
  ).toBe(true);
  expect(await countUndoSteps(page)).toBe(0);
});
