import type { Page } from 'playwright-core';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { type OpenEditor, openEditor } from '../../openEditor';

let editor: OpenEditor;
let page: Page;

beforeAll(async () => {
  editor = await openEditor();
  page = editor.page;
});
afterAll(() => editor?.close());

const openWorkspace = () => page.evaluate(() => Corvane.Services.workspaceService.openWorkspaceDialog());
const openPreferences = () => page.evaluate(() => Corvane.Services.preferencesService.openPreferenceDialog());
const readWorkspace = () =>
  page.evaluate(() => {
    const { mainService, threejsService, workspaceService } = Corvane.Services;
    const objects = threejsService.getAllRealObjects();
    const right = objects.length > 0 ? threejsService.getObjectsContainerBox(objects).max.x : 0;
    const [size, step, views] = [mainService.getGridSize(), mainService.getGridStep(), mainService.getViewportAmount()];
    return { size, step, views, units: workspaceService.getUnits(), right };
  });

async function type(field: string, value: string): Promise<void> {
  await page.locator(`${field} input`).fill(value);
  await page.keyboard.press('Enter');
}

async function reload(): Promise<void> {
  // Reading waits for what is still being written, which a reload would cut off.
  await page.evaluate(() => {
    const storage = Corvane.Services.IndexedDbStorage();
    return new Promise<void>((resolve, reject) =>
      storage.getObjectFromStorageById('userSettings', 'preferences', () => resolve(), reject),
    );
  });
  await page.reload();
  await page.waitForFunction(() => document.body.classList.contains('app-loaded'));
  await page.evaluate(() => globalThis.Corvane.Events.hideProjectsList());
}

const confirm = (answer: string) => page.locator('.modal-dialog button', { hasText: answer }).click();

test('an undo leaves alone what a tool has put a little beyond the walls', async () => {
  await page.evaluate(() => {
    const { threejsService } = Corvane.Services;
    threejsService.deselectAllObjects();
    const [cube] = threejsService.getAllRealObjects();
    cube?.position.setX(2);
    cube?.scale.setX(7.04);
    cube?.updateMatrixWorld();
  });
  const readHistory = () => page.evaluate(() => Corvane.Services.undoRedoLogService.getUndoCounter());
  const steps = await readHistory();
  await page.locator('#viewport_area').focus();
  await page.keyboard.press('Control+a');
  await expect.poll(readHistory).toBe(steps + 1);
  await page.keyboard.press('Control+z');
  await expect.poll(readHistory).toBe(steps);
  expect(await readWorkspace()).toMatchObject({ right: 354, size: 700 });
  await page.evaluate(() => Corvane.Services.threejsService.getAllRealObjects()[0]?.scale.setX(1));
});

test('the workspace keeps room for two steps, and for the objects that stand in it', async () => {
  await page.evaluate(async () => {
    const { threejsService, mainService } = Corvane.Services;
    const [cube] = threejsService.getAllRealObjects();
    cube?.position.setX(250);
    cube?.updateMatrixWorld();
    mainService.updateHolder();
  });
  const before = { size: 700, step: 50, views: 1, units: 'mm', right: 300 };
  expect(await readWorkspace()).toEqual(before);
  await openWorkspace();
  await type('#workspace-size', '500');
  await confirm('No');
  await expect.poll(() => page.locator('#workspace-size input').inputValue()).toBe('700');
  expect(await readWorkspace()).toEqual(before);
  await type('#workspace-size', '500');
  await confirm('Yes');
  await expect.poll(readWorkspace).toEqual({ ...before, size: 500, right: 250 });
  await page.locator('#viewport_area').focus();
  await page.keyboard.press('Control+z');
  await expect.poll(readWorkspace).toEqual(before);

  await page.evaluate(() => {
    const { threejsService } = Corvane.Services;
    threejsService.deleteObjects([...threejsService.getAllRealObjects()]);
  });
  await type('#workspace-step', '0.05');
  await expect.poll(async () => (await readWorkspace()).step).toBe(0.1);
  await type('#workspace-step', '100');
  await type('#workspace-size', '150');
  await expect.poll(async () => (await readWorkspace()).size).toBe(200);
});

