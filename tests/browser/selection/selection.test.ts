import type { Page } from 'playwright-core';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { type OpenEditor, openEditor } from '../../openEditor';
import { chooseMode, countPicked, dragThrough, lookFrom, setScene, settle } from '../../pickingHands';

let editor: OpenEditor;
let page: Page;

/** Where each object is seen, and a place where nothing is. */
let places: Record<'left' | 'right' | 'nothing', [x: number, y: number]>;

const readState = () => {
  const { threejsService, undoRedoLogService } = Corvane.Services;
  const selected = threejsService.getSelectedObjects().map(({ name }) => name);
  return { selected: selected.sort().join(), undo: undoRedoLogService.getUndoCounter() };
};
const expectSelected = (selected: string, undo?: number) =>
  expect.poll(() => page.evaluate(readState)).toMatchObject({ selected, ...(undo === undefined ? {} : { undo }) });

beforeAll(async () => {
  editor = await openEditor();
  page = editor.page;
  places = await page.evaluate(async () => {
    const { threejsService, sceneCellBrowserService, undoRedoLogService, mainService, rendererService } =
      Corvane.Services;
    threejsService.deleteObjects(threejsService.getAllRealObjectUUIDs());
    const placeOf = async (name: string, x: number): Promise<[number, number]> => {
      const mesh = await sceneCellBrowserService.getPrimitives().cube?.mesh();
      if (!mesh) throw new Error('There is no cube');
      mesh.name = name;
      mesh.position.set(x, 50, 0);
      await threejsService.addToScene(mesh, { skipUndo: true, forceSceneUpdateNotification: true });
      const seen = mesh.position.clone().project(mainService.getViewport().getActiveCamera());
      const canvas = rendererService.canvas.getBoundingClientRect();
      return [canvas.left + ((seen.x + 1) / 2) * canvas.width, canvas.top + ((1 - seen.y) / 2) * canvas.height];
    };
    const found = { left: await placeOf('left', -150), right: await placeOf('right', 150) };
    await undoRedoLogService.clearUndoLogs();
    const canvas = rendererService.canvas.getBoundingClientRect();
    return { ...found, nothing: [canvas.left + 30, canvas.top + canvas.height / 2] as [number, number] };
  });
});
afterAll(() => editor?.close());

const click = (place: keyof typeof places, options: { button?: 'left' | 'right' } = {}) =>
  page.mouse.click(...places[place], options);

test('clicks select, Shift adds, empty space clears, and undo goes back through each step', async () => {
  await click('left');
  await expectSelected('left', 1);
  await page.keyboard.down('Shift');
  await click('right');
  await click('nothing');
  await page.keyboard.up('Shift');
  await expectSelected('left,right', 2);
  await click('right');
  await expectSelected('right', 3);
  await click('nothing');
  await expectSelected('', 4);
  for (const [selected, undo] of [
    ['right', 3],
    ['left,right', 2],
    ['left', 1],
    ['', 0],
  ] as const) {
    await page.keyboard.press('Control+Z');
    await expectSelected(selected, undo);
  }
});

test('Escape gives up what the hand draws or drags in, and keeps the selection', async () => {
  await click('nothing');
  await click('left');
  await expectSelected('left');
  const { undo } = await page.evaluate(readState);
  const countObjects = () => page.evaluate(() => Corvane.Services.threejsService.getAllRealObjects().length);
  await page.mouse.move(...places.nothing);
  await page.mouse.down({ button: 'right' });
  await page.mouse.move(...places.right, { steps: 3 });
  await page.keyboard.press('Escape');
  await page.mouse.up({ button: 'right' });
  await page.hover('[data-group-id="3D Shapes"]');
  await page.hover('[data-submenu-fullid$="/cube"]');
  await page.mouse.down();
  await page.mouse.move(...places.right, { steps: 5 });
  await expect.poll(countObjects).toBe(3);
  await page.keyboard.press('Escape');
  await page.mouse.up();
  await expect.poll(countObjects).toBe(2);
  await expectSelected('left', undo);
  await click('nothing');
});

test('a double-click selects like a click, two clicks take the object back', async () => {
  await page.mouse.dblclick(...places.left);
  await settle(page);
  await expectSelected('left');
  await click('left');
  await expectSelected('');
});

test('a hand that slips still clicks, a drag does not, and a locked object stays unselected', async () => {
  const press = async (place: keyof typeof places, ...ways: number[]) => {
    const [x, y] = places[place];
    await page.mouse.move(x, y);
    await page.mouse.down();
    for (const way of ways) await page.mouse.move(x + way, y);
    await page.mouse.up();
  };
  const readView = () =>
    page.evaluate(() => Corvane.Services.mainService.getViewport().getActiveCamera().position.toArray());
  const view = await readView();
  await press('left', 2);
  await expectSelected('left');
  await page.mouse.move(...places.right, { steps: 3 });
  expect(await readView()).toEqual(view);
  await press('right', 8);
  await press('right', 40, 0);
  await page.evaluate(() => {
    const { threejsService } = Corvane.Services;
    const right = threejsService.getAllRealObjects(({ name }) => name === 'right')[0];
    if (right) threejsService.setLocked(right.uuid, true);
  });
  await click('right');
  await page.locator('.toast', { hasText: /locked/i }).waitFor();
  await expectSelected('left');
  await chooseMode(page, 'face');
  await click('left');
  await click('right');
  await settle(page);
  await expectSelected('left');
  expect(await countPicked(page)).toEqual({ faces: 1 });
  await chooseMode(page, 'object');
});

test('a tap on Face leaves open what else it can pick: a finger that is lifted opens nothing again', async () => {
  await click('nothing');
  await click('left');
  await expectSelected('left');
  await page.evaluate(() => Corvane.Services.threejsService.setRenderingMode('combined'));
  await page.locator('#selectionCubePolygon').click();
  await expect.poll(() => page.locator('.selection-cube-mode').textContent()).toBe('Faces');
  await page.locator('#dropdownPolygon').click();
  await expect.poll(() => page.locator('.selection-cube-mode').textContent()).toBe('Polygons');
  await chooseMode(page, 'object');
});

const invertButtons = (isInverted: boolean) =>
  page.evaluate((isInverted) => {
    const { eventManagerService } = Corvane.Services;
    eventManagerService.inverseMouseclickBehaviorChanged(isInverted);
    return new Promise<void>((resolve) => eventManagerService.runInFrontendPipeline(resolve));
  }, isInverted);

test('with inverted buttons the right one selects', async () => {
  await invertButtons(true);
  await click('nothing', { button: 'right' });
  await expectSelected('');
  await click('left', { button: 'right' });
  await expectSelected('left');
  await invertButtons(false);
});

test('copies that are dragged off go as far as the hand, wherever it holds them', async () => {
  await setScene(page, { at: [-80, 50, 0] }, { at: [80, 50, 0] });
  await lookFrom(page, [0, 600, 0.01]);
  const way = [
    [110, 100, 30],
    [110, 100, 80],
    [110, 100, 130],
  ] as const;
  await dragThrough(page, way, { button: 'left', key: 'Alt' });
  const readPlaces = () =>
    Corvane.Services.threejsService.getSelectedObjects().map(({ position }) => position.toArray().map(Math.round));
  await expect
    .poll(() => page.evaluate(readPlaces))
    .toEqual([
      [-80, 50, 100],
      [80, 50, 100],
    ]);
});
