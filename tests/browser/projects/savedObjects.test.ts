/*
 * Drives the editor in a browser to check objects that are saved apart from any project. The first
 * test takes one cube along the whole path: into a folder, to the cloud and back to this computer,
 * into the scene by button and by drag, and finally out of the list. The second brings a cube with
 * a picture into a project where the same picture name means something else. A test starts its own
 * run in `run`, which the hook removes afterwards, and its steps build on the state that earlier
 * ones left.
 */
import { afterEach, expect, test } from 'vitest';
import { addCube, describeObjects } from '../../editorPage';
import { countUndoSteps, listScene, undo, waitForNotice } from '../../exchangeHands';
import { createProject, PIXEL, PLAN, waitForStart } from '../../projectHands';
import { ProjectsRun } from '../../projectsRun';

let run: ProjectsRun;
afterEach(() => run?.remove());

async function openEditor() {
  const page = await run.openWindow();
  await waitForStart(page);
  return page;
}

/** Runs in the page: the share of the picture that is not background. */
function measureObject(image: Element): number {
  // A picture that has not loaded yet has a natural width of 0 and measures 0, so a caller that
  // polls just tries again.
  if (!(image instanceof HTMLImageElement) || !image.naturalWidth) return 0;
  const { naturalWidth: width, naturalHeight: height } = image;
  const context = new OffscreenCanvas(width, height).getContext('2d');
  context?.drawImage(image, 0, 0);
  // A 32-bit number holds one whole RGBA pixel, so two pixels compare as two numbers. The top left
  // pixel stands for the background: with 25 of 100 pixels unlike it, the result is 0.25. Without
  // a context, the four zero bytes make a single pixel and the result is 0.
  const pixels = new Uint32Array(context?.getImageData(0, 0, width, height).data.buffer ?? new ArrayBuffer(4));
  return pixels.filter((pixel) => pixel !== pixels[0]).length / pixels.length;
}

