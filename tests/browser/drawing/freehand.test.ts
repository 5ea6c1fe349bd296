import type { Page } from 'playwright-core';
import { afterAll, beforeAll, beforeEach, expect, test } from 'vitest';
import { readSketches, typeValues } from '../../drawingHands';
import { countUndoSteps, listScene, undo, waitForNotice } from '../../exchangeHands';
import { aimAt, chooseFreehandTool, chooseWay, openFreehand, readDrawing, showPlanes } from '../../freehandHands';
import { applyTool, flipSetting, panelButton, startAfresh, typeSetting } from '../../modellingHands';
import { type OpenEditor, openEditor } from '../../openEditor';
import { checkSolids, clickPoint, dragThrough, settle, type WorldPoint } from '../../pickingHands';
import { dropShape } from '../../tutorialHands';

let editor: OpenEditor;
let page: Page;

beforeAll(async () => {
  editor = await openEditor();
  page = editor.page;
});
afterAll(() => editor.close());
beforeEach(() => startAfresh(page));

const click = async (...points: readonly WorldPoint[]) => {
  for (const point of points) await clickPoint(page, point);
};
const openSection = (name: string) => page.click(`.drawing-sections button[name="${name}"]`);

/** From a first click, with the mouse still. */
async function typeShape(start: WorldPoint, ...values: readonly (string | number)[]): Promise<void> {
  await click(start);
  for (const value of values) await typeValues(page, value);
}

test.each([
  ['square', 'Bottom / Top', [0, 0, 0], [40, 0, 20], 20_000],
  ['flat', 'Back / Front', [0, 100, 0], [40, 120, 0], 12_000],
  ['rounded', 'Left / Right', [0, 100, 0], [0, 120, 40], 18_270],
] as const)('a band of 30 with %s ends on "%s"', async (style, plane, start, towards, volume) => {
  await openFreehand(page);
  await showPlanes(page, plane);
  await typeSetting(page, 'width', 20);
  await page.selectOption('select[name="cornerStyle"]', style);
  await click(start);
  await aimAt(page, towards);
  await typeValues(page, 30);
  await applyTool(page);
  const [band, ...others] = await checkSolids(page);
  expect(others).toEqual([]);
  expect(band).toMatchObject({ closed: true, outward: true });
  expect(Math.abs(band.volume / volume - 1)).toBeLessThan(0.001);
  expect((await listScene(page)).map(({ name }) => name)).toEqual([expect.stringMatching(/^drawing_/)]);
  expect(await countUndoSteps(page)).toBe(1);
  await undo(page);
  expect(await listScene(page)).toEqual([]);
});

test('the tip of a button ends with its hot key, which is no part of its name', async () => {
  await openFreehand(page);
  await page.locator('.sketch-modes').getByRole('button', { name: 'Brush', exact: true }).hover();
  await expect.poll(() => page.getByRole('tooltip').innerText()).toBe('Brush F');
});

test('a ring, with its hole filled, without a lid, and flat', async () => {
  const draw = async (settings: () => Promise<void>) => {
    await startAfresh(page);
    await openFreehand(page, 'donutDrawing');
    await typeShape([0, 0, 0], 40, 40);
    await settings();
    await applyTool(page);
    return checkSolids(page);
  };
  expect((await draw(async () => {}))[0]).toMatchObject({ closed: true, volume: 18_815 });
  const filled = await draw(async () => {
    await openSection('fill');
    await flipSetting(page, 'holes');
  });
  expect(filled[0]).toMatchObject({ closed: true, volume: 25_087 });
  const open = await draw(async () => {
    await openSection('fill');
    await flipSetting(page, 'top');
  });
  expect(open[0].closed).toBe(false);
  const sketch = await draw(async () => {
    await openSection('height');
    await typeSetting(page, 'height', 0);
  });
  expect(sketch).toEqual([]);
  expect(await readSketches(page)).toMatchObject([{ name: expect.stringMatching(/^profile_/), color: '888888' }]);
});

test('the boxes beside the pointer go and come at once with "Measurements", and forget the line that was dropped', async () => {
  await openFreehand(page, 'lineDrawing');
  await clickPoint(page, [0, 0, 0]);
  await aimAt(page, [50, 0, 0]);
  const length = page.locator('#drawinglabel1');
  for (const state of ['hidden', 'visible'] as const) {
    await flipSetting(page, 'measurements');
    await length.waitFor({ state });
  }
  expect(await length.locator('input').isEnabled()).toBe(false);
});

test('a rectangle ends at the border of the workspace, and a pattern fills it, but leaves letters whole', async () => {
  await openFreehand(page, 'rectangleDrawing');
  await typeShape([-200, 0, 0], 400, 400);
  await openSection('height');
  await typeSetting(page, 'height', 150);
  await applyTool(page);
  expect((await checkSolids(page))[0]).toMatchObject({ max: [200, 150, 350] });

  const writeLetters = async (pattern: string) => {
    await startAfresh(page);
    await openFreehand(page);
    await openSection('pattern');
    await page.click('[data-setting="patternStyle"] .select-toggle');
    await page.locator('.select-menu:visible').getByText(pattern, { exact: true }).click();
    await chooseFreehandTool(page, 'textDrawing');
    await typeShape([-100, 0, 0], 200);
    return readDrawing(page);
  };
  const letters = await writeLetters('None');
  expect(await writeLetters('Stars')).toEqual(letters);
  await chooseFreehandTool(page, 'rectangleDrawing');
  await typeShape([0, 0, 200], 200, 200);
  expect((await readDrawing(page)).paths).toBeGreaterThan(letters.paths + 4);
});

