import type { Page } from 'playwright-core';
import { afterAll, beforeAll, test } from 'vitest';
import { draw, openSketch } from '../../drawingHands';
import { fillControl } from '../../learnerHands';
import { applyTool, flipSetting, pressToolbarEntry, waitForToolbar } from '../../modellingHands';
import { type OpenEditor, openEditor } from '../../openEditor';
import { clickPoint } from '../../pickingHands';
import { proveLesson, waitForRest } from '../../tutorialHands';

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

async function openPicture(): Promise<void> {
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
}

test('a lesson teaches to write along the spiral that it makes, and to turn a picture into a relief and a cut-out', async () => {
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
    await openPicture();
    await flipSetting(page, 'simplify');
    await apply();
    await openPicture();
    await page.click('[data-setting="mode"] [name="shape"]');
    await apply();
  });
});

test('a lesson teaches a loft of two circles, and to write beside it on a drawn plane', async () => {
  const closePanel = async () => {
    await page.click('.close-link:visible');
    await waitForRest(page);
  };
  const press = async (keys: string) => {
    await page.keyboard.press(keys);
    await waitForRest(page);
  };
  await proveLesson(page, async () => {
    await openSketch(page, 'circleDrawing');
    await draw(page, [0, 0, 0], [40, 0, 0]);
    await waitForRest(page);
    await closePanel();
    await press('Control+d');
    await waitForToolbar(page);
    await page.click('[data-group-id="transformationMove"] .tool-button');
    await waitForRest(page);
    await fillControl(page, page.locator('.transformation-panel .axis-input[data-axis="y"]:visible'), 100);
    await waitForRest(page);
    await closePanel();
    await press('Control+a');
    await pressToolbarEntry(page, 'Tools', 'loft');
    await page.click('.modal [name="convert"]');
    await waitForRest(page);
    await applyTool(page);
    await press('Control+Shift+a');
    await openSketch(page);
    await draw(page, [-150, 0, -50], [-50, 0, 50]);
    await press('Escape');
    await closePanel();
    await pressToolbarEntry(page, 'generators', 'textGenerator');
    await page.fill('#lettering-text', 'Up');
    await page.click('[data-setting="mode"] [name="followPath"]');
    await clickPoint(page, [-100, 0, 0]);
    await waitForRest(page);
    await page.click('[data-button-id="textGeneratorDrawPlane"]');
    await draw(page, [150, 0, 50], [150, 0, -50], [100, 0, 0]);
    await waitForRest(page);
    await apply();
  });
});
