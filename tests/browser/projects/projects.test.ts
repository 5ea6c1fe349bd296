import type { Locator, Page } from 'playwright-core';
import { SphereGeometry } from 'three';
import { afterEach, expect, test } from 'vitest';
import { writeBinaryStl } from '../../../libs/assimp/core/writers/writeStl';
import { addCube, addSketch, describeObjects } from '../../editorPage';
import { toModelMesh } from '../../exchangeFiles';
import { countUndoSteps, dropFiles, listScene, waitForNotice, waitUntilFree } from '../../exchangeHands';
import { openMaterialTool } from '../../materialHands';
import { openViewTool, pressToolbarEntry, typeSetting } from '../../modellingHands';
import { clickPoint } from '../../pickingHands';
import { createProject, PANEL, PIXEL, PLAN, waitForProject, waitForStart } from '../../projectHands';
import { ProjectsRun } from '../../projectsRun';

let run: ProjectsRun;
afterEach(() => run?.remove());

const PICTURE = `data:image/png;base64,${Buffer.from([137, 80, 78, 71, 1, 2, 3]).toString('base64')}`;

async function openEditor(prepare?: (page: Page) => Promise<void>): Promise<Page> {
  const page = await run.openWindow(prepare);
  await waitForStart(page);
  return page;
}

async function openProject(page: Page, name: string): Promise<void> {
  await page.evaluate(() => globalThis.Corvane.Services.saveScenesManagerService.openUIAtSidebar());
  await page.click(`${PANEL} .project-open:has-text("${name}")`);
  await waitForProject(page, name);
}

const SAVE_BUTTON = '.top-right-menus .icon-button:has(.crv-icon-save)';

const waitForState = (page: Page, text: string) => page.waitForSelector(`.storage-state:text-is("${text}")`);

/** Everything edited so far has reached the browser's database. */
const waitForBuffer = (page: Page) =>
  page.waitForFunction(() => {
    const { pendingChangesCount } = globalThis.Corvane.Services.defaultStorageService.getStorageActivityLevel();
    return pendingChangesCount === 0;
  });

const save = (page: Page) =>
  page.evaluate(() => globalThis.Corvane.Services.defaultStorageService.initiateManualSaving());

const namesOf = async (page: Page) => (await describeObjects(page)).map(({ name }) => name).sort();

/** Runs in the page: gives the project an environment and a brush of the user's own. */
async function addOwnMedia(): Promise<void> {
  const { defaultStorageService: storage, sceneService } = globalThis.Corvane.Services;
  const { ImageMaps } = globalThis.THREEkv;
  const token = sceneService.getCurrentSceneToken();
  const picture = document.createElement('canvas').toDataURL();
  const [top, bottom, front, back, left, right] = new Array<string>(6).fill(picture);
  await ImageMaps.addCustomEnvironmentMap('sky', 0, top, bottom, front, back, left, right);
  storage.saveProjectEnvMapImage(token, 'sky', 'sky', {}, { top, bottom, front, back, left, right });
  storage.updateSceneMaterialSettings(token, ImageMaps.getCustomData());
  await ImageMaps.addCustomAlphaBrush('dots', picture, 'Dots');
  storage.saveProjectAlphaBrush(token, 'dots', 'Dots', {}, picture);
  storage.updateSceneAlphaBrushes(token, ImageMaps.getCustomAlphaBrushes());
}

/** Runs in the page: the user's own environments and brushes as the catalogues show them. */
async function readOwnMedia() {
  const { environmentData, alphaBrushes } = globalThis.THREEkv.ImageMaps;
  await globalThis.Corvane.Services.sceneService.loadSceneAlphaBrushes();
  const pictures = environmentData.slice(6).map(({ id, map }) => [id, (map?.image as unknown[] | undefined)?.length]);
  return [pictures, alphaBrushes.slice(4).map(({ id, label }) => [id, label])];
}

async function layReferenceImage(page: Page): Promise<void> {
  await page.evaluate(() => globalThis.Corvane.Services.commandsManager.tryUseCommand('referenceImage'));
  const choosing = page.waitForEvent('filechooser');
  await page.click('.reference-images [name="addImage"]');
  const file = { name: 'plan.svg', mimeType: 'image/svg+xml', buffer: Buffer.from(PLAN) };
  await (await choosing).setFiles(file);
  await page.click('.reference-image [name="rotate"]');
  await page.evaluate(() => globalThis.Corvane.Services.referenceImageService.closePanel());
}

