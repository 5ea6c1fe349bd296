import { writeFile } from 'node:fs/promises';
import path from 'node:path';
import { GifReader } from 'omggif';
import type { Page } from 'playwright-core';
import { BufferAttribute, BufferGeometry, SphereGeometry } from 'three';
import { afterAll, afterEach, beforeAll, expect, test } from 'vitest';
import { openBinaryGltf } from '../../libs/assimp/core/gltfFile';
import { readStl, runThrough } from '../../libs/assimp/core/readers/readStl';
import { writeBinaryStl } from '../../libs/assimp/core/writers/writeStl';
import { draw, openSketch, typeValues } from '../drawingHands';
import { toModelMesh } from '../exchangeFiles';
import { listScene, waitForNotice } from '../exchangeHands';
import { readGcodeFacts } from '../gcodeFacts';
import { measure, trianglesOf } from '../kernel/solids';
import { fillControl, waitForList } from '../learnerHands';
import { applyMap, endMaterialTool, openMaterialTool } from '../materialHands';
import {
  applyTool,
  flipSetting,
  openViewTool,
  panelButton,
  pressToolbarEntry,
  setSwitch,
  typeSetting,
  waitForToolbar,
} from '../modellingHands';
import { drawFewerFrames } from '../openEditor';
import { checkSolids, chooseMode, clickPoint, hoverPoint, showPoints, type WorldPoint } from '../pickingHands';
import { RenderHands } from '../renderToolHands';
import { SlicerHands } from '../slicerHands';
import {
  expectSameScene,
  finishRecording,
  openPanel,
  playByNextStep,
  readScene,
  recordControl,
  waitForRest,
} from '../tutorialHands';
import { DesktopProgram } from './desktopProgram';

let program: DesktopProgram;
let page: Page;

beforeAll(async () => {
  program = await DesktopProgram.create();
  page = await program.openEditor();
  await page.evaluate(drawFewerFrames);
  await page.locator('.project-detail-container[data-state="ready"]').waitFor({ state: 'attached' });
}, 300_000);
afterEach(async ({ task }) => {
  if (task.result?.state === 'fail') console.error(await program.describe());
});
afterAll(() => program?.close());

/** From the list of projects at the first start, and from the menu later. */
async function startProject(name: string): Promise<void> {
  const first = page.getByText('Create your first project');
  if (await first.isVisible()) await first.click();
  else {
    await page.getByText('File', { exact: true }).click();
    await page.getByText('New Project…').click();
  }
  await page.locator('.new-project-name:focus').waitFor();
  await page.keyboard.press('Control+a');
  await page.keyboard.type(name);
  await page.keyboard.press('Enter');
  await page.waitForFunction((name) => {
    const { sceneService, blockingService } = Corvane.Services;
    const isOpen = sceneService.isSceneLoaded() && sceneService.getCurrentSceneName() === name;
    return isOpen && !blockingService.getBlockState();
  }, name);
  await page.locator('.projects-panel').waitFor({ state: 'hidden' });
}

/** Sent at once: on a busy machine the keys of a hot key would else come too far apart. */
async function press(...keys: string[]): Promise<void> {
  await Promise.all(keys.map((key) => page.keyboard.press(key)));
  await waitForRest(page);
}

async function openByKeys(...keys: string[]): Promise<void> {
  await press(...keys);
  await panelButton(page, 'apply').waitFor();
}

async function closePanel(): Promise<void> {
  await page.click('.close-link:visible');
  await waitForRest(page);
}

async function confirm(): Promise<void> {
  await page.locator('.modal').getByText('Yes', { exact: true }).click();
  await waitForRest(page);
}

/** Into the panel of a shape that is open, which then goes into the scene. */
async function addShape(values: Record<string, number>): Promise<void> {
  for (const [name, value] of Object.entries(values)) {
    await page.fill(`#shape-${name} input`, String(value));
    await page.press(`#shape-${name} input`, 'Enter');
  }
  await page.click('.panel-actions .btn-main');
  await waitForRest(page);
}

async function saveProject(): Promise<void> {
  await press('Control+s');
  await page.getByText('All changes saved').waitFor();
}

async function tick(name: string): Promise<void> {
  await waitForList(page);
  await page.locator('.scene-object', { hasText: name }).locator('.scene-object-check').click();
  await waitForRest(page);
}

