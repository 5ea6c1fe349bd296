import type { Page } from 'playwright-core';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { draw, openSketch, openSketchSection } from '../../drawingHands';
import { listScene, waitForNotice } from '../../exchangeHands';
import { dragSegmentRow, fillControl, waitForList } from '../../learnerHands';
import {
  applyTool,
  findAxisHandle,
  flipSetting,
  panelButton,
  pressToolbarEntry,
  typeSetting,
  waitForToolbar,
} from '../../modellingHands';
import { type OpenEditor, openEditor } from '../../openEditor';
import { chooseMode, clickPoint, hoverPoint } from '../../pickingHands';
import { dropShape, proveLesson, waitForRest } from '../../tutorialHands';

/** The handles that move an axis upwards. */
const GREEN = 0x00ff00;

let editor: OpenEditor;
let page: Page;

beforeAll(async () => {
  editor = await openEditor();
  page = editor.page;
});
afterAll(() => editor.close());

test('a lesson teaches a difference, Magic Blocks, and copies by a macro that is edited and cleared', async () => {
  const toggleOldest = async () => {
    await waitForList(page);
    await page.locator('.scene-object').last().locator('.scene-object-check').click();
    await waitForRest(page);
  };
  const step = page.locator('.copy-offset-step').last();
  const copy = async (amount: number) => {
    await page.fill('[name="amountOfCopies"]', String(amount));
    await panelButton(page, 'copy').click();
    await waitForNotice(page, `Copies made: ${amount}`);
    await waitForRest(page);
  };
  await proveLesson(page, async () => {
    await dropShape(page, 'cube');
    await dropShape(page, 'cone', [70, 0, 70]);
    await toggleOldest();
    await pressToolbarEntry(page, 'Boolean', 'difference');
    await flipSetting(page, 'keepSubtractedObject');
    await page.click('.boolean-objects .select-toggle');
    const [, cone] = await listScene(page);
    await page.locator('.select-row:visible', { hasText: cone.name }).click();
    await applyTool(page);
    await toggleOldest();

    await pressToolbarEntry(page, 'Tools', 'magicBlocks');
    await typeSetting(page, 'depth', 2);
    await applyTool(page);

    await pressToolbarEntry(page, 'Tools', 'copyOffsetPanel');
    await step.locator('[name="x"]').fill('-50');
    await panelButton(page, 'addOption').click();
    await page.locator('.copy-offset-step').nth(1).waitFor();
    await fillControl(page, step, 'rotate');
    await step.locator('[name="y"]').fill('30');
    await copy(2);
    // Taken back before it has moved a copy, an option is no part of the lesson.
    await panelButton(page, 'addOption').click();
    await page.locator('.copy-offset-step').nth(2).waitFor();
    await step.locator('[name="x"]').fill('10');
    await step.locator('[name="remove"]').click();
    await copy(1);
    await step.locator('[name="y"]').fill('0');
    await copy(1);
    await step.locator('[name="remove"]').click();
    await copy(1);
    await panelButton(page, 'clear').click();
    await page.click('.modal button[name="clear"]');
    await page.locator('.modal').waitFor({ state: 'detached' });
    await step.locator('[name="z"]').fill('-120');
    await copy(3);
  });
});

async function press(key: string): Promise<void> {
  await page.keyboard.press(key);
  await waitForRest(page);
}

async function closePanel(): Promise<void> {
  await page.click('.close-link:visible');
  await waitForRest(page);
}

async function open(tool: string): Promise<void> {
  await pressToolbarEntry(page, 'Tools', tool);
  await waitForRest(page);
}

/** On the floor, away from the origin. */
async function sketchSquare(): Promise<void> {
  await openSketch(page);
  await draw(page, [50, 0, 0], [90, 0, 0], [90, 0, 40], [50, 0, 40], [50, 0, 0]);
  await waitForRest(page);
  await closePanel();
}

/** The selected sketch again, at that height. */
async function raiseCopy(height: number): Promise<void> {
  await press('Control+d');
  await waitForToolbar(page);
  await page.click('[data-group-id="transformationMove"] .tool-button');
  await waitForRest(page);
  await fillControl(page, page.locator('.transformation-panel .axis-input[data-axis="y"]:visible'), height);
  await waitForRest(page);
  await closePanel();
}

test('a lesson teaches to revolve a sketch about its side, about a drawn line, and about an axis that is moved', async () => {
  const returnToSketch = async () => {
    await waitForList(page);
    await page.locator('.scene-object-check').first().click();
    await page.locator('.scene-object-check').last().click();
    await waitForRest(page);
    await open('revolve');
  };
  await proveLesson(page, async () => {
    await sketchSquare();
    await open('revolve');
    await panelButton(page, 'revolveAroundEdge').click();
    await clickPoint(page, [50, 0, 20]);
    await panelButton(page, 'revolveAroundEdge').waitFor();
    await typeSetting(page, 'angle', 180);
    await applyTool(page);
    await returnToSketch();
    await panelButton(page, 'revolveAroundEdge').click();
    await panelButton(page, 'draw').click();
    await clickPoint(page, [0, 0, 150]);
    await clickPoint(page, [100, 0, 150]);
    await panelButton(page, 'revolveAroundEdge').waitFor();
    await applyTool(page);
    await returnToSketch();
    const [x, y, z] = await findAxisHandle(page, GREEN);
    await hoverPoint(page, [x, y, z]);
    await page.mouse.down();
    await hoverPoint(page, [x, y + 30, z]);
    await page.mouse.up();
    await waitForRest(page);
    await applyTool(page);
  });
});

