import { afterAll, beforeAll, expect, test } from 'vitest';
import { chooseSketchMode, draw, openSketch, typeValues } from '../drawingHands';
import { countUndoSteps, undo } from '../exchangeHands';
import { fillControl } from '../learnerHands';
import { type OpenEditor, openEditor } from '../openEditor';
import { hoverPoint } from '../pickingHands';
import { proveLesson, waitForRest } from '../tutorialHands';

let editor: OpenEditor;

beforeAll(async () => {
  editor = await openEditor();
});

afterAll(() => editor?.close());

test('a typed line and an arc are the same from wherever the learner looks', async () => {
  const { page } = editor;
  await proveLesson(page, async () => {
    await openSketch(page);
    await draw(page, [-100, 0, 0]);
    await hoverPoint(page, [-50, 0, 20]);
    await typeValues(page, 60);
    await draw(page, [20, 0, 80]);
    await page.keyboard.press('Escape');
    await waitForRest(page);
    const edges = page.locator('[data-setting="edges"]');
    const steps = await countUndoSteps(page);
    await fillControl(page, edges, 3);
    await expect.poll(() => countUndoSteps(page)).toBe(steps + 1);
    await undo(page);
    await expect.poll(() => edges.locator('.numeric-box input').inputValue()).toMatch(/^1(\.0+)?$/);
    await waitForRest(page);
    await fillControl(page, edges, 2);
    await draw(page, [-100, 0, 100], [0, 0, 100]);
    await page.keyboard.press('Escape');
    await waitForRest(page);
    await chooseSketchMode(page, 'arcDrawing');
    await draw(page, [50, 0, -50], [90, 0, -50], [50, 0, -10]);
  });
});
