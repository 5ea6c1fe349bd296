/*
 * Opens one project in two windows and checks what is left once both have saved. The first test
 * covers additions, clashing sizes, renaming and deletion; the second covers an unfinished trial
 * of a tool on an object that the other window has deleted. The order of the saves decides the
 * outcome, because the window that saves later meets what the earlier one stored. What counts is
 * read after a reload, so that it comes from the storage and not from the window's memory.
 */
import type { Page } from 'playwright-core';
import { afterEach, expect, test } from 'vitest';
import { addCube } from '../../editorPage';
import { listScene, waitForNotice } from '../../exchangeHands';
import { openMaterialTool } from '../../materialHands';
import { pressToolbarEntry, typeSetting } from '../../modellingHands';
import { createProject, openProject, PIXEL, save, waitForBuffer, waitForStart } from '../../projectHands';
import { ProjectsRun } from '../../projectsRun';

let run: ProjectsRun;
afterEach(() => run?.remove());

/** Sets the size of the object with this name. */
const resize = (page: Page, name: string, width: number) =>
  page.evaluate(
    ([name, width]) => {
      const { threejsService, objectTransformationsService } = Corvane.Services;
      // Typed values act on the selection, so whatever was selected before has to go first.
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
      // The picture has to be known under its name before `textureMap` can give the map for it
      // below. Storing it with the project is what lets it be found again after a reload.
      await ImageMaps.addCustomTexture(picture, url, 0, 0xffffff);
      storage.saveProjectTexture(token, picture, picture, {}, url);
      storage.updateSceneMaterialSettings(token, ImageMaps.getCustomData());
      const solid = threejsService.getObjectByUUID(uuid);
      // Stops at once on a wrong uuid, and narrows the type to objects that can carry maps.
      if (!solid || !('setMaterialMaps' in solid)) throw new Error('There is no solid.');
      // The step is begun before the change and completed after it, so the change is recorded as
      // an update of this solid.
      const step = undoRedoLogService.beginActionForUndo('material').objectUpdated(solid);
      // Only the first map is replaced; the range from 0 to 1 leaves any others as they are.
      solid.setMaterialMaps(solid.getMaterialMaps().fill(ImageMaps.textureMap[picture], 0, 1));
      step.operationCompleted();
    },
    [uuid, picture, PIXEL] as const,
  );

/**
 * Turns the first map of each solid into the id of its picture, giving lines such as "First:
 * wood". Objects without maps are left out, and sorting makes the order in the scene irrelevant.
 */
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
  const one = await run.openEditor();
  await createProject(one, 'Box');
  await addCube(one, 'Both');
  await waitForBuffer(one);
  await save(one);
  await cover(one, await addCube(one, 'First'), 'wood');
  await waitForBuffer(one);
  const { page: other, wasOffered } = await run.restart();
  expect(wasOffered).toBe(false);
  await openProject(other, 'Box');
  await cover(other, await addCube(other, 'Second'), 'stone');
  // Both windows now change the same side of the same cube, to 200 here and to 50 in the other
  // one, before either has saved it.
  await resize(other, 'Both', 200);
  await resize(one, 'Both', 50);
  await Promise.all([waitForBuffer(one), waitForBuffer(other)]);
  // The entries of the array are awaited in turn, so `other` saves first and its 200 keeps the
  // name. `one` saves second, meets the clash, stores its 50 as "Both (copy)" and reports it.
  expect([await save(other), await save(one)]).toEqual([true, true]);
  await one.waitForSelector(
    '.notification:has-text("in another window too: Both"), .toast:has-text("window too: Both")',
  );
  await one.reload();
  await waitForStart(one);
  await openProject(one, 'Box');
  const widths = (await listScene(one)).map(({ name, size }) => `${name} ${size[0]}`).sort();
  expect(widths).toEqual(['Both (copy) 50', 'Both 200', 'First 100', 'Second 100']);
  // Sorted, the two cubes called Both come first, so what is left from index 2 on are the two with
  // pictures.
  expect((await readCovers(one)).slice(2)).toEqual(['First: wood', 'Second: stone']);

  await one.evaluate(() => Corvane.Services.saveScenesManagerService.openUIAtSidebar());
  await createProject(one, 'Lid');
  // Runs inside the page, so it can use nothing from the scope of this test.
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
    // Box has been deleted, so the first entry of the list is Cap.
    const [cap] = saveScenesManagerService.getSavedScenesList();
    await defaultStorageService.renameSceneByToken(cap.token, 'Hood');
    await defaultStorageService.initiateManualSaving();
  });
  // `other` is not told of this change, so its list is opened anew before it is read.
  await other.evaluate(() => Corvane.Services.saveScenesManagerService.openUIAtSidebar());
  await expect.poll(() => other.evaluate(readList)).toEqual(['Hood']);
});

// Each row holds the tool's name for the title, the way to open it and the setting to change. One
// tool works on the material, the other on the shape.
test.each([
  ['Material', openMaterialTool, 'opacity'],
  ['Resolution', (page: Page) => pressToolbarEntry(page, 'Modify', 'resolution'), 'smoothness'],
])('what a tool tries on an object that another window has deleted is not stored: %s', async (_, open, setting) => {
  run = await ProjectsRun.start();
  const one = await run.openEditor();
  await createProject(one, 'Box');
  await addCube(one, 'Both');
  await waitForBuffer(one);
  await save(one);
  const other = await run.openEditor();
  await openProject(other, 'Box');
  const selectAll = (page: Page) => page.evaluate(() => Corvane.Services.threejsService.selectAllObjects());
  await selectAll(other);
  await other.evaluate(() => Corvane.Services.deletionService.deleteSelected());
  await waitForBuffer(other);
  // The deletion is stored before `one` saves, so `one` will meet an object that is gone from the
  // project.
  await save(other);

  await selectAll(one);
  await one.evaluate(() => {
    const { threejsService } = Corvane.Services;
    // A finished change, unlike the trial that follows. It has to be in the project after the
    // reload, along with the object.
    threejsService.renameObject(threejsService.getSelectedObjects()[0], 'Kept');
  });
  // Reads opacity and vertices together, so the same comparison notices a trial of either tool.
  const read = (page: Page) =>
    page.evaluate(() =>
      Corvane.Services.threejsService
        .getAllRealObjects()
        .map((object) => [object.name, object.getOpacity(), ...object.geometry.getVertices()]),
    );
  const before = await read(one);
  await open(one);
  await typeSetting(one, setting, 2);
  // The trial must be visible before saving, or the test would pass without having tried anything.
  await expect.poll(() => read(one)).not.toEqual(before);
  await waitForBuffer(one);
  expect(await save(one)).toBe(true);
  // Saving leaves the trial on the screen; only what is stored goes without it. Cancelling then
  // brings back the state from before the tool, and the reload has to show that same state.
  expect(await read(one)).not.toEqual(before);
  await one.evaluate(() => Corvane.Services.toolsAPI.complexTransform.tryCancelChanges());
  expect(await read(one)).toEqual(before);
  await one.reload();
  await waitForStart(one);
  await openProject(one, 'Box');
  expect(await read(one)).toEqual(before);
});
