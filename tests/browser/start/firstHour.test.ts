import type { Page } from 'playwright-core';
import { afterEach, expect, test } from 'vitest';
import { countUndoSteps, listScene, readDownload, waitUntilFree } from '../../exchangeHands';
import { isViewLaidOut } from '../../pickingHands';
import { ProjectsRun } from '../../projectsRun';

let run: ProjectsRun;
afterEach(() => run?.remove());

/** What undo has to bring back of every object. */
const readScene = (page: Page) =>
  page.evaluate(() =>
    Corvane.Services.threejsService
      .getAllRealObjects()
      .map((object) => ({
        uuid: object.uuid,
        name: object.name,
        visible: object.visible,
        place: [...object.matrixWorld.elements],
        corners: object.geometry.isMesh() ? [...object.geometry.getVertices()] : [],
        colors: 'getMaterialColors' in object ? [...object.getMaterialColors()] : [],
        slots: object.geometry.isMesh() ? [...(object.geometry.getFaceTextures() ?? [])] : [],
      }))
      .sort((one, other) => one.uuid.localeCompare(other.uuid)),
  );

/** Where the middle of an object is seen, and in which colour. */
const findMiddle = async (page: Page, name: string) => {
  await page.waitForFunction(isViewLaidOut);
  return page.evaluate((name) => {
    const { threejsService, mainService, rendererService } = Corvane.Services;
    const object = threejsService.getAllRealObjects((one) => one.name === name)[0];
    if (!object) throw new Error(`There is no ${name}.`);
    const { min, max } = threejsService.getObjectsContainerBox(object);
    const middle = min.clone().add(max).multiplyScalar(0.5).project(mainService.getViewport().getActiveCamera());
    const canvas = rendererService.canvas.getBoundingClientRect();
    return [
      canvas.left + ((middle.x + 1) / 2) * canvas.width,
      canvas.top + ((1 - middle.y) / 2) * canvas.height,
    ] as const;
  }, name);
};

async function readPixel(page: Page, [x, y]: readonly [number, number]): Promise<number[]> {
  const picture = await page.screenshot({ clip: { x, y, width: 1, height: 1 } });
  return page.evaluate(async (data) => {
    const image = await createImageBitmap(await (await fetch(`data:image/png;base64,${data}`)).blob());
    const context = new OffscreenCanvas(1, 1).getContext('2d');
    context?.drawImage(image, 0, 0);
    return [...(context?.getImageData(0, 0, 1, 1).data ?? [])].slice(0, 3);
  }, picture.toString('base64'));
}

const waitForProject = (page: Page, name: string) =>
  page.waitForFunction((name) => {
    const { sceneService, blockingService } = Corvane.Services;
    return (
      sceneService.isSceneLoaded() && sceneService.getCurrentSceneName() === name && !blockingService.getBlockState()
    );
  }, name);

const shape = (page: Page, id: string) => page.locator(`[data-submenu-fullid$="/${id}"]`);
const row = (page: Page, name: string) => page.locator('.scene-object', { has: page.getByText(name, { exact: true }) });

