import type { Page } from 'playwright-core';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { activeTool, flipSetting, pressToolbarEntry } from '../../modellingHands';
import { type OpenEditor, openEditor } from '../../openEditor';
import { giveUp, openLesson, playByHand, proveLesson, readActiveStep, waitForRest } from '../../tutorialHands';

let editor: OpenEditor;
let page: Page;

beforeAll(async () => {
  editor = await openEditor();
  page = editor.page;
});
afterAll(() => editor.close());

async function type(name: string, value: string): Promise<void> {
  const field = page.locator(`#shape-${name} input`);
  await field.fill(value);
  await field.press('Enter');
}

/** Slowly, from one end to the other. */
async function dragSlider(name: string): Promise<void> {
  const slider = page.locator(`[data-setting="${name}"] .slider`);
  const { width, height } = (await slider.boundingBox()) ?? { width: 0, height: 0 };
  await slider.hover({ position: { x: 2, y: height / 2 } });
  const { x, y } = (await slider.boundingBox()) ?? { x: 0, y: 0 };
  await page.mouse.down();
  await page.mouse.move(x + width - 2, y + height / 2, { steps: width });
  await page.mouse.up();
}

async function apply(): Promise<void> {
  await page.click('.panel-actions .btn-main');
  await waitForRest(page);
}

test('a lesson teaches to make a screw with its nut, a bevel pair and a stack of segments', async () => {
  const lesson = await proveLesson(page, async () => {
    await pressToolbarEntry(page, 'generators', 'screwGenerator');
    await flipSetting(page, 'generateNut');
    await type('radius', '30');
    await apply();
    await pressToolbarEntry(page, 'generators', 'gearGenerator');
    await page.selectOption('#gear-type', 'bevelGear');
    await flipSetting(page, 'createPinion');
    await type('pinionTeethAmount', '16');
    await apply();
    await pressToolbarEntry(page, 'generators', 'shapeGenerator');
    await type('topRadius', '30');
    await page.click('button[name="addSegment"]');
    await type('topRadius', '60');
    await apply();
  });
  await openLesson(page, lesson);
  await playByHand(page, 2);
  await apply();
  expect(await activeTool(page), 'Done waits for its step').toBe('screwGenerator');
  await giveUp(page);
});

test('a lesson puts shapes where they stood, and asks for nothing that their panel hides', async () => {
  const lesson = await proveLesson(page, async () => {
    await pressToolbarEntry(page, '3D Shapes', 'cube');
    await flipSetting(page, 'localPosition');
    await type('rotationX', '45');
    await apply();
    await pressToolbarEntry(page, '3D Shapes', 'sphere');
    await type('arc', '180');
    await flipSetting(page, 'fill');
    await type('arc', '360');
    await type('radius', '20');
    await apply();
    await pressToolbarEntry(page, '3D Shapes', 'torus');
    await type('arc', '180');
    await flipSetting(page, 'fillLeft');
    await apply();
    await pressToolbarEntry(page, 'generators', 'shapeGenerator');
    await page.click('button[name="addSegment"]');
    await type('twist', '45');
    await type('topRadius', '30');
    await type('bevelOffset', '4');
    await page.click('button[name="moveSegmentDown"]');
    await type('positionX', '120');
    await apply();
  });
  await openLesson(page, lesson);
  await playByHand(page, 3);
  // The turn lifts the cube to the place that the step asks for as well.
  await type('rotationX', '45');
  await expect.poll(async () => (await readActiveStep(page))?.title).toBe('Finalize Cube');
  await playByHand(page, 12);
  await type('topRadius', '30');
  await dragSlider('bevelOffset');
  await expect.poll(async () => (await readActiveStep(page))?.title).toBe('Add Segment');
  expect(await page.inputValue('#shape-bevelOffset input'), 'the value that ended the step').toBe('4');
  await giveUp(page);
});