test('a box with a lid: sketched, hollowed out, labelled, measured, saved and sliced', async () => {
  await startProject('Box with a lid');
  await openSketch(page, 'rectangleDrawing');
  await draw(page, [0, 0, 0]);
  await hoverPoint(page, [30, 0, 30]);
  await typeValues(page, 80, 0);
  await typeValues(page, 60);
  await closePanel();
  await openByKeys('e');
  const distance = page.locator('[data-setting="extrusionAmount"] .numeric-box input');
  await distance.fill('40');
  await distance.press('Tab');
  await applyTool(page);

  await chooseMode(page, 'edge');
  for (const [side, depth] of [
    ['2', 60],
    ['8', 0],
  ] as const) {
    await press(side);
    for (const x of [76, 4]) await clickPoint(page, [x, 20, depth], 'Shift');
  }
  await openByKeys('m', 'f');
  await typeSetting(page, 'size', 8);
  await typeSetting(page, 'level', 6);
  await applyTool(page);
  await press('0');
  await chooseMode(page, 'polygon');
  await clickPoint(page, [40, 40, 30]);
  await page.keyboard.press('Delete');
  await confirm();
  await chooseMode(page, 'object');
  await openByKeys('m', 't');
  await typeSetting(page, 'thickness', -3);
  await applyTool(page);

  await pressToolbarEntry(page, '3D Shapes', 'cube');
  await addShape({ width: 80, height: 4, depth: 60, positionX: 40, positionZ: 110 });
  await pressToolbarEntry(page, 'generators', 'textGenerator');
  await page.fill('#lettering-text', 'BOLTS');
  await page.press('#lettering-text', 'Tab');
  await addShape({ height: 14, depth: 2, rotationX: -90, positionX: 40, positionY: 4, positionZ: 110 });
  await clickPoint(page, [5, 4, 135], 'Shift');
  await openByKeys('b', 'u');
  await applyTool(page);
  const solid = { closed: true, outward: true };
  expect(await checkSolids(page)).toMatchObject([
    { ...solid, volume: 42_716 },
    { ...solid, volume: 19_710, min: [0, 0, 80], max: [80, 6, 140] },
  ]);
  await openViewTool(page, 'Utilities', 'dimensions');
  for (const z of [138, 82]) await clickPoint(page, [78, 4, z]);
  await expect.poll(() => page.locator('.dimension-rows input').inputValue()).toBe('60.0 mm');
  await closePanel();
  await saveProject();

  await press('Control+a');
  await page.click('[data-group-id="slice"]');
  const slicer = new SlicerHands(await program.page(/\/slicer\/printers/));
  await slicer.page.getByText('Prusa i3 Mk3').click();
  await slicer.button('They are separated pieces that need to be printed simultaneously').click();
  await slicer.choose('Quality', 'Draft');
  await slicer.slice();
  await slicer.button('Save G Code').click();
  const { extruded, filament, header, layers } = readGcodeFacts((await program.save()).content.toString());
  expect([extruded.x[1] - extruded.x[0] > 160, extruded.z[1], layers > 100]).toEqual([
    true,
    expect.closeTo(40, 0),
    true,
  ]);
  expect(filament / header.filament).toBeCloseTo(1, 2);
  await slicer.page.close();
});

/** Two balls in each other, the lower one with a hole. */
function makeBrokenModel(): Uint8Array {
  const [body, head] = [
    new SphereGeometry(40, 320, 158, 0, 2 * Math.PI, 0, 0.93 * Math.PI),
    new SphereGeometry(28, 320, 158).translate(0, 48, 0),
  ].map((ball) => toModelMesh(ball.toNonIndexed()));
  return writeBinaryStl({ meshes: [body, head] });
}

/** By the menu. */
async function exportAs(format: string): Promise<Uint8Array<ArrayBuffer>> {
  await page.getByText('File', { exact: true }).click();
  await page.getByText('Export', { exact: true }).click();
  await page.locator('.format-select').selectOption(format);
  // It asks whether the file may be so large.
  if (format === 'glb2') await page.locator('.modal').getByText('Yes', { exact: true }).click();
  const { content } = await program.save();
  await waitForRest(page);
  return Uint8Array.from(content);
}

test('a broken download: repaired, thinned out, cut, sculpted, dressed in wood, rendered, drawn and exported', {
  timeout: 900_000,
}, async () => {
  await startProject('Snowman');
  const file = path.join(program.folder, 'snowman.stl');
  await writeFile(file, makeBrokenModel());
  const chooser = page.waitForEvent('filechooser');
  await page.getByText('File', { exact: true }).click();
  await page.getByText('Import', { exact: true }).click();
  await (await chooser).setFiles(file);
  await expect.poll(() => listScene(page)).toMatchObject([{ faces: 201_280, isClosed: false }]);
  await waitForRest(page);

  await openByKeys('t', 'f');
  await applyTool(page);
  await openByKeys('m', 's');
  await typeSetting(page, 'smoothness', 5);
  await applyTool(page);
  await openByKeys('u', 'p');
  await typeSetting(page, 'offset', 10);
  await setSwitch(page, 'splitObjects', true);
  await setSwitch(page, 'fillCuts', true);
  await applyTool(page);
  await page.keyboard.press('Delete');
  await confirm();
  await tick('snowman_cut_0');
  const [cut] = await listScene(page);
  expect(cut).toMatchObject({ isClosed: true, min: [expect.closeTo(-40, 0), expect.closeTo(10, 0), {}] });

  await press('s', 'b');
  await page.click('.sculpting-detail [name="add"]');
  await page.locator('.sculpting-panel').waitFor();
  await waitForRest(page);
  const way: WorldPoint[] = [0, 5, 10, 15].map((x) => [x, 60, 36]);
  const [start, ...places] = await showPoints(page, way);
  await page.mouse.move(...start);
  await page.mouse.down();
  for (const place of places) await page.mouse.move(...place, { steps: 2 });
  await page.mouse.up();
  await applyTool(page);
  await openMaterialTool(page);
  await applyMap(page, 'Texture', 'Wood', 'wood1');
  await endMaterialTool(page, 'apply');
  const [snowman] = await listScene(page);
  expect(snowman.volume).toBeGreaterThan(cut.volume + 10);
  expect(snowman).toMatchObject({ isClosed: true, picture: expect.toSatisfy((picture: number) => picture > 0) });

  const render = new RenderHands(page);
  await render.open();
  await render.reaches('done');
  await render.choose('Size', '320x240');
  await render.press('Render');
  await page.locator('.render-final canvas').waitFor();
  await render.reaches('done');
  await render.press('Save Image');
  expect((await program.save()).name).toBe('render.png');
  await render.end();
  await render.closed();
  await waitForRest(page);
  await pressToolbarEntry(page, 'render', 'projections');
  const sheet = (name: string) => page.locator(`.sheet-panel [name="${name}"]`);
  await sheet('addBaseView').click();
  await page.click('.sheet-pages :text-is("Export")');
  await sheet('export').click();
  expect((await program.save()).name).toBe('drawing.pdf');
  await closePanel();

  const { document } = openBinaryGltf(await exportAs('glb2'));
  expect(document.images).toHaveLength(1);
  const corners = runThrough(readStl(await exportAs('stlb')));
  const printed = measure(trianglesOf(new BufferGeometry().setAttribute('position', new BufferAttribute(corners, 3))));
  expect(printed).toMatchObject({ closed: true, volume: expect.closeTo(snowman.volume, -2) });
  await saveProject();
});

