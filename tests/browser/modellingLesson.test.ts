/*
 * Plays the actions of two lessons as a learner would, each handed as a function to proveLesson.
 * The first builds up one scene, from a cut cone through blocks to copies, so its steps depend on
 * their order; the second needs only a sketch with a gap.
 */
import type { Page } from 'playwright-core';
import { afterAll, beforeAll, test } from 'vitest';
import { draw, openSketch } from '../drawingHands';
import { listScene, waitForNotice } from '../exchangeHands';
import { fillControl, waitForFrame } from '../learnerHands';
import { applyTool, flipSetting, panelButton, pressToolbarEntry, typeSetting } from '../modellingHands';
import { type OpenEditor, openEditor } from '../openEditor';
import { dropShape, proveLesson, waitForRest } from '../tutorialHands';

let editor: OpenEditor;
let page: Page;

beforeAll(async () => {
  editor = await openEditor();
  page = editor.page;
});
afterAll(() => editor.close());

test('a lesson teaches a difference, Magic Blocks, and copies by a macro that is edited and cleared', async () => {
  const toggleOldest = async () => {
    await waitForFrame(page);
    await page.locator('.scene-object').last().locator('.scene-object-check').click();
    await waitForRest(page);
  };
  // A locator is looked up anew at each use, so this means whichever step is last at that moment:
  // the second after one is added, the first again after removal.
  const step = page.locator('.copy-offset-step').last();
  const copy = async (amount: number) => {
    await page.fill('[name="amountOfCopies"]', String(amount));
    await panelButton(page, 'copy').click();
    await waitForNotice(page, `Copies made: ${amount}`);
    await waitForRest(page);
  };
  await proveLesson(page, async () => {
    await dropShape(page, 'cube');
    await dropShape(page, 'cone', [70, 0, 70]);
    await toggleOldest();
    await pressToolbarEntry(page, 'Boolean', 'difference');
    await flipSetting(page, 'keepSubtractedObject');
    await page.click('.boolean-objects .select-toggle');
    const [, cone] = await listScene(page);
    await page.locator('.select-row:visible', { hasText: cone.name }).click();
    await applyTool(page);
    await toggleOldest();

    await pressToolbarEntry(page, 'Tools', 'magicBlocks');
    await typeSetting(page, 'depth', 2);
    await applyTool(page);

    await pressToolbarEntry(page, 'Tools', 'copyOffsetPanel');
    await step.locator('[name="x"]').fill('-50');
    await panelButton(page, 'addOption').click();
    // Without this wait, the last step could still be the first one, and the rotation would
    // overwrite its move.
    await page.locator('.copy-offset-step').nth(1).waitFor();
    await fillControl(page, step, 'rotate');
    await step.locator('[name="y"]').fill('30');
    await copy(2);
    await step.locator('[name="remove"]').click();
    await copy(1);
    await panelButton(page, 'clear').click();
    await page.click('.modal button[name="clear"]');
    // The form is filled only once the question has left the page.
    await page.locator('.modal').waitFor({ state: 'detached' });
    await step.locator('[name="z"]').fill('-120');
    await copy(3);
  });
});

test('a lesson closes the gap of a sketch', async () => {
  await proveLesson(page, async () => {
    await openSketch(page);
    // The lines end at −10 and start again at 20, a gap of 30, which the distance of 40 below
    // covers.
    for (const [from, to] of [
      [-100, -10],
      [20, 100],
    ]) {
      await draw(page, [from, 0, 0], [to, 0, 0]);
      // Ends the line, so the next one does not join on to it and fill the gap.
      await page.keyboard.press('Escape');
      await waitForRest(page);
    }
    await pressToolbarEntry(page, 'Tools', 'magicFix');
    await typeSetting(page, 'distance', 40);
    await applyTool(page);
  });
});
