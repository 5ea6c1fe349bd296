import type { Page } from 'playwright-core';
import { afterAll, beforeAll, test } from 'vitest';
import { fillControl, rowOf } from '../../learnerHands';
import { flipSetting, openViewTool, pressToolbarEntry } from '../../modellingHands';
import { type OpenEditor, openEditor } from '../../openEditor';
import { chooseMode, clickPoint, lookFrom } from '../../pickingHands';
import {
  dropShape,
  expectSameScene,
  finishRecording,
  openLesson,
  playByHand,
  proveLesson,
  readScene,
  saveLesson,
  startRecording,
  waitForRest,
} from '../../tutorialHands';

let editor: OpenEditor;
let page: Page;

const choose = (name: string) => page.locator(`.tool-panel button[name="${name}"]:visible`).click();

beforeAll(async () => {
  editor = await openEditor();
  page = editor.page;
});
afterAll(() => editor.close());

test('a lesson teaches to align by boxes and edges, to snap a copy, to type a length, and to go on to the edges', async () => {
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
    await chooseMode(page, 'edge');
    await waitForRest(page);
  });
});

test('a lesson teaches to lay an edge along a drawn one, and to type an angle', async () => {
  await proveLesson(page, async () => {
    await dropShape(page, 'cube');
    await dropShape(page, 'cube', [170, 0, 40]);
    await pressToolbarEntry(page, 'transformationMove', 'align');
    await choose('angle');
    await choose('pickOrigin');
    await clickPoint(page, [170, 100, 90]);
    await choose('pickReference');
    await choose('draw');
    for (const point of [
      [-150, 0, 100],
      [-50, 0, 150],
    ] as const)
      await clickPoint(page, point);
    await fillControl(page, page.locator('[data-setting="swapOrigin"]'), 'centerPlus');
    await fillControl(page, page.locator('[data-setting="swapReference"]'), 'end');
    await fillControl(page, page.locator('.align-panel [data-axis="y"]').first(), 20);
    await choose('apply');
    await waitForRest(page);
    await openViewTool(page, 'Utilities', 'measurements');
    await page.click('.measurements-panel [name="angle"]');
    for (const corner of [
      [49, 100, -45],
      [-49, 100, -49],
      [-49, 100, 45],
    ] as const)
      await clickPoint(page, corner);
    await page.locator('#measurementsLabel1input').fill('');
    await page.keyboard.type('45');
    await page.keyboard.press('Enter');
    await waitForRest(page);
  });
});

test('a lesson teaches to lay a corner on a face, on a drawn plane, and to snap by another origin', async () => {
  const corner = [219, 100, 89] as const;
  await proveLesson(page, async () => {
    await dropShape(page, 'cube');
    await dropShape(page, 'cube', [170, 0, 40]);
    await pressToolbarEntry(page, 'transformationMove', 'align');
    await choose('plane');
    await choose('pickOrigin');
    await clickPoint(page, corner);
    await choose('pickReference');
    await clickPoint(page, [10, 100, 20]);
    await choose('apply');
    await waitForRest(page);
  });
  await proveLesson(page, async () => {
    await dropShape(page, 'cube');
    await dropShape(page, 'cube', [170, 0, 40]);
    await openViewTool(page, 'Utilities', 'snap');
    await choose('pickOrigin');
    await clickPoint(page, corner);
    await clickPoint(page, [49, 100, 49]);
    await waitForRest(page);
    await pressToolbarEntry(page, 'transformationMove', 'align');
    await choose('plane');
    await choose('pickOrigin');
    await clickPoint(page, [51, 100, 51]);
    await choose('pickReference');
    await choose('draw');
    for (const [x, z] of [
      [-150, 0],
      [-150, 100],
      [-200, 0],
    ])
      await clickPoint(page, [x, 0, z]);
    await choose('apply');
    await waitForRest(page);
  });
});

test('a lesson teaches to align edges one after the other, and then by the place that is lit already', async () => {
  await proveLesson(page, async () => {
    await dropShape(page, 'cube');
    await dropShape(page, 'cube', [170, 0, 40]);
    await pressToolbarEntry(page, 'transformationMove', 'align');
    await choose('angle');
    for (const { origin, reference, options } of [
      {
        origin: [170, 100, 90],
        reference: [0, 100, 49.5],
        options: { swapOrigin: 'centerPlus', swapReference: 'end' },
      },
      { origin: [-50, 100, 149.5], reference: [49.5, 100, 0], options: { swapReference: 'end' } },
    ] as const) {
      await choose('pickOrigin');
      await clickPoint(page, origin);
      await choose('pickReference');
      await clickPoint(page, reference);
      for (const [name, value] of Object.entries(options))
        await fillControl(page, page.locator(`[data-setting="${name}"]`), value);
      await choose('apply');
      await waitForRest(page);
    }
    await choose('position');
    await choose('center');
    await waitForRest(page);
  });
});

test('a lesson teaches to stand one object after the other on a surface', async () => {
  await proveLesson(page, async () => {
    await dropShape(page, 'cube');
    await dropShape(page, 'cone', [200, 0, 100]);
    await openViewTool(page, 'Utilities', 'snap');
    await flipSetting(page, 'magnet');
    await clickPoint(page, [49.9, 50, 0]);
    await waitForRest(page);
    for (const axis of ['z', 'x']) {
      await fillControl(page, page.locator(`.snap-panel [data-axis="${axis}"]`).first(), 20);
      await waitForRest(page);
    }
    await page.evaluate(() => Corvane.Services.undoRedoService.undo());
    await waitForRest(page);
    const uuids = await page.evaluate(() => Corvane.Services.threejsService.getAllRealObjectUUIDs());
    for (const uuid of uuids) await rowOf(page, uuid).getByRole('checkbox').click();
    await clickPoint(page, [0, 0, 200]);
    await waitForRest(page);
  });
});

test('what a learner types while a click is asked for changes nothing', async () => {
  await startRecording(page);
  await dropShape(page, 'cube');
  await openViewTool(page, 'Utilities', 'measurements');
  await clickPoint(page, [-49, 100, 49]);
  await clickPoint(page, [49, 100, 49]);
  await page.keyboard.type('130');
  await page.keyboard.press('Enter');
  await waitForRest(page);
  await finishRecording(page);
  const [lesson, scene] = [await saveLesson(page), await readScene(page)];
  await openLesson(page, lesson);
  await playByHand(page, 4);
  await page.keyboard.type('50');
  await playByHand(page);
  expectSameScene(await readScene(page), scene);
});
