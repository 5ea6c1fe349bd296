import type { Locator, Page } from 'playwright-core';
import { SphereGeometry } from 'three';
import { afterEach, expect, test } from 'vitest';
import { writeBinaryStl } from '../../../libs/assimp/core/writers/writeStl';
import { addCube, addSketch, describeObjects } from '../../editorPage';
import { toModelMesh } from '../../exchangeFiles';
import { countUndoSteps, dropFiles, listScene, waitForNotice, waitUntilFree } from '../../exchangeHands';
import { openViewTool, pressToolbarEntry, typeSetting } from '../../modellingHands';
import { clickPoint } from '../../pickingHands';
import {
  createProject,
  namesOf,
  openProject,
  PANEL,
  PLAN,
  save,
  waitForBuffer,
  waitForProject,
  waitForStart,
} from '../../projectHands';
import { ProjectsRun } from '../../projectsRun';

let run: ProjectsRun;
afterEach(() => run?.remove());

const PICTURE = `data:image/png;base64,${Buffer.from([137, 80, 78, 71, 1, 2, 3]).toString('base64')}`;

const RED_VIGNETTE = { color: 'ff0000', intensity: 0.25 };

const SAVE_BUTTON = '.top-right-menus .icon-button:has(.crv-icon-save)';

const waitForState = (page: Page, text: string) => page.waitForSelector(`.storage-state:text-is("${text}")`);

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
  const page = await run.openEditor();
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
  await page.evaluate((vignettePass) => {
    const { mainService, sceneUpdatesQueue } = globalThis.Corvane.Services;
    mainService.applyEnvironment({ ...mainService.readEnvironment(), vignettePass }, true);
    sceneUpdatesQueue.gridSettingsUpdated();
  }, RED_VIGNETTE);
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
      vignette: mainService.readEnvironment().vignettePass,
      undo: undoRedoLogService.getUndoCounter(),
    };
  });
  expect(state).toEqual({
    nextName: 'cube_5',
    picture: [137, 80, 78, 71, 1, 2, 3],
    grid: [700, 50],
    vignette: RED_VIGNETTE,
    undo: 0,
  });
  expect(await page.evaluate(readOwnMedia)).toEqual([[['sky', 6]], [['dots', 'Dots']]]);
  expect(await page.evaluate(readReferenceImages)).toEqual([['plan.svg', 'bottom', 300, -1]]);

  await page.clock.install();
  await addCube(page, 'Cube two');
  await page.clock.runFor(1000);
  await waitForState(page, 'Auto-save in about 4 minutes');
  await page.clock.fastForward(5 * 60_000);
  await waitForState(page, 'All changes saved');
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
  const page = await run.openEditor();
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

test('what an undo has brought back before it failed is stored whole with its next change', async () => {
  run = await ProjectsRun.start();
  const page = await run.openEditor();
  await createProject(page, 'Half');
  const back = await addCube(page, 'Back');
  await addCube(page, 'Broken');
  await waitForBuffer(page);
  await page.evaluate(() => Corvane.Services.deletionService.deleteAll(undefined, true));
  await waitForBuffer(page);
  await save(page);
  await page.evaluate(async (back) => {
    const { threejsService, undoRedoService } = Corvane.Services;
    const { addToScene } = threejsService;
    threejsService.addToScene = async (object, options) =>
      object.name === 'Broken' ? false : addToScene(object, options);
    await Promise.resolve(undoRedoService.undo()).catch(() => {});
    const until = Date.now() + 10_000;
    while (!threejsService.getObjectByUUID(back) && Date.now() < until)
      await new Promise((done) => setTimeout(done, 20));
    threejsService.renameObject(back, 'Renamed');
  }, back);
  await waitForBuffer(page);
  await save(page);
  await page.reload();
  await waitForStart(page);
  await openProject(page, 'Half');
  expect(await namesOf(page)).toEqual(['Renamed']);
});

const activeToolId = (page: Page) => page.evaluate(() => Corvane.Services.toolsAPI.activeToolId());