test('discarded edits of the workspace go, applied ones are there after a new start', async () => {
  await page.locator('#workspace-views').selectOption('2');
  await page.locator('#workspace-units').selectOption('true');
  await expect.poll(readWorkspace).toMatchObject({ views: 2, units: 'in' });
  await expect.poll(() => page.locator('#workspace-size input').inputValue()).toBe('7.874');
  // The project takes over what is only tried here when other settings are applied meanwhile.
  await page.evaluate(() => {
    const { eventManagerService: events, mainService } = Corvane.Services;
    const note = (settings: unknown) => Object.assign(window, { keptWorkspace: settings });
    events.Central.WorkspaceSettingsApplied.subscribe(note, 'tests/settings');
    events.workspaceSettingsApplied(mainService.getGridSettings());
  });
  await page.locator('.accordion-row:visible .crv-icon-close-animation').first().click();
  await confirm('Yes');
  await expect.poll(readWorkspace).toMatchObject({ size: 700, views: 1, units: 'mm' });
  await expect.poll(() => page.evaluate(() => Reflect.get(window, 'keptWorkspace'))).toMatchObject({ viewports: 1 });
  const stored = await page.evaluate(() => Corvane.Services.corvanePluginService.getPanelSettings('gridSettings'));
  expect(stored).toMatchObject({ size: 700, step: 50, changeUnits: false });

  await openWorkspace();
  await page.locator('#workspace-views').selectOption('2');
  await page.locator('#workspace-units').selectOption('true');
  await page.locator('.panel-actions .btn-main:visible').click();
  await expect.poll(() => page.locator('#workspace-units').isVisible()).toBe(false);
  await reload();
  expect(await readWorkspace()).toMatchObject({ size: 700, views: 2, units: 'in' });
});

test('a theme tried in the preferences goes when discarded and stays when applied', async () => {
  const isDark = () => page.evaluate(() => document.body.classList.contains('dark-mode'));
  const wasDark = await isDark();
  const other = wasDark ? 'light' : 'dark';
  await openPreferences();
  await page.locator('#preference-theme').selectOption(other);
  await expect.poll(isDark).toBe(!wasDark);
  await page.locator('.accordion-row:visible .crv-icon-close-animation').first().click();
  await confirm('Yes');
  await expect.poll(isDark).toBe(wasDark);

  await openPreferences();
  await page.locator('#preference-theme').selectOption(other);
  await page.locator('#preference-history').selectOption('40');
  await page.locator('.panel-actions .btn-main:visible').click();
  await expect.poll(() => page.locator('#preference-theme').isVisible()).toBe(false);
  await reload();
  expect(await isDark()).toBe(!wasDark);
  expect(await page.evaluate(() => Corvane.Services.preferencesService.getMaxHistoryLogLimit())).toBe(40);

  await openWorkspace();
  await page.evaluate(() => Corvane.Services.preferencesService.toggleLightMode());
  await expect.poll(() => page.locator('#workspace-theme').inputValue()).toBe(wasDark ? 'dark' : 'light');
  await page.locator('.accordion-row:visible .crv-icon-close-animation').first().click();
  await expect.poll(() => page.locator('#workspace-theme').isVisible()).toBe(false);
});

test('defaults that are tried and refused leave what the user keeps, and the floor its colour', async () => {
  const readKept = () =>
    page.evaluate(() => {
      const { corvanePluginService } = Corvane.Services;
      return ['preferences', 'saveSettings', 'gridSettings'].map((id) => corvanePluginService.getPanelSettings(id));
    });
  const readFloor = () => page.evaluate(() => Corvane.Services.mainService.getGrid().getColorPlane('XZ'));
  const tryDefaults = () => page.getByRole('button', { name: 'Reset Defaults' }).click();
  const beginDarkProject = () => page.evaluate(() => Corvane.Services.preferencesService.loadNewProjects('mm', 'dark'));
  await beginDarkProject();
  await page.evaluate(() => Corvane.Services.mainService.getGrid().setColorPlane('#aa2222', 'XZ'));
  const kept = await readKept();
  await openPreferences();
  await tryDefaults();
  await expect.poll(readFloor).not.toBe('aa2222');
  // It keeps its theme, and nothing else of what is tried.
  await beginDarkProject();
  await page.locator('.accordion-row:visible .crv-icon-close-animation').first().click();
  await confirm('Yes');
  await expect.poll(readFloor).toBe('aa2222');

  await page.evaluate(() => {
    const [cube] = Corvane.Services.threejsService.getAllRealObjects();
    cube?.position.setX(500);
    cube?.updateMatrixWorld();
  });
  await openWorkspace();
  await tryDefaults();
  await confirm('No');
  await page.locator('.panel-actions .btn-main:visible').waitFor();
  expect(await readKept()).toEqual(kept);
  await page.evaluate(() => Corvane.Services.workspaceService.closePanel());
  await page.evaluate(() => Corvane.Services.threejsService.getAllRealObjects()[0]?.position.setX(0));
});