test('saved objects go into a folder, to the cloud and back into the scene as one step', async () => {
  run = await ProjectsRun.start();
  const page = await openEditor();
  await createProject(page, 'Box');
  await addCube(page, 'Cube');
  const saveAll = () =>
    page.evaluate(() => {
      Corvane.Services.threejsService.selectAllObjects();
      return Corvane.Services.saveObjectsManagerService.saveSelectedSceneObjectsOnComputer();
    });
  const setGrid = (size: number, step: number) =>
    page.evaluate(([size, step]) => Corvane.Services.mainService.setGridSize(size, step), [size, step] as const);
  // This grid is saved along with the object. It is changed to 700 and 10 further down, so that
  // finding 762.5 and 0.5 again proves that the object brought them back.
  await setGrid(762.5, 0.5);
  // Where a smaller workspace has its wall.
  await page.evaluate(() => {
    const [cube] = Corvane.Services.threejsService.getAllRealObjects();
    cube.position.x = 330;
    // Setting a position leaves matrixWorld as it was until it is worked out anew, so code that
    // reads the matrix would still see the old place.
    cube.updateMatrixWorld();
  });
  // A dialog that can't open leaves nothing hidden.
  await page.route('**/save-object.html', (route) => route.fulfill({ status: 404 }), { times: 1 });
  // This save uses up the one 404, so the next one gets the real dialog. A visible grid is the
  // sign that the scene is shown again.
  await saveAll();
  await page.waitForFunction(() => Corvane.Services.mainService.getGrid().visible);
  await saveAll();
  await page.click('.modal.in .btn:has(.crv-icon-folder)');
  await page.fill('.folder-choice input', 'Lids');
  await page.press('.folder-choice input', 'Enter');
  await expect.poll(() => page.inputValue('.folder-choice select')).not.toBe('');
  // Nothing is saved beside a folder that was asked for.
  await page.fill('.folder-choice input', 'Parts');
  await page.route('**/my/folders', (route) => route.fulfill({ status: 400 }), { times: 1 });
  // The refusal holds for one request. This Enter ends in the notice with the dialog still open,
  // and the second Enter makes the folder and saves.
  await page.press('.object-name', 'Enter');
  await waitForNotice(page, 'The folder could not be changed');
  await page.press('.object-name', 'Enter');
  await page.waitForFunction(() => Corvane.Services.saveObjectsManagerService.getSavedObjectsCount() === 1);

  await page.evaluate(() => Corvane.Services.saveObjectsManagerService.openUIAtSidebar());
  // Whatever a folder's dialog ends with, the list shows what stands above it.
  const addFolder = () => page.click('.saved-objects-bar .crv-icon-add-to-folder');
  await addFolder();
  await page.fill('.modal.in input', '  ');
  await page.keyboard.press('Enter');
  await waitForNotice(page, 'Please give it a name');
  await page.fill('.modal.in input', 'Empty');
  await page.keyboard.press('Enter');
  await page.click('.folder-entry:text("Empty")');
  // The new folder is open and holds nothing, so the object leaves the list although it is still
  // saved.
  await page.waitForSelector('.saved-object', { state: 'detached' });
  await addFolder();
  await page.waitForSelector('.modal.in');
  await page.keyboard.press('Escape');
  await page.waitForSelector('.saved-object');
  await page.click('.folder-entry:text("Parts")');
  // More than a fifth of the pixels must differ from the corner, which a blank picture can't
  // reach.
  await expect.poll(() => page.locator('.saved-object img').evaluate(measureObject)).toBeGreaterThan(0.2);
  await page.click('.saved-object .crv-icon-cloud');
  await page.click('.modal.in :text("Move to the cloud")');
  await page.waitForSelector('.saved-object > .panel-note:has-text("Cloud")');
  await page.click('.saved-object button .crv-icon-this-computer');
  await page.click('.modal.in :text("Copy to this computer")');
  // Moving left one entry, in the cloud; copying back makes a second. This locator picks the local
  // one, and its deletion below leaves the cloud entry to be added to the scene.
  const taken = page.locator('.saved-object:has-text("This computer")');
  await expect.poll(() => taken.locator('img').evaluate(measureObject)).toBeGreaterThan(0.2);
  await taken.locator('.crv-icon-menu-delete').click();
  await page.click('.modal.in :text-is("Yes")');
  await taken.waitFor({ state: 'detached' });
  await setGrid(700, 10);
  await page.click('.saved-object .crv-icon-add-to-scene');
  // The two steps are the cube from the start and the whole insertion. The changed grid must not
  // count as a third, and the one undo below takes it back too.
  await expect.poll(() => countUndoSteps(page)).toBe(2);
  const readGrid = () => page.evaluate(() => Corvane.Services.mainService.getGridSettings());
  expect(await readGrid()).toMatchObject({ size: 762.5, step: 0.5 });
  const [original, copy] = await describeObjects(page);
  // The copy has a uuid of its own, so that is evened out before everything else is compared.
  expect({ ...copy, uuid: original.uuid }).toEqual(original);
  await undo(page);
  expect(await readGrid()).toMatchObject({ size: 700 });
  await page.dragAndDrop('.saved-object-picture', '#corvane-canvas');
  await expect.poll(() => countUndoSteps(page)).toBe(2);
  await undo(page);

  // With nothing selected in the scene, the Delete key goes to the saved object that was clicked.
  // The cube in the scene has to survive it.
  await page.evaluate(() => Corvane.Services.threejsService.deselectAllObjects());
  await page.click('.saved-object-picture');
  await page.keyboard.press('Delete');
  await page.getByText('Are you sure you want delete saved object').waitFor();
  await page.click('.modal.in :text-is("Yes")');
  await page.waitForSelector('.saved-object', { state: 'detached' });
  expect(await describeObjects(page)).toHaveLength(1);
});

test("a saved object does not show another project's picture in place of its own", async () => {
  run = await ProjectsRun.start();
  const page = await openEditor();
  // The empty `then` drops what the call resolves with, as evaluate would otherwise try to send it
  // back from the page.
  const addPicture = (url: string) =>
    page.evaluate((url) => THREEkv.ImageMaps.addCustomTexture('photo', url, 0, 0).then(() => {}), url);
  await createProject(page, 'Box');
  await addCube(page, 'Cube');
  await addPicture(PIXEL);
  await page.evaluate(() => {
    Corvane.Services.threejsService.selectAllObjects();
    const [cube] = Corvane.Services.threejsService.getAllRealObjects();
    if (cube instanceof THREEkv.Mesh) Corvane.Services.materialService.applyTextureMap(cube, 0, 'photo');
    // Not returned, so evaluate doesn't wait for a save whose dialog is only answered by the next
    // step.
    void Corvane.Services.saveObjectsManagerService.saveSelectedSceneObjectsOnComputer();
  });
  await page.press('.modal.in .object-name', 'Enter');
  await page.waitForFunction(() => Corvane.Services.saveObjectsManagerService.getSavedObjectsCount() === 1);

  await page.evaluate(() => Corvane.Services.saveScenesManagerService.openUIAtSidebar());
  await createProject(page, 'Lid');
  // The same name, 'photo', now belongs to a different picture. An object that looked its picture
  // up by name alone would turn up with this one.
  await addPicture(`data:image/svg+xml,${encodeURIComponent(PLAN)}`);
  await page.evaluate(() => Corvane.Services.saveObjectsManagerService.openUIAtSidebar());
  await page.click('.saved-object .crv-icon-add-to-scene');
  await page.getByText('Cube comes without pictures of your own').waitFor();
  await expect.poll(async () => (await listScene(page)).map(({ picture }) => picture)).toEqual([0]);
});