test('a lesson teaches a bridge that is turned, and a loft in another order', async () => {
  await proveLesson(page, async () => {
    await sketchSquare();
    await raiseCopy(60);
    await press('Control+a');
    await open('bridge');
    await fillControl(page, page.locator('.segment-row').first(), 90);
    await waitForRest(page);
    await applyTool(page);
    await press('Delete');
    await page.locator('.modal').getByText('Yes', { exact: true }).click();
    await waitForRest(page);
    await waitForList(page);
    await page.locator('.scene-object-check').first().click();
    await waitForRest(page);
    await raiseCopy(120);
    await press('Control+a');
    await open('loft');
    await page.locator('.segment-row').nth(2).waitFor();
    await dragSegmentRow(page, page.locator('.segment-row').nth(2), 1);
    await waitForRest(page);
    await page.locator('.segment-row span > label').first().click();
    await waitForRest(page);
    await page.click('.segment-views button[name="generalSettings"]');
    await typeSetting(page, 'smoothness', 4);
    await applyTool(page);
  });
});

test('a lesson teaches a loft along a rail, and to extrude a side along a line', async () => {
  await proveLesson(page, async () => {
    await sketchSquare();
    await raiseCopy(120);
    await press('Control+Shift+a');
    await openSketch(page, 'splineDrawing');
    await openSketchSection(page, 'planes');
    await page.click('.sketch-panel [name="setPlaneFromPoints"]');
    await draw(page, [50, 0, 40], [90, 0, 40], [50, 120, 40]);
    await waitForRest(page);
    for (const [from, through] of [
      [50, 20],
      [90, 110],
    ]) {
      await draw(page, [from, 0, 40], [through, 60, 40], [from, 120, 40]);
      await press('Escape');
    }
    await closePanel();
    for (const row of [0, 1, 2]) {
      await waitForList(page);
      await page.locator('.scene-object-check').nth(row).click();
      await waitForRest(page);
    }
    await open('loft');
    await page.click('.segment-views button[name="railSettings"]');
    for (const through of [20, 110]) {
      await panelButton(page, 'addRail').click();
      await clickPoint(page, [through, 60, 40]);
      await waitForRest(page);
    }
    await panelButton(page, 'removeRail').first().click();
    await applyTool(page);

    await dropShape(page, 'cube', [-150, 0, 0]);
    await chooseMode(page, 'polygon');
    await clickPoint(page, [-150, 100, 0]);
    await pressToolbarEntry(page, 'Modify', 'extrusion');
    await waitForRest(page);
    await page.click('.extrusion-panel summary');
    await panelButton(page, 'path').click();
    await clickPoint(page, [20, 60, 40]);
    await waitForRest(page);
    await applyTool(page);
  });
});

test('a lesson teaches copies along a path, with an origin and a plane that are clicked', async () => {
  await proveLesson(page, async () => {
    await openSketch(page);
    await draw(page, [-100, 0, 100], [100, 0, 100]);
    await press('Escape');
    await closePanel();
    await dropShape(page, 'cone', [0, 0, -50]);
    await press('Control+a');
    await open('followPath');
    await panelButton(page, 'drawPlane').click();
    for (const [x, z] of [
      [20, 140],
      [60, 140],
      [20, 180],
    ])
      await clickPoint(page, [x, 0, z]);
    await panelButton(page, 'setOrigin').click();
    await clickPoint(page, [150, 0, -100]);
    await panelButton(page, 'setOrigin').waitFor();
    await typeSetting(page, 'taper', 50);
    await applyTool(page);
  });
});

test('a lesson asks for no setting that the panel hides by then', async () => {
  const lesson = await proveLesson(page, async () => {
    await dropShape(page, 'cube', [0, 0, -50]);
    await open('magicBlocks');
    await typeSetting(page, 'depth', 2);
    await page.click('.magic-fix-panel summary');
    await typeSetting(page, 'treshold', 5);
    await flipSetting(page, 'removeDisconnected');
    await applyTool(page);
    await pressToolbarEntry(page, 'Modify', 'roundCorners');
    await waitForRest(page);
    await page.click('.panel-advanced summary');
    await flipSetting(page, 'linear');
    await page.click('[data-setting="method"] .select-toggle');
    await page.locator('.select-row:visible', { hasText: 'Loop' }).click();
    await applyTool(page);
    await openSketch(page);
    await draw(page, [-100, 0, 100], [100, 0, 100]);
    await press('Escape');
    await closePanel();
    await press('Control+a');
    await open('followPath');
    await typeSetting(page, 'numberOfCopies', 5);
    await flipSetting(page, 'pivot');
    await panelButton(page, 'wrap').click();
    await applyTool(page);
  });
  expect(lesson).not.toContain('"linear"');
});

test('a lesson teaches a union and an intersection', async () => {
  const combine = async (x: number, z: number, operation: string) => {
    await dropShape(page, 'cube', [x, 0, z]);
    await waitForList(page);
    await page.locator('.scene-object-check').last().click();
    await waitForRest(page);
    await pressToolbarEntry(page, 'Boolean', operation);
    await applyTool(page);
  };
  await proveLesson(page, async () => {
    await dropShape(page, 'cube');
    await combine(60, 0, 'union');
    await combine(80, 40, 'intersection');
  });
});

test('a lesson closes the gap of a sketch', async () => {
  await proveLesson(page, async () => {
    await openSketch(page);
    for (const [from, to] of [
      [-100, -10],
      [20, 100],
    ]) {
      await draw(page, [from, 0, 0], [to, 0, 0]);
      await page.keyboard.press('Escape');
      await waitForRest(page);
    }
    await pressToolbarEntry(page, 'Tools', 'magicFix');
    await typeSetting(page, 'distance', 40);
    await applyTool(page);
  });
});
