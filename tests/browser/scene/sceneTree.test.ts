import type { Locator } from 'playwright-core';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { pressToolbarEntry } from '../../modellingHands';
import { type OpenEditor, openEditor } from '../../openEditor';

let editor: OpenEditor;

const row = (name: string): Locator =>
  editor.page.locator('.tree-row', { has: editor.page.locator('.tree-name', { hasText: new RegExp(`^${name}$`) }) });

/** Its state in the scene, whatever the tree shows. */
const readMesh = () =>
  editor.page.evaluate(() => {
    const [{ name, visible, locked, selected }] = Corvane.Services.threejsService.getAllRealObjects();
    return { name, visible, locked, selected };
  });

async function expectNameKept(): Promise<void> {
  const { page } = editor;
  await row('Lid').locator('.tree-name').click();
  await page.keyboard.type('Cover');
  await page.keyboard.press('Enter');
  const notice = page.locator('.toast', { hasText: 'Apply or cancel the tool in use first' });
  await notice.evaluate((shown) => shown.remove());
  await row('Lid').waitFor();
}

beforeAll(async () => {
  editor = await openEditor();
  await editor.page.evaluate(async () => {
    const { threejsService, sceneTreeService } = Corvane.Services;
    const [cube] = threejsService.getAllRealObjects();
    const other = cube.clone();
    other.name = 'Lid';
    await THREEkv.GeometryUtils.addToGroup(cube, other, false);
    await sceneTreeService.openSceneTreePanel();
  });
  for (const name of ['Meshes', 'mesh_1']) await row(name).locator('.tree-folder').click();
});

afterAll(() => editor?.close());

test('hiding the only part of a mesh hides the mesh', async () => {
  await row('Lid').locator('.crv-icon-eye-open').click();
  expect(await readMesh()).toMatchObject({ visible: false });
  await row('mesh_1').locator('.crv-icon-eye-closed').click();
  expect(await readMesh()).toMatchObject({ visible: true });
});

test('what is locked cannot be ticked', async () => {
  await row('mesh_1').locator('.crv-icon-lock').click();
  await row('mesh_1').locator('.tree-check').click();
  expect(await row('mesh_1').locator('input[type=checkbox]').isChecked()).toBe(false);
  expect(await readMesh()).toMatchObject({ locked: true, selected: false });
  await row('mesh_1').locator('.crv-icon-locked').click();
  await row('mesh_1').locator('.tree-check').click();
  expect(await readMesh()).toMatchObject({ locked: false, selected: true });
});

test('a tick leaves the keys to the editor, but for the space bar', async () => {
  const { page } = editor;
  const dialog = page.locator('.modal', { hasText: 'Delete' });
  await page.keyboard.press('Delete');
  await dialog.waitFor();
  await page.keyboard.press('Escape');
  await dialog.waitFor({ state: 'detached' });
  await row('mesh_1').locator('input[type=checkbox]').focus();
  await page.keyboard.press('Space');
  expect(await readMesh()).toMatchObject({ selected: false });
  await page.keyboard.press('Space');
  expect(await readMesh()).toMatchObject({ selected: true });
});

test('without a pointer the rows open and close, and their buttons act', async () => {
  const { page } = editor;
  await row('mesh_1').locator('input[type=checkbox]').focus();
  await page.keyboard.press('Shift+Tab');
  await page.keyboard.press('Enter');
  await row('Lid').waitFor({ state: 'detached' });
  await page.keyboard.press('Enter');
  await row('Lid').waitFor();
  for (let step = 0; step < 2; step++) await page.keyboard.press('Tab');
  await page.keyboard.press('Enter');
  expect(await readMesh()).toMatchObject({ visible: false });
  await page.keyboard.press('Control+z');
  await expect.poll(readMesh).toMatchObject({ visible: true, selected: true });
});

test('a new name can be undone', async () => {
  await row('mesh_1').locator('.tree-name').click();
  await editor.page.keyboard.type('Base');
  await editor.page.keyboard.press('Enter');
  expect(await readMesh()).toMatchObject({ name: 'Base' });
  await editor.page.keyboard.press('Control+z');
  await row('mesh_1').waitFor();
  expect(await readMesh()).toMatchObject({ name: 'mesh_1' });
});

test('what a row hides or locks can be undone and redone, parts included', async () => {
  const { page } = editor;
  const readFlags = () =>
    page.evaluate(() => {
      const [mesh] = Corvane.Services.threejsService.getAllRealObjects();
      const flags = [[mesh.visible, mesh.locked]];
      mesh.traverseParts(({ _visible, _locked }) => flags.push([_visible, _locked]));
      return flags;
    });
  const before = await readFlags();
  for (const name of ['Lid', 'mesh_1', 'Meshes']) {
    for (const icon of ['eye-open', 'lock']) {
      await row(name).locator(`.crv-icon-${icon}`).click();
      const after = await readFlags();
      expect(after).not.toEqual(before);
      await page.keyboard.press('Control+z');
      await expect.poll(readFlags).toEqual(before);
      await page.keyboard.press('Control+y');
      await expect.poll(readFlags).toEqual(after);
      await page.keyboard.press('Control+z');
      await expect.poll(readFlags).toEqual(before);
    }
  }
});

test('the tree neither locks, deselects nor renames parts of what a tool works on', async () => {
  const { page } = editor;
  await pressToolbarEntry(page, 'Modify', 'resolution');
  await page.locator('.finalize-link:visible').waitFor();
  await page.locator('.title-link', { hasText: 'Scene Tree' }).click();
  for (const [name, control, reason] of [
    ['Lid', '.crv-icon-lock', 'The tool in use needs these objects'],
    ['mesh_1', '.crv-icon-lock', 'The tool in use needs these objects'],
    ['mesh_1', '.tree-check', 'needs the present selection'],
  ] as const) {
    await row(name).locator(control).click();
    const notice = page.locator('.toast', { hasText: reason });
    await notice.evaluate((shown) => shown.remove());
    expect(await row('mesh_1').locator('input[type=checkbox]').isChecked()).toBe(true);
    expect(await readMesh()).toMatchObject({ locked: false, selected: true });
  }
  await expectNameKept();
  await page.locator('.close-link:visible').first().click();
});

test('a film shows the object where it is not to be stored with the name of a part', async () => {
  const { page } = editor;
  await pressToolbarEntry(page, 'Animation', 'recordAnimation');
  await page.evaluate(() => {
    const { objectTransformationsService, threejsService } = Corvane.Services;
    const place = threejsService.getAllRealObjects()[0].position.clone().set(100, 0, 0);
    objectTransformationsService.applyTypedValues(place, 'move');
  });
  await pressToolbarEntry(page, 'Animation', 'stopRecordingAnimation');
  await pressToolbarEntry(page, 'Animation', 'playAnimation');
  await page.locator('.btn-auto-focus:visible').click();
  await page.locator('#animationTimeline').waitFor();
  await expectNameKept();
  await page.click('#animationTimeline [name="close"]');
});
