/*
 * Records a freehand drawing made of a band, a rectangle, an erased disc and a dragged corner, and
 * passes it to proveLesson. The order matters, because the disc and the drag work on outlines
 * drawn before them.
 */
import { afterAll, beforeAll, test } from 'vitest';
import { typeValues } from '../drawingHands';
import { aimAt, chooseFreehandTool, chooseWay, openFreehand } from '../freehandHands';
import { panelButton, typeSetting } from '../modellingHands';
import { type OpenEditor, openEditor } from '../openEditor';
import { clickPoint, dragThrough } from '../pickingHands';
import { proveLesson, waitForRest } from '../tutorialHands';

let editor: OpenEditor;

beforeAll(async () => {
  editor = await openEditor();
});

afterAll(() => editor?.close());

test('a band, an erased disc and a moved corner are the same from wherever the learner looks', async () => {
  const { page } = editor;
  await proveLesson(page, async () => {
    await openFreehand(page);
    await typeSetting(page, 'width', 40);
    await clickPoint(page, [-50, 0, 0]);
    // The aim is about 100.5 from the start, so the typed 120 makes a difference.
    await aimAt(page, [50, 0, 10]);
    await typeValues(page, 120);
    await page.keyboard.press('Escape');
    await waitForRest(page);
    await chooseFreehandTool(page, 'rectangleDrawing');
    for (const point of [
      [0, 0, 60],
      [60, 0, 60],
      [60, 0, 100],
    ] as const)
      await clickPoint(page, point);
    await chooseWay(page, 'Erase');
    await chooseFreehandTool(page, 'circleDrawing');
    // The disc has a radius of 10 and lies within the band, which is 40 wide and passes through
    // the origin's surroundings.
    for (const point of [
      [0, 0, 0],
      [10, 0, 0],
    ] as const)
      await clickPoint(page, point);
    await chooseWay(page, 'Move Points');
    // The drag starts exactly on the rectangle's third point, so that it catches that corner.
    await dragThrough(
      page,
      [
        [60, 0, 100],
        [90, 0, 120],
      ],
      { button: 'left' },
    );
    await waitForRest(page);
    await panelButton(page, 'apply').click();
    await waitForRest(page);
  });
});