test('changing between projects loses nothing', async () => {
  run = await ProjectsRun.start();
  const page = await run.openEditor();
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
  // Nor do lights that wait for Done: they stay with the project.
  await page.evaluate(() => Corvane.Services.environmentService.openEnvironmentPanel());
  await page.click('.setting-row:has([data-setting="smaaPassUsed"]) label');
  for (const [name, isSmooth] of [
    ['Lid', false],
    ['Box', true],
  ] as const) {
    await openProject(page, name);
    expect(await page.evaluate(() => Corvane.Services.mainService.readEnvironment().smaaPassUsed)).toBe(isSmooth);
  }
  // What a tool holds goes to the project in which it was made.
  await page.evaluate(() => Corvane.Services.threejsService.selectAllObjects());
  await pressToolbarEntry(page, 'Modify', 'addVolume');
  await typeSetting(page, 'thickness', 4);
  await page.evaluate(() => Corvane.Services.saveScenesManagerService.openUIAtSidebar());
  await createProject(page, 'Rim');
  expect(await namesOf(page)).toEqual([]);
  await openProject(page, 'Box');
  expect((await listScene(page)).map(({ vertices }) => vertices)).toEqual([16]);
  // A film is at hand as soon as its project is open.
  await pressToolbarEntry(page, 'Animation', 'recordAnimation');
  await page.evaluate((uuid) => {
    const { coloringService, threejsService } = Corvane.Services;
    threejsService.selectObject(uuid);
    coloringService.storeInitialState(true);
    coloringService.setSelectionColor('#ff0000');
    return coloringService.finalizeColorChanges('#ff0000');
  }, uuid);
  await pressToolbarEntry(page, 'Animation', 'stopRecordingAnimation');
  await pressToolbarEntry(page, 'Animation', 'playAnimation');
  await page.click('.btn-auto-focus:visible');
  await page.click('#animationTimeline [name="finalize"]');
  for (const name of ['Lid', 'Box']) await openProject(page, name);
  await page.waitForSelector('.most-used-tools [aria-label="Play Animation"]:not(.disabled)');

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
  const page = await run.openEditor();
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
  const page = await run.openEditor();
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
  const page = await run.openEditor();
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
  const page = await run.openEditor();
  await page.evaluate(() => globalThis.Corvane.Events.hideProjectsList());
  const typeAndSave = async (...parts: string[]) => {
    for (const part of parts) {
      await page.keyboard.type(part);
      await page.keyboard.press('Control+s');
    }
  };
  const isSaved = () =>
    page.evaluate(() => {
      const { defaultStorageService, sceneService } = Corvane.Services;
      const { activityLevel, pendingChangesCount, unsavedChangesCount } =
        defaultStorageService.getStorageActivityLevel();
      return sceneService.isSceneLoaded() && activityLevel + pendingChangesCount + unsavedChangesCount === 0;
    });
  // A save begins a moment after its key, and takes along what a panel shows by then.
  const waitForSave = async () => {
    for (let calm = 0; calm < 5; calm = (await isSaved()) ? calm + 1 : 0) await page.waitForTimeout(100);
  };
  await page.locator('.scene-object-name').dblclick();
  await page.keyboard.press('Control+a');
  // The first one makes a project of the scene, behind a dialog.
  await typeAndSave('Base ', 'pla');
  await waitForSave();
  await typeAndSave('te');
  await waitForSave();
  await page.evaluate(() => Corvane.Services.workspaceService.openWorkspaceDialog());
  await page.locator('#workspace-size input').click();
  await page.keyboard.type('800');
  await page.keyboard.press('Enter');
  await waitForState(page, 'All saved except Workspace Settings');
  await page.locator('#workspace-size input').click();
  await typeAndSave('900', '.5');
  await page.locator('.setting-colors .color-picker-swatch:not(.disabled):visible').last().click();
  await page.locator('.color-picker [data-setting="color"]').click();
  await page.keyboard.press('Control+a');
  await typeAndSave('#123', '456');
  await waitForSave();
  const name = await page.evaluate(() => Corvane.Services.sceneService.getCurrentSceneName());
  await page.reload();
  await waitForStart(page);
  await openProject(page, name);
  expect(await namesOf(page)).toEqual(['Base plate']);
  const { size, lineColor } = await page.evaluate(() => Corvane.Services.mainService.getGridSettings());
  expect([size, lineColor.XZ]).toEqual([900.5, '123456']);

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
    'The project is saved without the changes made with Cylinder. Confirm them there, then save again.',
  );
  await waitForState(page, 'All saved except Cylinder');
  await page.getByRole('button', { name: 'Done', exact: true }).last().click();
  await page.locator('.storage-state', { hasText: 'Auto-save' }).waitFor();
  await page.keyboard.press('Control+s');
  await waitForState(page, 'All changes saved');
});
