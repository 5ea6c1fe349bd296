import { afterAll, beforeAll, expect, test } from 'vitest';
import { draw, typeValues } from '../../drawingHands';
import { aimAt, chooseFreehandTool, chooseWay, openFreehand, readDrawing } from '../../freehandHands';
import { flipSetting, panelButton, pressToolbarEntry, typeSetting } from '../../modellingHands';
import { type OpenEditor, openEditor } from '../../openEditor';
import { clickPoint, dragThrough, type WorldPoint } from '../../pickingHands';
import {
  dropShape,
  finishRecording,
  listRecordedSteps,
  proveLesson,
  startRecording,
  waitForRest,
} from '../../tutorialHands';

let editor: OpenEditor;

beforeAll(async () => {
  editor = await openEditor();
});

afterAll(() => editor?.close());

test('a band, an erased disc and a moved corner are the same from wherever the learner looks', async () => {
  const { page } = editor;
  await proveLesson(page, async () => {
    await openFreehand(page);
    await typeSetting(page, 'width', 40);
    await clickPoint(page, [-50, 0, 0]);
    await aimAt(page, [50, 0, 10]);
    await typeValues(page, 120);
    await page.keyboard.press('Escape');
    await waitForRest(page);
    await chooseFreehandTool(page, 'rectangleDrawing');
    for (const point of [
      [0, 0, 60],
      [60, 0, 60],
      [60, 0, 100],
    ] as const)
      await clickPoint(page, point);
    await chooseWay(page, 'Erase');
    await page.click('.drawing-sections button[name="height"]');
    await typeSetting(page, 'height', 30);
    await waitForRest(page);
    await chooseFreehandTool(page, 'circleDrawing');
    for (const point of [
      [0, 0, 0],
      [10, 0, 0],
    ] as const)
      await clickPoint(page, point);
    await chooseWay(page, 'Move Points');
    await clickPoint(page, [0, 0, 100]);
    await dragThrough(
      page,
      [
        [60, 0, 100],
        [90, 0, 120],
      ],
      { button: 'left' },
    );
    await waitForRest(page);
    await panelButton(page, 'apply').click();
    await waitForRest(page);
  });
});

test('outlines of every kind, and that of a shape from the list', async () => {
  const { page } = editor;
  const outlines: Record<string, WorldPoint[]> = {
    lineDrawing: [
      [-50, 0, 0],
      [0, 0, 0],
      [0, 0, 40],
    ],
    splineDrawing: [
      [50, 0, 0],
      [100, 0, 0],
      [100, 0, 40],
    ],
    ellipseDrawing: [
      [-50, 0, 100],
      [0, 0, 100],
      [0, 0, 120],
    ],
    donutDrawing: [
      [50, 0, 100],
      [100, 0, 100],
      [100, 0, 120],
    ],
    textDrawing: [
      [-150, 0, 160],
      [-100, 0, 160],
    ],
  };
  await proveLesson(page, async () => {
    await dropShape(page, 'cylinder', [-150, 0, -100]);
    await openFreehand(page, 'lineDrawing');
    await draw(page, [150, 0, 0], [200, 0, 0]);
    await flipSetting(page, 'symmetry');
    await waitForRest(page);
    for (const [tool, points] of Object.entries(outlines)) {
      await chooseFreehandTool(page, tool);
      await draw(page, ...points);
      if (tool === 'lineDrawing' || tool === 'splineDrawing') await page.keyboard.press('Escape');
      await waitForRest(page);
    }
    await page.locator('.scene-object img').first().dblclick();
    await expect.poll(async () => (await listRecordedSteps(page)).at(-1)).toContain('doubleClickOnObject');
    await waitForRest(page);
    await panelButton(page, 'apply').click();
    await waitForRest(page);
  });
});

test('a drawing on a plane through three corners, and two solids with one middle', async () => {
  const { page } = editor;
  await proveLesson(page, async () => {
    await dropShape(page, 'cube');
    await openFreehand(page, 'circleDrawing');
    await draw(page, [100, 0, 100], [120, 0, 100]);
    await panelButton(page, 'apply').click();
    await waitForRest(page);
    await page.keyboard.press('Control+z');
    await expect.poll(() => listRecordedSteps(page)).toEqual(['dragToScene']);
    await waitForRest(page);
    await openFreehand(page, 'rectangleDrawing');
    await page.click('.drawing-sections button[name="planes"]');
    await page.click('.freehand-panel [name="setPlaneFromPoints"]');
    await draw(page, [-49, 100, 49], [49, 100, 49], [49, 2, 50]);
    await waitForRest(page);
    await draw(page, [-20, 30, 50], [20, 30, 50], [20, 70, 50]);
    await waitForRest(page);
    await panelButton(page, 'apply').click();
    await waitForRest(page);
    await page.keyboard.press('Control+a');
    await pressToolbarEntry(page, 'transformationMove', 'align');
    await panelButton(page, 'mergeCenters').click();
    await waitForRest(page);
  });
});

test('an undo that takes a setting out of a lesson takes it out of the drawing, too', async () => {
  const { page } = editor;
  await startRecording(page);
  await openFreehand(page, 'circleDrawing');
  await draw(page, [0, 0, 0], [30, 0, 0]);
  await typeSetting(page, 'edges', 6);
  await page.keyboard.press('Control+z');
  await expect.poll(() => listRecordedSteps(page)).toHaveLength(2);
  await waitForRest(page);
  await draw(page, [0, 0, 0], [30, 0, 0]);
  expect((await readDrawing(page)).corners).toHaveLength(60);
  await finishRecording(page);
});
