import type { Page } from 'playwright-core';
import { afterAll, beforeAll, test } from 'vitest';
import { openViewTool, pressToolbarEntry } from '../modellingHands';
import { type OpenEditor, openEditor } from '../openEditor';
import { clickPoint, lookFrom } from '../pickingHands';
import { dropShape, proveLesson, waitForRest } from '../tutorialHands';

let editor: OpenEditor;
let page: Page;

const choose = (name: string) => page.locator(`.tool-panel button[name="${name}"]:visible`).click();

beforeAll(async () => {
  editor = await openEditor();
  page = editor.page;
});
afterAll(() => editor.close());

test('a lesson teaches to align by boxes and edges, to snap a copy, and to type a length', async () => {
  await proveLesson(page, async () => {
    await dropShape(page, 'cube');
    await dropShape(page, 'cube', [200, 0, 100]);
    await lookFrom(page, [400, 400, 600]);
    await pressToolbarEntry(page, 'transformationMove', 'align');
    await choose('frontRight');
    await waitForRest(page);
    await pressToolbarEntry(page, 'transformationMove', 'align');
    await waitForRest(page);
    await openViewTool(page, 'Utilities', 'snap');
    await clickPoint(page, [0, 100, 0], 'Alt');
    await waitForRest(page);
    await openViewTool(page, 'Utilities', 'measurements');
    await clickPoint(page, [-49, 100, 45]);
    await clickPoint(page, [45, 100, 49]);
    await page.locator('#measurementsLabel1input').fill('130');
    await page.locator('#measurementsLabel1input').press('0');
    await page.locator('#measurementsLabel1input').press('Backspace');
    await page.locator('#measurementsLabel1input').press('Enter');
    await waitForRest(page);
  });
});
