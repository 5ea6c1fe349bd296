import type { Page } from 'playwright-core';
import { afterAll, beforeAll, beforeEach, expect, test } from 'vitest';
import { countUndoSteps, listScene, undo, waitForNotice } from '../../exchangeHands';
import {
  activeTool,
  applyTool,
  panelButton,
  pressToolbarEntry,
  setSwitch,
  startAfresh,
  typeSetting,
} from '../../modellingHands';
import { type OpenEditor, openEditor } from '../../openEditor';
import { addSketches, chooseMode, clickPoint, countPicked, lookFrom, setScene } from '../../pickingHands';
import { ringSketch } from '../../sketchShapes';

let editor: OpenEditor;
let page: Page;

const start = () => pressToolbarEntry(page, 'Tools', 'bridge');
const countResults = () =>
  page.evaluate(() => Corvane.Services.bridgeToolService.currentSession()?.result?.added?.length ?? 0);
const readVertices = () =>
  page.evaluate(() => {
    const [object] = Corvane.Services.threejsService.getAllRealObjects();
    return object.geometry.isMesh() ? [...object.geometry.getVertices()] : [];
  });

/** A cube of 100 with so many rows of faces on each side; the middle ones above and below are picked. */
async function pickMiddles(rows = 3): Promise<void> {
  await setScene(page, { parameters: { widthSegment: rows, heightSegment: rows, depthSegment: rows } });
  await chooseMode(page, 'face');
  await lookFrom(page, [120, 350, 200]);
  await clickPoint(page, [0, 100, 0]);
  await lookFrom(page, [120, -250, 200]);
  await clickPoint(page, [0, 0, 0], 'Shift');
  await expect.poll(() => countPicked(page)).toMatchObject({ faces: 2 });
}

beforeAll(async () => {
  editor = await openEditor();
  page = editor.page;
});
afterAll(() => editor.close());
beforeEach(async () => {
  await startAfresh(page);
  await chooseMode(page, 'object');
  await lookFrom(page, [250, 200, 300]);
});

test('two sketches are joined into a closed solid, in either order', async () => {
  const [low, high] = [ringSketch('Low', 4, 40 / Math.SQRT2, 0), ringSketch('High', 4, 20 / Math.SQRT2, 30)];
  for (const sketches of [
    [low, high],
    [high, low],
  ]) {
    await startAfresh(page);
    await addSketches(page, ...sketches);
    await start();
    await expect.poll(countResults).toBe(1);
    await applyTool(page);
    const solid = (await listScene(page)).find(({ isMesh }) => isMesh);
    expect(solid).toMatchObject({ isClosed: true, volume: expect.closeTo(28_000, 0), selected: true });
  }
  await startAfresh(page);
  await addSketches(page, low);
  await start();
  await waitForNotice(page, 'A bridge needs two outlines');
  await panelButton(page, 'apply').click();
  expect(await activeTool(page)).toBe('bridge');
});

test.each([true, false])('a bridge between two faces of a solid is a tunnel, linear: %s', async (isLinear) => {
  await pickMiddles();
  const before = await readVertices();
  const picks = await countUndoSteps(page);
  await start();
  await setSwitch(page, 'linear', isLinear);
  await expect.poll(countResults).toBe(1);
  await applyTool(page);
  const [solid] = await listScene(page);
  expect(solid).toMatchObject({ isClosed: true, volume: expect.closeTo(888_889, -1) });
  expect(await countUndoSteps(page)).toBe(picks + 1);
  await undo(page);
  await expect.poll(readVertices).toEqual(before);
});

test('a smooth bridge between openings with unlike corners leaves no gap', async () => {
  await pickMiddles();
  await clickPoint(page, [33, 0, 0], 'Shift');
  await start();
  await setSwitch(page, 'linear', false);
  await expect.poll(countResults).toBe(1);
  await applyTool(page);
  expect(await listScene(page)).toMatchObject([{ isClosed: true }]);
});

test('a tunnel that takes the whole solid away is refused', async () => {
  await pickMiddles(1);
  await start();
  await waitForNotice(page, 'would leave nothing of the solid');
  expect(await countResults()).toBe(0);
});

test('a turned outline that no longer meets the solid is told', async () => {
  await pickMiddles();
  await start();
  await typeSetting(page, 'segment_0_rotation', 20);
  await waitForNotice(page, 'leaves a gap in the solid');
});

test('as a group the bridge is a closed part beside the untouched solid', async () => {
  await pickMiddles();
  const { length } = await readVertices();
  await start();
  await setSwitch(page, 'addAsGroup', true);
  await setSwitch(page, 'removeInnerFaces', false);
  await expect.poll(countResults).toBe(1);
  await applyTool(page);
  const [solid] = await listScene(page);
  expect(solid).toMatchObject({ isClosed: true, vertices: length / 3 + 8 });
});
