import { afterAll, beforeAll, expect, test } from 'vitest';
import { waitUntilFree } from '../../exchangeHands';
import { applyTool, panelButton, pressToolbarEntry } from '../../modellingHands';
import { type OpenEditor, openEditor } from '../../openEditor';
import { chooseMode, clickPoint } from '../../pickingHands';
import { dropShape, listRecordedSteps, proveLesson, waitForRest } from '../../tutorialHands';

let editor: OpenEditor;

beforeAll(async () => {
  editor = await openEditor();
});
afterAll(() => editor.close());

test('a lesson of three extrusions, the last with a step, after one that was undone and a shape dragged in', {
  timeout: 240_000,
}, async () => {
  const { page } = editor;
  await proveLesson(page, async () => {
    await dropShape(page, 'cube');
    await chooseMode(page, 'polygon');
    await clickPoint(page, [0, 50, 50]);
    await pressToolbarEntry(page, 'Modify', 'extrusion');
    await applyTool(page);
    await page.keyboard.press('Control+z');
    await expect.poll(async () => (await listRecordedSteps(page)).at(-1)).toBe('regionSelection');
    await waitForRest(page);
    await clickPoint(page, [0, 50, 50]);
    await clickPoint(page, [0, 100, 0]);
    await pressToolbarEntry(page, 'Modify', 'extrusion');
    await dropShape(page, 'sphere', [-150, 0, 0]);
    for (const amount of [20, 15]) {
      await page.locator('[data-setting="extrusionAmount"] .numeric-box input').fill(String(amount));
      await page.keyboard.press('Enter');
      await panelButton(page, 'dynamicApply').click();
      const isApplied = (faces: number) =>
        Corvane.Services.threejsService.getSelectedObjects()[0].geometry.getVertexAmount() === faces;
      await page.waitForFunction(isApplied, amount === 20 ? 12 : 16);
      await waitUntilFree(page);
    }
    await page.click('.extrusion-panel summary');
    await panelButton(page, 'addOption').click();
    await page.fill('.extrusion-step input[name="x"]', '10');
    await applyTool(page);
  });
});