test('a newcomer models for an hour, takes it all back and again, and finds it the next day', async () => {
  run = await ProjectsRun.start();
  let page = await run.openWindow((page) => page.context().clearCookies());
  await page.getByText('Start without an account').click();
  await page.getByText('Create your first project').click();
  await page.keyboard.type('First hour');
  expect([await page.inputValue('#new-project-size'), await page.inputValue('#new-project-step')]).toEqual([
    '700',
    '50',
  ]);
  await page.keyboard.press('Enter');
  await waitForProject(page, 'First hour');
  expect(await readScene(page)).toEqual([]);

  const stops = [await readScene(page)];
  /** Each act is one step of the history; what the scene holds then is kept for the way back. */
  const keepStop = async (label: string) => {
    await expect.poll(() => countUndoSteps(page), { message: label }).toBe(stops.length);
    await waitUntilFree(page);
    stops.push(await readScene(page));
  };

  await page.hover('[data-group-id="3D Shapes"]');
  await shape(page, 'cylinder').hover();
  await page.mouse.down();
  await page.mouse.move(560, 520, { steps: 5 });
  await page.mouse.up();
  await keepStop('cylinder dropped');
  const [cylinder] = await listScene(page);
  expect(cylinder).toMatchObject({ vertices: 50, selected: true });
  const middle = cylinder.min.map((least, axis) => least + (cylinder.size[axis] ?? 0) / 2);
  expect(middle).toEqual([expect.closeTo(Math.round(middle[0])), 50, expect.closeTo(Math.round(middle[2]))]);

  await page.hover('[data-group-id="3D Shapes"]');
  await shape(page, 'cube').click();
  await page.fill('#shape-height input', '40');
  await page.fill('#shape-positionX input', '200');
  await page.click('.panel-actions .btn-main');
  await keepStop('cube added');
  const cube = (await listScene(page)).find(({ vertices }) => vertices === 8);
  expect(cube).toMatchObject({ size: [100, 40, 100], min: [150, 0, -50] });

  const post = await findMiddle(page, cylinder.name);
  await page.mouse.click(...post);
  await keepStop('cylinder clicked');
  await page.click('.selection-color');
  for (const [field, value] of Object.entries({ rgb_r: 229, rgb_g: 57, rgb_b: 53 })) {
    await page.fill(`[data-setting="${field}"]`, String(value));
  }
  await page.click('.color-save');
  await keepStop('cylinder coloured');
  const isRed = ([red = 0, green = 0, blue = 0]: number[]) => red > 180 && green < 80 && blue < 80;
  await expect.poll(() => readPixel(page, post)).toSatisfy(isRed);

  await row(page, cylinder.name).locator('.scene-object-name').click();
  await page.keyboard.press('Control+A');
  await page.keyboard.type('post');
  await page.keyboard.press('Enter');
  await keepStop('renamed');

  await row(page, cube?.name ?? '')
    .getByRole('checkbox')
    .click();
  await keepStop('cube ticked');
  await page.keyboard.press('Control+G');
  await keepStop('grouped');
  expect(await listScene(page)).toMatchObject([{ name: 'group_1', vertices: 58 }]);
  expect(new Set(stops.at(-1)?.[0]?.slots).size).toBe(2);

  await page.keyboard.press('Control+D');
  await keepStop('copied');
  await page.keyboard.press('Control+H');
  await keepStop('hidden');
  await page.mouse.click(...post);
  await keepStop('original clicked');
  await page.keyboard.press('Delete');
  // The answer gets the focus a moment after the question shows.
  await page.locator('.modal.in :focus').waitFor();
  await page.keyboard.press('Enter');
  await keepStop('original deleted');
  expect(await listScene(page)).toMatchObject([{ name: 'group_1 (1)' }]);

  for (const key of ['Control+Z', 'Control+Y']) {
    const way = key === 'Control+Z' ? [...stops.keys()].reverse() : [...stops.keys()];
    for (const stop of way.slice(1)) {
      await page.keyboard.press(key);
      await expect.poll(() => countUndoSteps(page)).toBe(stop);
      await waitUntilFree(page);
      expect(await readScene(page), `${key} to ${stop}`).toEqual(stops[stop]);
    }
  }

  await page.keyboard.press('Control+S');
  await page.getByText('All changes saved').waitFor();
  await run.killBrowser();
  page = await run.openWindow();
  await page.locator('.project-open', { hasText: 'First hour' }).click();
  await waitForProject(page, 'First hour');
  expect(await readScene(page)).toEqual(stops.at(-1));
  await page.keyboard.press('Control+Shift+H');
  await expect.poll(async () => (await readScene(page)).map(({ visible }) => visible)).toEqual([true]);

  const download = page.waitForEvent('download');
  await page.getByText('File', { exact: true }).click();
  await page.getByText('Export', { exact: true }).click();
  await page.locator('.format-select').selectOption('stlb');
  const file = await readDownload(await download);
  const chooser = page.waitForEvent('filechooser');
  await page.getByText('File', { exact: true }).click();
  await page.getByText('Import', { exact: true }).click();
  await (await chooser).setFiles({ name: file.name, mimeType: '', buffer: Buffer.from(file.content) });
  await expect.poll(async () => (await listScene(page)).length).toBe(2);
  await waitUntilFree(page);
  const imported = (await listScene(page)).find(({ faces }) => faces === 108);
  expect(imported).toMatchObject({ isClosed: true, min: [{}, expect.closeTo(0), {}] });
  expect(Math.abs((imported?.volume ?? 0) - 1_176_457)).toBeLessThan(10);
});
