import type { Page } from 'playwright-core';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { waitForNotice } from '../../exchangeHands';
import { dragHandle } from '../../gizmoHands';
import { flipSetting, panelButton, pressToolbarEntry, typeSetting } from '../../modellingHands';
import { type OpenEditor, openEditor } from '../../openEditor';
import { chooseMode, clickPoint, lookFrom } from '../../pickingHands';
import {
  answer,
  dropShape,
  finishRecording,
  listRecordedSteps,
  proveLesson,
  startRecording,
  waitForRest,
} from '../../tutorialHands';

let editor: OpenEditor;
let page: Page;

const start = (command: string) => pressToolbarEntry(page, 'Utilities', command);

async function apply(): Promise<void> {
  await panelButton(page, 'apply').click();
  await waitForRest(page);
}

beforeAll(async () => {
  editor = await openEditor();
  page = editor.page;
});
afterAll(() => editor.close());

test('a lesson teaches to cut a cube at a slant, to mirror a piece, and to merge and clean up both', async () => {
  await proveLesson(page, async () => {
    await dropShape(page, 'cube');
    for (const isApplied of [true, false]) {
      await start('cutWithPlane');
      await typeSetting(page, 'offset', 30);
      if (isApplied) {
        await apply();
        await page.keyboard.press('Control+z');
      } else {
        await page.click('.close-link:visible');
        await answer(page, 'Yes');
      }
      await expect.poll(() => listRecordedSteps(page)).toEqual(['dragToScene']);
      await waitForRest(page);
    }
    await start('cutWithPlane');
    await typeSetting(page, 'offset', 70);
    await typeSetting(page, 'rotateY', 20);
    await flipSetting(page, 'splitObjects');
    await flipSetting(page, 'fillCuts');
    await apply();
    await start('mirror');
    await flipSetting(page, 'createCopy');
    await panelButton(page, 'right').click();
    await typeSetting(page, 'offset', 10);
    await apply();
    await page.keyboard.press('Control+a');
    await waitForRest(page);
    await start('combineObjects');
    await panelButton(page, 'merge').click();
    await apply();
    await start('geomClean');
    await flipSetting(page, 'removeInner');
    await apply();
  });
});

test('a lesson teaches to split off a face and to turn it over', async () => {
  await proveLesson(page, async () => {
    await dropShape(page, 'cube');
    await lookFrom(page, [400, 450, 600]);
    await chooseMode(page, 'polygon');
    await clickPoint(page, [0, 100, 0]);
    await waitForRest(page);
    await start('split');
    await waitForRest(page);
    await start('flip');
    await waitForRest(page);
  });
});

test('a lesson teaches to mirror about an edge, a corner and a drawn plane', async () => {
  await proveLesson(page, async () => {
    await dropShape(page, 'cube');
    await start('mirror');
    await panelButton(page, 'line').click();
    await clickPoint(page, [0, 100, 50]);
    await waitForRest(page);
    await apply();
    await start('mirror');
    await panelButton(page, 'point').click();
    await clickPoint(page, [49, 199, 149]);
    await waitForRest(page);
    await apply();
    await start('mirror');
    await flipSetting(page, 'createCopy');
    await panelButton(page, 'mirrorDrawPlane').click();
    for (const [x, z] of [
      [-150, 0],
      [-150, 100],
      [-200, 0],
    ])
      await clickPoint(page, [x, 0, z]);
    await waitForRest(page);
    await apply();
  });
});

test('a lesson teaches to cut along a clicked plane, and to close both halves', async () => {
  await proveLesson(page, async () => {
    await dropShape(page, 'cube');
    await start('cutWithPlane');
    await page.click('.tool-panel [name="setPlaneFromPoints"]');
    for (const corner of [
      [-49, 100, 49],
      [49, 100, 49],
      [49, 2, -49],
    ] as const)
      await clickPoint(page, corner);
    await waitForRest(page);
    await flipSetting(page, 'splitObjects');
    await apply();
    await start('fill');
    await apply();
  });
});

test('a copy that was refused is no step of a lesson', async () => {
  await startRecording(page);
  await dropShape(page, 'cube');
  await chooseMode(page, 'vertex');
  await clickPoint(page, [50, 100, 50]);
  await page.keyboard.press('Control+d');
  await waitForNotice(page, 'Select faces or edges to copy them');
  await waitForRest(page);
  expect(await listRecordedSteps(page)).toEqual(['dragToScene', 'pickingModeChanged']);
  await finishRecording(page);
});

test('what is asked for while an Undo is still going on is a step of the lesson', async () => {
  await startRecording(page);
  await dropShape(page, 'cube');
  await page.keyboard.press('Control+d');
  await expect.poll(() => listRecordedSteps(page)).toEqual(['dragToScene', 'pressButton copySelected']);
  await page.keyboard.press('Control+z');
  await page.keyboard.press('Control+h');
  await expect.poll(() => listRecordedSteps(page)).toEqual(['dragToScene', 'pressButton hide']);
  await finishRecording(page);
});

test('a copy that was dragged off and undone is no step of a lesson', async () => {
  await startRecording(page);
  await dropShape(page, 'cube');
  await pressToolbarEntry(page, 'transformationMove', 'transformationMove');
  await waitForRest(page);
  const steps = await listRecordedSteps(page);
  await page.keyboard.down('Alt');
  await dragHandle(page, 'X', [150, 0, 0]);
  await page.keyboard.up('Alt');
  await expect.poll(() => listRecordedSteps(page)).toEqual([...steps, 'dragCopy move']);
  await waitForRest(page);
  await page.keyboard.press('Control+z');
  await expect.poll(() => listRecordedSteps(page)).toEqual(steps);
  await page.keyboard.press('Control+y');
  await expect.poll(() => listRecordedSteps(page)).toEqual([...steps, 'dragCopy move']);
  await finishRecording(page);
});
