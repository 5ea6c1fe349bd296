import { expect, test } from 'vitest';
import { dragOfLayout } from '../../learnerHands';
import { choose, endMaterialTool } from '../../materialHands';
import { flipSetting, waitForToolbar } from '../../modellingHands';
import { openEditor } from '../../openEditor';
import { clickPoint, lookFrom } from '../../pickingHands';
import {
  dropShape,
  expectNothingMarked,
  expectSameScene,
  finishRecording,
  openLesson,
  playByHand,
  playByNextStep,
  readActiveStep,
  readScene,
  saveLesson,
  startRecording,
} from '../../tutorialHands';
import { dragOnLayout, pressUvButton, readFaceUVs, waitForLayout } from '../../uvHands';

test('a lesson teaches to unwrap and to edit the layout, and a wrong drop springs back', async () => {
  const editor = await openEditor();
  const { page } = editor;
  try {
    await startRecording(page);
    await dropShape(page, 'cube');
    await waitForToolbar(page);
    await page.click('[data-group-id="material"] button');
    await choose(page, 'settings', 'UV');
    await page.click('.material-panel button[name="unwrapping"]');
    await page.click('.material-panel button[name="manual"]');
    await pressUvButton(page, 'addSeams');
    await flipSetting(page, 'loopFinding');
    await lookFrom(page, [300, 400, 500]);
    await clickPoint(page, [0, 99, 50]);
    await pressUvButton(page, 'finalizeSeamsAdding');
    await pressUvButton(page, 'unwrap');
    await waitForLayout(page);
    await pressUvButton(page, 'selectParts');
    await clickPoint(page, [50, 0, 100]);
    await pressUvButton(page, 'splitSelectedParts');
    await pressUvButton(page, 'autoRotate');
    await clickPoint(page, [0, 0, 142]);
    await dragOnLayout(page, [0, 0], [20, 20], [40, 30]);
    await page.click('.material-panel button[name="texture"]');
    await dragOnLayout(page, [150, -150], [140, -130], [120, -120]);
    await endMaterialTool(page, 'apply');
    await finishRecording(page);
    const [lesson, scene] = [await saveLesson(page), await readScene(page)];

    await openLesson(page, lesson);
    await playByNextStep(page);
    expectSameScene(await readScene(page), scene);

    await openLesson(page, lesson);
    await lookFrom(page, [-500, 500, 450]);
    const isAtDrag = async () => (await readActiveStep(page))?.data.type === 'dragDetail';
    while (!(await isAtDrag())) await playByHand(page, ((await readActiveStep(page))?.currentStep ?? 0) + 2);
    const before = await readFaceUVs(page);
    const step = (await readActiveStep(page))?.data;
    if (step) await dragOfLayout(page, step.stepData as Parameters<typeof dragOfLayout>[1], [-80, 0, 90]);
    expect([await isAtDrag(), await readFaceUVs(page)]).toEqual([true, before]);
    await playByHand(page);
    expectSameScene(await readScene(page), scene);
    await expectNothingMarked(page);
  } finally {
    await editor.close();
  }
});