test('an editor whose workspace keeps a vignette, and lights in their place, starts with them', async () => {
  const read = () =>
    page.evaluate(() => {
      const { mainService } = Corvane.Services;
      const { vignettePassUsed, lights } = mainService.readEnvironment();
      return { hasVignette: vignettePassUsed, turn: lights.turn, step: mainService.getGridStep() };
    });
  await page.evaluate(() => {
    const { cameraService, mainService } = Corvane.Services;
    for (const view of mainService.getViewport().views.keys()) cameraService.focusOnSide('back', view);
  });
  const readTurn = () =>
    page.evaluate(() => Corvane.Services.mainService.getSceneDefaultLights().quaternion.toArray().map(Math.round));
  await expect.poll(readTurn).toEqual([0, 1, 0, 0]);
  await page.evaluate(() => Corvane.Services.environmentService.openEnvironmentPanel());
  await page.click('[data-setting="vignettePassUsed"] label');
  await page.click('[data-setting="sceneLightsDocked"] label');
  await page.click('.environment-settings [name="apply"]');
  await page.locator('.environment-settings').waitFor({ state: 'hidden' });
  await openWorkspace();
  await type('#workspace-step', '70');
  await page.locator('.panel-actions .btn-main:visible').click();
  await expect.poll(() => page.locator('#workspace-step').isVisible()).toBe(false);
  const applied = await read();
  expect(applied.hasVignette).toBe(true);
  await reload();
  expect(await read()).toEqual(applied);
  expect(await readTurn()).toEqual([0, 1, 0, 0]);
});

test('the lights are placed by the axes and in the unit of the workspace, also when these change meanwhile', async () => {
  const place = page.locator('[data-lightid="Key Light"] .axis-input');
  const readPlace = () =>
    place.evaluateAll((all) => all.map((one) => `${one.textContent?.trim()} ${one.querySelector('input')?.value}`));
  const setWorkspace = (orientation: 'XYZ' | 'XZY', units: 'mm' | 'in') =>
    page.evaluate(
      ([orientation, units]) => {
        const { mainService, eventManagerService } = Corvane.Services;
        mainService.setOrientation(orientation);
        mainService.setUnits(units);
        eventManagerService.unitsChanged(units);
      },
      [orientation, units] as const,
    );
  await setWorkspace('XZY', 'mm');
  await page.evaluate(() => Corvane.Services.environmentService.openEnvironmentPanel());
  await expect.poll(readPlace).toEqual(['X -330', 'Y 600', 'Z -270']);
  await setWorkspace('XYZ', 'in');
  await expect.poll(readPlace).toEqual(['X -12.9921', 'Y -10.6299', 'Z 23.622']);
  await place.last().locator('input').fill('10');
  await page.keyboard.press('Tab');
  await setWorkspace('XZY', 'mm');
  await expect.poll(readPlace).toEqual(['X -330', 'Y 254', 'Z -270']);
});

test('the marker of a light goes with the panel', async () => {
  const isShown = () =>
    page.evaluate(() => Corvane.Services.mainService.getMainScene().getObjectByName('Key LightHelper')?.visible);
  await page.locator('[data-lightid="Key Light"] .setting-row span > label').click();
  await expect.poll(isShown).toBe(true);
  await page.locator('.accordion-row:visible .crv-icon-close-animation').first().click();
  await confirm('Yes');
  await expect.poll(isShown).toBe(false);
});
