import { afterAll, beforeAll, beforeEach, expect, test } from 'vitest';
import {
  closeSketch,
  draw,
  measureSketch,
  openSketch,
  openSketchSection,
  readSketches,
  typeValues,
} from '../drawingHands';
import { countUndoSteps, undo } from '../exchangeHands';
import { flipSetting } from '../modellingHands';
import { type OpenEditor, openEditor } from '../openEditor';
import { hoverPoint, lookFrom, setScene } from '../pickingHands';

let editor: OpenEditor;

beforeAll(async () => {
  editor = await openEditor();
});

beforeEach(async () => {
  await closeSketch(editor.page);
  await setScene(editor.page);
  await lookFrom(editor.page, [0, 600, 500], [0, 0, 0]);
});

afterAll(() => editor?.close());

test('lines snap to the grid, go on after an undo, and close on their first point', async () => {
  const { page } = editor;
  await openSketch(page);
  await openSketchSection(page, 'precision');
  await flipSetting(page, 'snapToGridVertices');
  await draw(page, [2, 0, 3], [98, 0, -2], [103, 0, 99], [1, 0, 1]);
  const closed = {
    name: 'profile_1',
    points: [
      [0, 0, 0],
      [100, 0, 0],
      [100, 0, 100],
    ],
    edges: [
      [0, 1],
      [1, 2],
      [2, 0],
    ],
  };
  expect([await countUndoSteps(page), await readSketches(page)]).toMatchObject([3, [closed]]);
  await undo(page);
  await undo(page);
  await draw(page, [100, 0, 100], [0, 0, 0]);
  expect(await readSketches(page)).toMatchObject([closed]);
  await flipSetting(page, 'snapToGridVertices');
});

test.each([
  ['the floor', 0],
  ['a plane tilted by 30 degrees', 30],
])('typed lengths and angles hold on %s while the mouse rests', async (_, tilt) => {
  const { page } = editor;
  await page.evaluate((tilt) => {
    const [floor] = Corvane.Services.drawingService.getDrawingPlanes();
    floor.setOffsetAndRotation(100, tilt, 0);
  }, tilt);
  await openSketch(page);
  const last = await hoverPlace(-100);
  await draw(page, last);
  await hoverPoint(page, await hoverPlace(-50));
  await typeValues(page, 25);
  await typeValues(page, 30, 90);
  await typeValues(page, 25, 90);
  const { lengths, angles } = await measureSketch(page);
  expect(lengths).toEqual([25, 30, 25]);
  expect(angles).toEqual([90, 90]);

  /** On the plane, at that x. */
  async function hoverPlace(x: number): Promise<[number, number, number]> {
    const y = await page.evaluate(() => Corvane.Services.drawingService.getDrawingPlanes()[0]._center.y);
    return [x, y, 0];
  }
});