const readReferenceImages = () => {
  const { referenceImages } = globalThis.Corvane.Services.mainService.getGridSettings();
  return Object.values(referenceImages).map(({ name, plane, scale, rotation }) => [name, plane, scale, rotation]);
};

test('a project comes back as it was saved', async () => {
  run = await ProjectsRun.start();
  const page = await openEditor();
  await createProject(page, 'Box');
  const uuid = await addCube(page, 'Cube');
  await addSketch(page, 'Sketch');
  await page.evaluate(async (uuid) => {
    const { threejsService, deletionService, undoRedoService } = globalThis.Corvane.Services;
    threejsService.selectObject(uuid);
    await deletionService.deleteSelected();
    await undoRedoService.undo();
    threejsService.deselectAllObjects();
  }, uuid);
  await page.evaluate((picture) => {
    const { defaultStorageService, sceneService } = globalThis.Corvane.Services;
    defaultStorageService.saveProjectTexture(sceneService.getCurrentSceneToken(), 'wood', 'Wood', {}, picture);
  }, PICTURE);
  await page.evaluate(addOwnMedia);
  await layReferenceImage(page);
  await waitForBuffer(page);
  const before = await describeObjects(page);
  expect(before.map(({ name }) => name)).toEqual(['Cube', 'Sketch']);
  await page.click(SAVE_BUTTON);
  await waitForState(page, 'All changes saved');

  const sent: string[] = [];
  page.on('request', (request) => {
    if (request.method() === 'POST') sent.push(request.url().replace(/.*\/content\//, ''));
  });
  await page.evaluate((uuid) => globalThis.Corvane.Services.threejsService.renameObject(uuid, 'cube_4'), uuid);
  await waitForBuffer(page);
  await save(page);
  expect(sent.filter((url) => /upload|commit/.test(url))).toEqual([]);

  await page.reload();
  await waitForStart(page);
  expect(await page.textContent('.project-count')).toBe('1 project');
  await page.click(`${PANEL} .project-open`);
  await waitForProject(page, 'Box');
  const renamed = before.map((object) => (object.uuid === uuid ? { ...object, name: 'cube_4' } : object));
  expect(await describeObjects(page)).toEqual(renamed);
  await expect.poll(() => page.textContent('#polygonsCounter .selection-cube-short')).toMatch(/^0\/[1-9]/);
  const state = await page.evaluate(async () => {
    const { defaultStorageService, sceneService, mainService, undoRedoLogService, objectInitializationService } =
      globalThis.Corvane.Services;
    const picture = await defaultStorageService.loadProjectTexture(sceneService.getCurrentSceneToken(), 'wood');
    return {
      nextName: objectInitializationService.generateObjectNameByType('cube'),
      picture: [...new Uint8Array((await picture?.arrayBuffer()) ?? new ArrayBuffer(0))],
      grid: [mainService.getGridSize(), mainService.getGridStep()],
      undo: undoRedoLogService.getUndoCounter(),
    };
  });
  expect(state).toEqual({ nextName: 'cube_5', picture: [137, 80, 78, 71, 1, 2, 3], grid: [700, 50], undo: 0 });
  expect(await page.evaluate(readOwnMedia)).toEqual([[['sky', 6]], [['dots', 'Dots']]]);
  expect(await page.evaluate(readReferenceImages)).toEqual([['plan.svg', 'bottom', 300, -1]]);

  await page.clock.install();
  await addCube(page, 'Cube two');
  await page.clock.runFor(1000);
  await waitForState(page, 'Auto-save in about 4 minutes');
  await page.clock.fastForward(5 * 60_000);
  await waitForState(page, 'All changes saved');
});

const COUNTDOWN = 'Will upload unsaved changes in  10 seconds';

/** Answers whether the start offered unsaved work; discards it when asked to. */
async function restart({ discard = false } = {}): Promise<{ page: Page; wasOffered: boolean }> {
  const page = await run.openWindow();
  const offer = page.waitForFunction((text) => document.body.textContent?.includes(text), COUNTDOWN).then(() => true);
  const wasOffered = await Promise.race([offer, waitForStart(page).then(() => false)]);
  if (wasOffered && discard) await page.click('button:has-text("Discard unsaved changes"):visible');
  await waitForStart(page);
  return { page, wasOffered };
}

test('edits that were never saved survive a killed browser, also those made offline, unless they are discarded', async () => {
  run = await ProjectsRun.start();
  const first = await openEditor();
  await createProject(first, 'Box');
  await first.context().setOffline(true);
  for (const name of ['One', 'Two', 'Three']) await addCube(first, name);
  await waitForBuffer(first);
  await run.killBrowser();

  const { page, wasOffered } = await restart();
  expect(wasOffered).toBe(true);
  await openProject(page, 'Box');
  expect(await namesOf(page)).toEqual(['One', 'Three', 'Two']);

  await addCube(page, 'Four');
  await waitForBuffer(page);
  await run.killBrowser();
  const { page: last } = await restart({ discard: true });
  await openProject(last, 'Box');
  expect(await namesOf(last)).toEqual(['One', 'Three', 'Two']);
});

test('a program killed in the middle of a save offers everything again', async () => {
  run = await ProjectsRun.start();
  const page = await openEditor();
  await createProject(page, 'Box');
  const names = Array.from({ length: 24 }, (_, at) => `Cube ${at + 10}`);
  for (const name of names) await addCube(page, name, 10);
  await waitForBuffer(page);
  // On a busy machine the save would end before the browser does.
  await page.route(/\/commit/, () => {});
  const middle = page.waitForRequest((request) => /upload/.test(request.url()));
  const saving = save(page).catch(() => {});
  await middle;
  await run.killBrowser();
  await saving;

  const { page: next, wasOffered } = await restart();
  expect(wasOffered).toBe(true);
  await openProject(next, 'Box');
  expect(await namesOf(next)).toEqual(names);
});

/** Every number that is stored or drawn of the only solid, in short. */
const readSolid = (page: Page) =>
  page.evaluate(async () => {
    const [solid] = Corvane.Services.threejsService.getAllRealObjects();
    if (!solid?.geometry.isMesh() || !('getMaterialColors' in solid)) return undefined;
    const { geometry } = solid;
    const arrays = {
      vertices: geometry.getVertices(),
      faces: geometry.getFaces(),
      edges: geometry.getEdges(),
      uvs: geometry.getFaceUVs(),
      drawn: geometry.getPositions(),
      normals: geometry.getNormals(),
      lines: geometry.getEdgeStates(),
      colors: solid.getMaterialColors(),
    };
    const digest = async (array: ArrayBufferView | null) =>
      new Uint8Array(await crypto.subtle.digest('SHA-1', array as BufferSource)).join();
    const digests = await Promise.all(Object.entries(arrays).map(async ([name, array]) => [name, await digest(array)]));
    return { matrix: solid.matrix.toArray(), ...Object.fromEntries(digests) };
  });

test('a solid so large that workers build it comes back to the last bit from undo, redo and the storage', async () => {
  run = await ProjectsRun.start();
  const page = await openEditor();
  await createProject(page, 'Ball');
  const ball = toModelMesh(new SphereGeometry(20, 250, 125).toNonIndexed());
  await dropFiles(page, { name: 'ball.stl', content: writeBinaryStl({ meshes: [ball] }) });
  await expect.poll(() => countUndoSteps(page)).toBe(1);
  const plain = await readSolid(page);
  await page.evaluate(() => {
    const { coloringService } = Corvane.Services;
    coloringService.storeInitialState(true);
    coloringService.setSelectionColor('#ff0000');
    return coloringService.finalizeColorChanges('#ff0000');
  });
  const red = await readSolid(page);
  expect(red).toEqual({ ...plain, colors: expect.not.stringMatching(plain?.colors) });
  for (const [keys, expected] of [
    ['Control+z', plain],
    ['Control+y', red],
    ['Control+z', plain],
    ['Control+y', red],
  ] as const) {
    await page.keyboard.press(keys);
    await expect.poll(() => readSolid(page)).toEqual(expected);
    await waitUntilFree(page);
  }
  await waitForBuffer(page);
  await save(page);
  await page.reload();
  await waitForStart(page);
  await openProject(page, 'Ball');
  expect(await readSolid(page)).toEqual(red);
});

test('a save that the service breaks off leaves the old project, and the next save brings the new one', async () => {
  run = await ProjectsRun.start();
  const page = await openEditor();
  await createProject(page, 'Box');
  await addCube(page, 'Cube');
  await waitForBuffer(page);
  // The request waits until the service is gone, or a quick save would be through before.
  await page.route(/update-metadata$/, (route) => run.killService().then(() => route.continue()), { times: 1 });
  expect(await save(page)).toBe(false);
  await run.startService();
  const other = await openEditor();
  await openProject(other, 'Box');
  expect(await namesOf(other)).toEqual([]);
  expect(await save(page)).toBe(true);
  await other.reload();
  await waitForStart(other);
  await openProject(other, 'Box');
  expect(await namesOf(other)).toEqual(['Cube']);
});

/** Sets the size of the object with this name. */
const resize = (page: Page, name: string, width: number) =>
  page.evaluate(
    ([name, width]) => {
      const { threejsService, objectTransformationsService } = Corvane.Services;
      threejsService.deselectAllObjects();
      threejsService.selectObjects(threejsService.getAllRealObjects().filter((object) => object.name === name));
      objectTransformationsService.setCurrentTransformationMode('scale');
      objectTransformationsService.applyTypedValues({ x: width, y: 100, z: 100 }, 'scale');
    },
    [name, width] as const,
  );

/** Covers a solid with a picture of the user's own. */
const cover = (page: Page, uuid: string, picture: string) =>
  page.evaluate(
    async ([uuid, picture, url]) => {
      const { defaultStorageService: storage, sceneService, threejsService, undoRedoLogService } = Corvane.Services;
      const { ImageMaps } = THREEkv;
      const token = sceneService.getCurrentSceneToken();
      await ImageMaps.addCustomTexture(picture, url, 0, 0xffffff);
      storage.saveProjectTexture(token, picture, picture, {}, url);
      storage.updateSceneMaterialSettings(token, ImageMaps.getCustomData());
      const solid = threejsService.getObjectByUUID(uuid);
      if (!solid || !('setMaterialMaps' in solid)) throw new Error('There is no solid.');
      const step = undoRedoLogService.beginActionForUndo('material').objectUpdated(solid);
      solid.setMaterialMaps(solid.getMaterialMaps().fill(ImageMaps.textureMap[picture], 0, 1));
      step.operationCompleted();
    },
    [uuid, picture, PIXEL] as const,
  );

const readCovers = (page: Page) =>
  page.evaluate(() =>
    Corvane.Services.threejsService
      .getAllRealObjects()
      .flatMap((solid) =>
        'getMaterialMaps' in solid
          ? `${solid.name}: ${THREEkv.ImageMaps.textureData[solid.getMaterialMaps()[0]]?.id}`
          : [],
      )
      .sort(),
  );

test('two windows with one project keep what both add, and both sizes of one object', async () => {
  run = await ProjectsRun.start();
  const one = await openEditor();
  await createProject(one, 'Box');
  await addCube(one, 'Both');
  await waitForBuffer(one);
  await save(one);
  await cover(one, await addCube(one, 'First'), 'wood');
  await waitForBuffer(one);
  const { page: other, wasOffered } = await restart();
  expect(wasOffered).toBe(false);
  await openProject(other, 'Box');
  await cover(other, await addCube(other, 'Second'), 'stone');
  await resize(other, 'Both', 200);
  await resize(one, 'Both', 50);
  await Promise.all([waitForBuffer(one), waitForBuffer(other)]);
  expect([await save(other), await save(one)]).toEqual([true, true]);
  await one.waitForSelector(
    '.notification:has-text("in another window too: Both"), .toast:has-text("window too: Both")',
  );
  await one.reload();
  await waitForStart(one);
  await openProject(one, 'Box');
  const widths = (await listScene(one)).map(({ name, size }) => `${name} ${size[0]}`).sort();
  expect(widths).toEqual(['Both (copy) 50', 'Both 200', 'First 100', 'Second 100']);
  expect((await readCovers(one)).slice(2)).toEqual(['First: wood', 'Second: stone']);

  await one.evaluate(() => Corvane.Services.saveScenesManagerService.openUIAtSidebar());
  await createProject(one, 'Lid');
  const readList = () => Corvane.Services.saveScenesManagerService.getSavedScenesList().map(({ name }) => name);
  await expect.poll(() => other.evaluate(readList)).toEqual(['Box', 'Lid']);
  await one.click('.project-name');
  await one.fill('.modal.in input', 'Cap');
  await one.click('.modal.in [type=submit]');
  await waitForNotice(one, 'This project updated successfully');
  await save(one);
  await expect.poll(() => other.evaluate(readList)).toEqual(['Box', 'Cap']);
  await addCube(one, 'Pin');
  await one.evaluate(() => Corvane.Services.saveScenesManagerService.openUIAtSidebar());
  const box = one.locator('.project-item', { hasText: 'Box' });
  await box.locator('.project-menu-button').click();
  // The program also saves by itself, which leaves an open menu alone.
  await save(one);
  await box.getByText('Delete').click();
  await one.click('.modal.in :text-is("Yes")');
  await waitForNotice(other, 'Box was deleted elsewhere');

  // As another browser does, which can't tell this one.
  await one.evaluate(async () => {
    const { saveScenesManagerService, defaultStorageService } = Corvane.Services;
    const [cap] = saveScenesManagerService.getSavedScenesList();
    await defaultStorageService.renameSceneByToken(cap.token, 'Hood');
    await defaultStorageService.initiateManualSaving();
  });
  await other.evaluate(() => Corvane.Services.saveScenesManagerService.openUIAtSidebar());
  await expect.poll(() => other.evaluate(readList)).toEqual(['Hood']);
});

test.each([
  ['Material', openMaterialTool, 'opacity'],
  ['Resolution', (page: Page) => pressToolbarEntry(page, 'Modify', 'resolution'), 'smoothness'],
])('what a tool tries on an object that another window has deleted is not stored: %s', async (_, open, setting) => {
  run = await ProjectsRun.start();
  const one = await openEditor();
  await createProject(one, 'Box');
  await addCube(one, 'Both');
  await waitForBuffer(one);
  await save(one);
  const other = await openEditor();
  await openProject(other, 'Box');
  const selectAll = (page: Page) => page.evaluate(() => Corvane.Services.threejsService.selectAllObjects());
  await selectAll(other);
  await other.evaluate(() => Corvane.Services.deletionService.deleteSelected());
  await waitForBuffer(other);
  await save(other);

  await selectAll(one);
  await one.evaluate(() => {
    const { threejsService } = Corvane.Services;
    threejsService.renameObject(threejsService.getSelectedObjects()[0], 'Kept');
  });
  const read = (page: Page) =>
    page.evaluate(() =>
      Corvane.Services.threejsService
        .getAllRealObjects()
        .map((object) => [object.name, object.getOpacity(), ...object.geometry.getVertices()]),
    );
  const before = await read(one);
  await open(one);
  await typeSetting(one, setting, 2);
  await expect.poll(() => read(one)).not.toEqual(before);
  await waitForBuffer(one);
  expect(await save(one)).toBe(true);
  expect(await read(one)).not.toEqual(before);
  await one.evaluate(() => Corvane.Services.toolsAPI.complexTransform.tryCancelChanges());
  expect(await read(one)).toEqual(before);
  await one.reload();
  await waitForStart(one);
  await openProject(one, 'Box');
  expect(await read(one)).toEqual(before);
});

/** Runs in the page: leaves the only object with its middle beside its origin, at a place without an end of digits. */
async function pullCorner(): Promise<void> {
  const { threejsService, undoRedoLogService } = Corvane.Services;
  const [object] = threejsService.getAllRealObjects();
  if (!object.geometry.isMesh()) throw new Error('There is no solid.');
  const step = undoRedoLogService.beginActionForUndo('move').objectUpdated(object);
  object.geometry.getVertices()[0] -= 40;
  object.position.x += 1 / 3;
  object.updateMatrixWorld();
  await THREEkv.GeometryUtils.extractFromVerticesAndFaces(object.geometry);
  step.operationCompleted();
}

const activeToolId = (page: Page) => page.evaluate(() => Corvane.Services.toolsAPI.activeToolId());

test('changing between projects loses nothing', async () => {
  run = await ProjectsRun.start();
  const page = await openEditor();
  await page.evaluate(() => globalThis.Corvane.Events.hideProjectsList());
  await addCube(page, 'Loose');
  await page.evaluate(() => Corvane.Services.mainService.setGridSize(3000, 50));
  const loose = await namesOf(page);
  await page.evaluate(() => globalThis.Corvane.Services.saveScenesManagerService.openUIAtSidebar());
  await page.click(`${PANEL} .create-project:visible`);
  await page.fill('#new-project-name', 'Lid');
  const preview = page.locator('.new-project-preview img');
  await preview.waitFor();
  const usual = await preview.getAttribute('src');
  await page.fill('#new-project-step', '100');
  await page.press('#new-project-step', 'Tab');
  await expect.poll(() => preview.getAttribute('src')).not.toBe(usual);
  expect(await page.evaluate(() => Corvane.Services.mainService.getGrid().getSize())).toBe(3000);
  await page.click('.new-project-form [type=submit]');
  await page.waitForSelector('.modal.in');
  await page.keyboard.press('Escape');
  await page.waitForSelector('.modal.in', { state: 'hidden' });
  expect(await namesOf(page)).toEqual(loose);
  await page.click('.new-project-form [type=submit]');
  await page.click('.modal.in .btn-danger, .modal.in .btn-main');
  await waitForProject(page, 'Lid');
  // Seen from as close as any new project.
  expect(await page.evaluate(() => Corvane.Services.cameraService.getCamera().position.x)).toBe(700);
  await page.evaluate(addOwnMedia);

  await page.evaluate(() => globalThis.Corvane.Services.saveScenesManagerService.openUIAtSidebar());
  await page.click(`${PANEL} .create-project:visible`);
  await page.fill('#new-project-name', 'Box');
  // As a double click does.
  await page.locator('.new-project-form [type=submit]').evaluate((button: HTMLButtonElement) => {
    button.click();
    button.click();
  });
  await waitForProject(page, 'Box');
  await page.waitForSelector(PANEL, { state: 'hidden' });
  const uuid = await addCube(page, 'Block');
  await page.evaluate(pullCorner);
  const [block] = await describeObjects(page);
  await page.evaluate(() => globalThis.Corvane.Services.saveScenesManagerService.openUIAtSidebar());
  await page.focus(`${PANEL} .project-open:has-text("Box")`);
  await save(page);
  await expect.poll(() => page.evaluate(() => document.activeElement?.textContent)).toContain('Box');
  await openProject(page, 'Lid');
  expect(await namesOf(page)).toEqual([]);
  expect(await page.evaluate(readOwnMedia)).toEqual([[['sky', 6]], [['dots', 'Dots']]]);
  await openProject(page, 'Box');
  expect(await describeObjects(page)).toEqual([block]);
  // A film shows it elsewhere for a while: it is renamed meanwhile, and stays where it was.
  await page.evaluate((uuid) => {
    const { threejsService } = Corvane.Services;
    threejsService.getObjectByUUID(uuid)?.translateX(50).updateMatrixWorld();
    threejsService.renameObject(uuid, 'Cube');
  }, uuid);
  // Neither a tool nor a film goes on in another project.
  for (const [command, next] of [
    ['recordAnimation', 'Lid'],
    ['measurements', 'Box'],
  ] as const) {
    await pressToolbarEntry(page, command === 'measurements' ? 'Utilities' : 'Animation', command);
    await openProject(page, next);
    const isRecording = () => Corvane.Services.mainService.getAnimationRecordingStatus();
    expect([await activeToolId(page), await page.evaluate(isRecording)]).toEqual(['objects', false]);
  }
  expect(await describeObjects(page)).toEqual([{ ...block, name: 'Cube' }]);
  // What a tool holds goes to the project in which it was made.
  await page.evaluate(() => Corvane.Services.threejsService.selectAllObjects());
  await pressToolbarEntry(page, 'Modify', 'addVolume');
  await typeSetting(page, 'thickness', 4);
  await page.evaluate(() => Corvane.Services.saveScenesManagerService.openUIAtSidebar());
  await createProject(page, 'Rim');
  expect(await namesOf(page)).toEqual([]);
  await openProject(page, 'Box');
  expect((await listScene(page)).map(({ vertices }) => vertices)).toEqual([16]);

  await page.route(/\/api\/editor\/content\/personal\/project\/get\//, (route) => route.fulfill({ status: 500 }));
  await page.evaluate(() => globalThis.Corvane.Services.saveScenesManagerService.openUIAtSidebar());
  await expect.poll(() => page.locator(`${PANEL} .project-open:has-text("Box")`).count()).toBe(1);
  await page.click(`${PANEL} .project-open:has-text("Lid")`);
  await page.waitForSelector('.toast:has-text("Something went wrong"), .notification:has-text("Something went wrong")');
  await page.waitForSelector(PANEL, { state: 'hidden' });
  expect(await namesOf(page)).toEqual(['Cube']);
});

test('what the scene tree hides, locks and names is stored with the project', async () => {
  run = await ProjectsRun.start();
  const page = await openEditor();
  await createProject(page, 'Box');
  for (const name of ['Box', 'Lid']) await addCube(page, name);
  await page.evaluate(() => {
    Corvane.Services.threejsService.selectAllObjects();
    return Corvane.Services.groupingService.group();
  });
  await addCube(page, 'Cube');
  await waitForBuffer(page);
  await save(page);
  await page.evaluate(() => Corvane.Services.sceneTreeService.openSceneTreePanel());
  const row = (name: string) => page.locator('.tree-row', { hasText: name });
  for (const name of ['Meshes', 'group_1']) await row(name).locator('.tree-folder').click();
  for (const name of ['Lid', 'Cube']) await row(name).locator('.crv-icon-eye-open').click();
  // A tool shows the group as one solid; it gets its new name meanwhile, and keeps its parts.
  await page.evaluate(() => {
    const { threejsService } = Corvane.Services;
    threejsService.deselectAllObjects();
    threejsService.selectObject(threejsService.getAllRealObjects()[0]);
  });
  await pressToolbarEntry(page, 'Modify', 'simplifyShape');
  await typeSetting(page, 'smoothness', 2);
  await waitUntilFree(page);
  await page.evaluate(async () => {
    const { threejsService, toolsAPI } = Corvane.Services;
    threejsService.renameObject(threejsService.getAllRealObjects()[0], 'Case');
    await toolsAPI.complexTransform.cancelIfChosen();
  });
  expect(await namesOf(page)).toEqual(['Case', 'Cube']);
  await row('Meshes').locator('.crv-icon-lock').click();
  await waitForBuffer(page);
  await save(page);
  await row('Lid').locator('.tree-name').click();
  await page.keyboard.type('Cover');
  await page.keyboard.press('Enter');
  await waitForBuffer(page);
  await save(page);

  await page.reload();
  await waitForStart(page);
  await openProject(page, 'Box');
  const readFlags = () =>
    Corvane.Services.threejsService
      .getAllRealObjects()
      .map(({ visible, locked, geometry }) => [
        visible,
        locked,
        ...geometry._groupObject._children.map((part) => [part._name, part._visible]),
      ]);
  expect(await page.evaluate(readFlags)).toEqual([
    [true, true, ['Box', true], ['Cover', false]],
    [false, true],
  ]);
  expect(await namesOf(page)).toEqual(['Case', 'Cube']);
});

test('what an undo brings back into a workspace that is smaller by now is stored where it then stands', async () => {
  run = await ProjectsRun.start();
  const page = await openEditor();
  await createProject(page, 'Box');
  const uuid = await addCube(page, 'Cube');
  await page.evaluate((uuid) => Corvane.Services.threejsService.selectObject(uuid), uuid);
  const type = async (field: Locator, value: string) => {
    await field.fill(value);
    await page.keyboard.press('Enter');
  };
  for (const x of ['250', '0']) await type(page.getByRole('spinbutton', { name: 'X' }).first(), x);
  await page.evaluate(() => Corvane.Services.workspaceService.openWorkspaceDialog());
  await type(page.locator('#workspace-size input'), '300');
  await page.locator('#viewport_area').focus();
  await page.keyboard.press('Control+z');
  await expect.poll(async () => (await describeObjects(page))[0].matrix[12]).toBe(100);
  const before = await describeObjects(page);
  await waitForBuffer(page);
  await save(page);

  await page.reload();
  await waitForStart(page);
  await openProject(page, 'Box');
  expect(await describeObjects(page)).toEqual(before);
});

test('a scene that was no project can be saved under a name, and saved again', async () => {
  run = await ProjectsRun.start();
  const page = await openEditor();
  await page.evaluate(() => globalThis.Corvane.Events.hideProjectsList());
  await addCube(page, 'First');
  await page.evaluate(() => Corvane.Services.workspaceService.openWorkspaceDialog());
  await page.locator('#workspace-views').selectOption('2');
  await page.locator('#viewport_area').focus();
  await page.keyboard.press('Control+Shift+S');
  await page.locator('input:focus').fill('Named');
  await page.keyboard.press('Enter');
  await waitForProject(page, 'Named');
  // What was only tried in the open panel leaves the project again.
  await page.locator('.accordion-row:visible .crv-icon-close-animation').first().click();
  await page.locator('.modal-dialog button', { hasText: 'Yes' }).click();
  await expect.poll(() => page.evaluate(() => Corvane.Services.mainService.getViewportAmount())).toBe(1);
  await addCube(page, 'Second');
  expect(await page.evaluate(() => globalThis.Corvane.Services.sceneService.saveProject())).toBe(true);
  const storedViews = await page.evaluate(async () => {
    const { defaultStorageService, sceneService } = Corvane.Services;
    const stored = await defaultStorageService.loadProjectMetadataByToken(sceneService.getCurrentSceneToken());
    return stored?.gridSettings?.viewports;
  });
  expect(storedViews).toBe(1);
});

test('the key that saves stores all that is typed, where a panel waits for Done too, and lets the user type on', async () => {
  run = await ProjectsRun.start();
  const page = await openEditor();
  await page.evaluate(() => globalThis.Corvane.Events.hideProjectsList());
  const typeAndSave = async (...parts: string[]) => {
    for (const part of parts) {
      await page.keyboard.type(part);
      await page.keyboard.press('Control+s');
    }
  };
  const waitForSave = () =>
    page.waitForFunction(() => {
      const { defaultStorageService, sceneService } = Corvane.Services;
      const { activityLevel, unsavedChangesCount } = defaultStorageService.getStorageActivityLevel();
      return sceneService.isSceneLoaded() && activityLevel + unsavedChangesCount === 0;
    });
  await page.locator('.scene-object-name').dblclick();
  await page.keyboard.press('Control+a');
  // The first one makes a project of the scene, behind a dialog.
  await typeAndSave('Base ', 'pla');
  await waitForSave();
  await typeAndSave('te');
  await page.evaluate(() => Corvane.Services.workspaceService.openWorkspaceDialog());
  await page.locator('#workspace-size input').click();
  await typeAndSave('900', '.5');
  await waitForSave();
  const name = await page.evaluate(() => Corvane.Services.sceneService.getCurrentSceneName());
  await page.reload();
  await waitForStart(page);
  await openProject(page, name);
  expect(await namesOf(page)).toEqual(['Base plate']);
  expect(await page.evaluate(() => Corvane.Services.mainService.getGridSize())).toBe(900.5);

  await openViewTool(page, 'Utilities', 'measurements');
  await clickPoint(page, [-49, 100, 45]);
  await clickPoint(page, [45, 100, 49]);
  await page.locator('#measurementsLabel1input').click();
  await typeAndSave('5');
  await waitForNotice(page, 'The project is saved without the measure that you are typing. Press Enter to apply it.');
  await page.keyboard.press('Escape');

  await pressToolbarEntry(page, '3D Shapes', 'cylinder');
  await page.locator('[data-setting="height"] input[type=number]').click();
  await typeAndSave('85');
  await waitForNotice(
    page,
    'The project is saved without the changes made with Cylinder. Choose Done there to keep them.',
  );
});

/** Runs in the page: what it writes to the browser database fails, until there is room. */
function fillDisk(): void {
  const { put, delete: remove } = IDBObjectStore.prototype;
  const refuse = () => {
    throw new DOMException('', 'QuotaExceededError');
  };
  Object.assign(IDBObjectStore.prototype, { put: refuse, delete: refuse });
  addEventListener('room', () => Object.assign(IDBObjectStore.prototype, { put, delete: remove }), { once: true });
}

test('who starts a project on a full disk is told so, and saves it once there is room', async () => {
  run = await ProjectsRun.start();
  const page = await openEditor();
  await createProject(page, 'Box');
  const creation = '**/create/project/new';
  await page.evaluate(fillDisk);
  await page.route(creation, (route) => route.fulfill({ status: 507, json: { message: 'The disk is full.' } }));
  await page.getByText('File', { exact: true }).click();
  await page.getByText('New Project…').click();
  await page.locator('.new-project-name:focus').waitFor();
  await page.keyboard.type('Lid');
  await page.keyboard.press('Enter');
  await waitForNotice(page, 'The disk is full. Free some space and try again.');
  await waitUntilFree(page);
  await addCube(page, 'Cube');
  await page.unroute(creation);
  await page.evaluate(() => dispatchEvent(new Event('room')));
  await page.keyboard.press('Control+s');
  await waitForProject(page, 'Lid');
  await openProject(page, 'Box');
  await openProject(page, 'Lid');
  expect(await namesOf(page)).toEqual(['Cube']);
});
