import type { Page } from 'playwright-core';
import { afterAll, beforeAll, test } from 'vitest';
import { flipSetting, pressToolbarEntry } from '../modellingHands';
import { type OpenEditor, openEditor } from '../openEditor';
import { clickPoint } from '../pickingHands';
import { proveLesson, waitForRest } from '../tutorialHands';

let editor: OpenEditor;
let page: Page;

beforeAll(async () => {
  editor = await openEditor();
  page = editor.page;
});
afterAll(() => editor.close());

async function apply(): Promise<void> {
  await page.click('.panel-actions .btn-main');
  await waitForRest(page);
}

test('a lesson teaches to write along the spiral that it makes, and to turn a picture into a relief', async () => {
  await proveLesson(page, async () => {
    await pressToolbarEntry(page, 'generators', 'spiralGenerator');
    await page.locator('#shape-edges input').fill('1');
    await page.locator('#shape-edges input').press('Enter');
    await apply();
    await pressToolbarEntry(page, 'generators', 'textGenerator');
    await page.fill('#lettering-text', 'Up');
    await page.click('[data-setting="mode"] [name="followPath"]');
    const start = await page.evaluate(() => {
      const [{ geometry, position, matrix }] = Corvane.Services.threejsService.getAllRealObjects();
      if (geometry.isMesh()) throw new Error('The spiral is no sketch.');
      const { a, b } = geometry.getEdges()[2];
      const [from, to] = [a, b].map((id) => geometry.getVertices()[id]);
      const { x, y, z } = position.clone().copy(from).add(to).divideScalar(2).applyMatrix4(matrix);
      return [x, y, z] as const;
    });
    await clickPoint(page, start);
    await flipSetting(page, 'keepOriginalSize');
    await apply();
    await pressToolbarEntry(page, 'generators', 'imageTo3D');
    const picture = await page.evaluate(() => {
      const canvas = Object.assign(document.createElement('canvas'), { width: 40, height: 20 });
      const context = canvas.getContext('2d');
      context?.fillRect(0, 0, 40, 10);
      return canvas.toDataURL();
    });
    const [chooser] = await Promise.all([page.waitForEvent('filechooser'), page.click('[name="selectImage"]')]);
    const buffer = Buffer.from(picture.slice(picture.indexOf(',') + 1), 'base64');
    await chooser.setFiles({ name: 'half.png', mimeType: 'image/png', buffer });
    await flipSetting(page, 'simplify');
    await apply();
  });
});