test('erasing cuts what is there, and what comes later', async () => {
  await openFreehand(page, 'rectangleDrawing');
  await typeShape([0, 0, 0], 50, 50);
  await chooseWay(page, 'Erase');
  await typeShape([100, 0, 0], 20, 20);
  expect(await readDrawing(page)).toMatchObject({ paths: 1, eraserEdges: 4 });
  await chooseFreehandTool(page, 'circleDrawing');
  expect(await page.locator('.freehand-panel button[name="Erase"]').getAttribute('class')).toContain('active');
  await chooseWay(page, 'Draw');
  await chooseFreehandTool(page, 'rectangleDrawing');
  await typeShape([90, 0, -30], 100, 100);
  await applyTool(page);
  const [{ closed, volume }] = await checkSolids(page);
  expect([closed, volume]).toEqual([true, (2500 + 10_000 - 400) * 20]);
});

test('lines make what they enclose; a single one makes nothing, and the user is told', async () => {
  await openFreehand(page, 'lineDrawing');
  await typeShape([0, 0, 0], 50);
  await page.keyboard.press('Escape');
  await panelButton(page, 'apply').click();
  await waitForNotice(page, /no closed shape/);
  expect(await listScene(page)).toEqual([]);
});

test('strokes of all kinds go back and forth, and an open line goes on from its end', async () => {
  await openFreehand(page);
  await showPlanes(page, 'Bottom / Top', 'Back / Front');
  const stops = [await readDrawing(page)];
  const note = async () => void stops.push(await readDrawing(page));
  await dragThrough(
    page,
    [
      [-100, 0, 100],
      [-60, 0, 120],
      [-20, 0, 100],
    ],
    { button: 'left' },
  );
  await note();
  await page.keyboard.press('Escape');
  await note();
  await chooseFreehandTool(page, 'circleDrawing');
  await typeShape([100, 0, 100], 20);
  await note();
  await chooseFreehandTool(page, 'lineDrawing');
  for (const point of [
    [0, 0, 60],
    [50, 0, 60],
    [50, 0, 110],
  ] as const) {
    await click(point);
    await note();
  }
  const undoOnce = async () => {
    await page.keyboard.press('Control+Z');
    await settle(page);
  };
  for (const expected of stops.slice(0, -1).toReversed()) {
    await undoOnce();
    await expect.poll(() => readDrawing(page)).toEqual(expected);
  }
  for (const expected of stops.slice(1)) {
    await page.keyboard.press('Control+Y');
    await expect.poll(() => readDrawing(page)).toEqual(expected);
  }
  await undoOnce();
  await click([50, 0, 110], [0, 0, 60]);
  await applyTool(page);
  const solids = await checkSolids(page);
  expect(solids).toHaveLength(1);
  expect(solids[0]).toMatchObject({ closed: true, outward: true });
});

test('Enter moves no points, and leaves the next undo to the drawing', async () => {
  await openFreehand(page, 'circleDrawing');
  await typeShape([0, 0, 0], 20);
  await chooseWay(page, 'Move Points');
  await page.keyboard.press('Enter');
  await page.keyboard.press('Control+Z');
  await expect.poll(() => readDrawing(page)).toMatchObject({ paths: 0 });
});

test('a drawing that begins with Enter lies on the plane that shows', async () => {
  await openFreehand(page, 'rectangleDrawing');
  await showPlanes(page, 'Back / Front');
  await page.keyboard.press('Enter');
  for (const value of [60, 40]) await typeValues(page, value);
  await applyTool(page);
  const [{ min, max }] = await checkSolids(page);
  expect(max.map((value, axis) => value - min[axis])).toEqual([60, 40, 20]);
});

test('a shape that is dropped on a plane lies exactly in it, and ends with it', async () => {
  await openFreehand(page);
  await dropShape(page, 'cube');
  await showPlanes(page, 'Back / Front');
  await dropShape(page, 'cube', [100, 30, 0]);
  await applyTool(page);
  const heights = await page.evaluate(() => {
    const { threejsService } = Corvane.Services;
    return threejsService.getAllRealObjects().map((object) => {
      const { min, max } = threejsService.getObjectsContainerBox([object]);
      return [min.y, max.y].map((height) => Math.round(height * 1000) / 1000 + 0);
    });
  });
  expect(heights).toEqual([
    [0, 20],
    [0, 80],
  ]);
});

test('a shape that is let go before its outline is there lands as one step, whatever is dragged meanwhile', async () => {
  await openFreehand(page);
  await page.evaluate(async () => {
    const { dragAndDropService, sceneCellBrowserService } = Corvane.Services;
    const makeShape = () => sceneCellBrowserService.getFromDndObjects('primitives', 'torus');
    const shapes = [await makeShape(), await makeShape()];
    const landings = shapes.map((shape) => {
      if (shape) dragAndDropService.setShape(shape, { type: 'primitives', uuid: 'torus' });
      return dragAndDropService.onMouseUp(true);
    });
    await Promise.all(landings);
  });
  await expect.poll(() => editor.consoleErrors.splice(0).join()).toContain('still being drawn');
  const dropped = await readDrawing(page);
  expect(dropped.paths).toBe(2);
  await page.keyboard.press('Control+Z');
  await expect.poll(() => readDrawing(page)).toMatchObject({ paths: 0 });
  await page.keyboard.press('Control+Y');
  await expect.poll(() => readDrawing(page)).toEqual(dropped);
});
