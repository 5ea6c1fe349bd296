import type { Page } from 'playwright-core';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { type OpenEditor, openEditor } from '../../openEditor';
import { settle } from '../../pickingHands';

let editor: OpenEditor;
let page: Page;

beforeAll(async () => {
  editor = await openEditor();
  page = editor.page;
});
afterAll(() => editor?.close());

const rows = () => page.locator('#searchResult .mainItem:visible .result-element-name').allInnerTexts();
const focusedId = () => page.evaluate(() => document.activeElement?.id);

test('the keyboard alone finds a tool, works in its panel and leaves a lit result', async () => {
  const readTool = () => page.evaluate(() => Corvane.Services.toolsAPI.activeToolId());
  await page.locator('#viewport_area').focus();
  await page.keyboard.press('Control+f');
  await page.keyboard.type('circle');
  await expect.poll(rows).toContain('Circle');
  const circles = page.locator('#searchResult .mainItem', { hasText: 'Circle' });
  expect(await circles.locator('.result-element-group').allInnerTexts()).toEqual(['3D Sketch', 'Freehand']);
  await page.keyboard.press('Tab');
  expect(await page.locator('.top-menu-drop-container-search').count()).toBe(1);
  await page.keyboard.press('Escape');
  expect(await page.locator('.top-menu-drop-container-search').count()).toBe(0);

  await page.keyboard.press('Control+f');
  await page.keyboard.type('chamfer');
  await page.keyboard.press('Tab');
  await page.keyboard.press('Enter');
  await expect.poll(readTool).toBe('chamfer');
  await page.locator('.bevel-panel').waitFor();
  await page.keyboard.press('Tab');
  expect(
    await page.evaluate(() => document.activeElement?.closest('[data-setting]')?.matches('[data-setting=size]')),
  ).toBe(true);
});

test('a double-click on a find opens its tool, and does nothing to what lies beneath', async () => {
  await page.locator('#helpSearchFeatures').fill('wheel');
  await page.locator('#searchResult .mainItem', { hasText: 'Torus' }).dblclick();
  await expect.poll(() => page.evaluate(() => Corvane.Services.toolsAPI.activeToolId())).toBe('torus');
  await settle(page);
  // The button of the vertices lies there, and would ask how to show them.
  expect(await page.locator('.modal.in').count()).toBe(0);
  await page.evaluate(() => Corvane.Services.toolsAPI.complexTransform.cancelIfChosen());
});

test('the search finds a shape by another name, keeps it as a favourite and opens it', async () => {
  await page.locator('#viewport_area').focus();
  await page.keyboard.press('Control+f');
  await page.keyboard.type('zzzz');
  expect(await page.inputValue('#helpSearchFeatures')).toBe('zzzz');
  await expect.poll(rows).toEqual(['Nothing found']);
  await page.keyboard.press('Escape');
  expect(await page.evaluate(() => Corvane.Services.uiContext.selectedObjectsCount)).toBe(1);
  await page.locator('#helpSearchFeatures').fill('outline');
  await expect.poll(rows).toContain('Reshape');
  const list = page.locator('#searchResult');
  await list.evaluate((element) => element.scrollTo(0, 200));
  await page.locator('#helpSearchFeatures').fill('ball');
  await expect.poll(rows).toContain('Sphere');
  expect(await list.evaluate((element) => element.scrollTop)).toBe(0);
  const sphere = page.locator('#searchResult .mainItem', { hasText: 'Sphere' });
  await sphere.hover();
  expect(await page.locator('.top-menu-drop-container-search').count()).toBe(1);
  await page.locator('#helpSearchFeatures').fill('zzzz');
  await expect.poll(rows).toEqual(['Nothing found']);
  expect(await page.locator('.top-menu-drop-container-search').count()).toBe(0);
  await page.locator('#helpSearchFeatures').fill('ball');
  await sphere.locator('.favorite-star').click();
  expect(await page.evaluate(() => localStorage.getItem('toolFavorites'))).toBe('["tools:primitives:sphere"]');
  expect(await focusedId()).toBe('helpSearchFeatures');
  await sphere.click();
  await expect.poll(() => page.evaluate(() => Corvane.Services.toolsAPI.activeToolId())).toBe('sphere');
  await expect.poll(rows).toEqual([]);
});
