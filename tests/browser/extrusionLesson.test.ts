/*
 * Records a lesson in which the top of a cube is extruded twice within one opening of the tool,
 * and passes it to proveLesson. Enter finishes the first extrusion, and applyTool ends the second
 * after a step has been added to it.
 */
import { afterAll, beforeAll, test } from 'vitest';
import { waitUntilFree } from '../exchangeHands';
import { applyTool, panelButton, pressToolbarEntry } from '../modellingHands';
import { type OpenEditor, openEditor } from '../openEditor';
import { chooseMode, clickPoint } from '../pickingHands';
import { dropShape, proveLesson } from '../tutorialHands';

let editor: OpenEditor;

beforeAll(async () => {
  editor = await openEditor();
});
afterAll(() => editor.close());

test('a lesson of two extrusions, the second with a step', { timeout: 240_000 }, async () => {
  const { page } = editor;
  await proveLesson(page, async () => {
    await dropShape(page, 'cube');
    await chooseMode(page, 'polygon');
    await clickPoint(page, [0, 100, 0]);
    await pressToolbarEntry(page, 'Modify', 'extrusion');
    await page.locator('[data-setting="extrusionAmount"] .numeric-box input').fill('20');
    await page.keyboard.press('Enter');
    // The first extrusion has to be a stroke that the open tool can take back before the second
    // begins. The optional call covers the time when there are no tool strokes yet.
    await page.waitForFunction(() => Corvane.Services.undoRedoLogService.getToolStrokes()?.hasUndo());
    await waitUntilFree(page);
    await page.click('.extrusion-panel summary');
    await panelButton(page, 'addOption').click();
    await page.fill('.extrusion-step input[name="x"]', '10');
    await applyTool(page);
  });
});