async function moveTo(x: number): Promise<void> {
  await waitForToolbar(page);
  await page.click('[data-group-id="transformationMove"] .tool-button');
  await waitForRest(page);
  await fillControl(page, page.locator('.transformation-panel .axis-input[data-axis="x"]:visible'), x);
  await waitForRest(page);
  await closePanel();
}

test('a screw and its nut: knurled, filmed, and taught to another account', { timeout: 900_000 }, async () => {
  await startProject('Screw');
  await openPanel(page, 'record');
  await recordControl(page, 'record').click();
  await confirm();
  await pressToolbarEntry(page, 'generators', 'screwGenerator');
  await flipSetting(page, 'generateNut');
  await addShape({ radius: 20, pitch: 8, rotations: 5 });
  await tick('screw_1');
  await moveTo(70);
  await pressToolbarEntry(page, '3D Shapes', 'cube');
  await addShape({ width: 56, height: 12, depth: 5, positionY: 40 });
  await pressToolbarEntry(page, 'Tools', 'copyOffsetPanel');
  await waitForRest(page);
  const step = page.locator('.copy-offset-step');
  await fillControl(page, step, 'rotate');
  await step.locator('[name="y"]').fill('20');
  await page.fill('[name="amountOfCopies"]', '8');
  await panelButton(page, 'copy').click();
  await waitForNotice(page, 'Copies made: 8');
  await waitForRest(page);
  await closePanel();
  await clickPoint(page, [14, 10, 14], 'Shift');
  await openByKeys('b', 'u');
  await applyTool(page);
  await finishRecording(page);
  const scene = await readScene(page);
  expect(scene.map(({ exact }) => exact.name)).toEqual(['nut_1', 'union_1']);

  await recordControl(page, 'share').click();
  const dialog = page.locator('#object-sharing-modal');
  await dialog.locator('[name="name"]').fill('Knurled screw');
  await dialog.locator('[type="submit"]').click();
  await dialog.waitFor({ state: 'detached' });
  const link = await program.findSharedTutorial('Knurled screw');
  await page.click('#tutorialToolPanel [name="close"]');

  await tick('union_1');
  await tick('nut_1');
  await pressToolbarEntry(page, 'Animation', 'recordAnimation');
  await moveTo(0);
  await pressToolbarEntry(page, 'Animation', 'stopRecordingAnimation');
  await pressToolbarEntry(page, 'Animation', 'playAnimation');
  await page.locator('.btn-auto-focus:visible').click();
  await page.locator('#animationTimeline [name="save"]').click();
  await page.selectOption('#gif_resolution', '320x240');
  await typeSetting(page, 'fps', 10);
  await page.click('.gif-dialog [name="save"]');
  const film = new GifReader((await program.save()).content);
  expect([film.width, film.height, film.numFrames()]).toEqual([320, 240, 21]);
  await page.locator('#animationTimeline [name="finalize"]').click();
  await waitForRest(page);

  await page.click('#authDropdownMenu');
  await page.getByText('Logout').click();
  await program.page('Corvane Login');
  await program.signUp('lea');
  // Whoever signs in after somebody else starts anew.
  expect(await program.ended()).toBe(0);
  program.startByLink(link);
  page = await program.editor();
  await page.evaluate(drawFewerFrames);
  await page.waitForFunction(() => Corvane.Services.tutorialModeService.getActiveStep());
  await playByNextStep(page);
  expectSameScene(await readScene(page), scene);
});
