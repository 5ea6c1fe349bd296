import type { Page } from 'playwright-core';
import { expect } from 'vitest';
import type { Triangles } from '../kernel/base/solids/triangles';
import { waitUntilFree } from './exchangeHands';
import type { WorldPoint } from './pickingHands';

export interface TestSolid extends Triangles {
  name: string;
  color?: [red: number, green: number, blue: number];
}

/** Adds the solids where they are, and selects them too; nothing goes into the history. */
export async function addSolids(page: Page, ...solids: TestSolid[]): Promise<void> {
  const plain = solids.map(({ positions, triangles, ...rest }) => ({
    ...rest,
    positions: [...positions],
    triangles: [...triangles],
  }));
  await page.evaluate(async (records) => {
    const { threejsService } = Corvane.Services;
    for (const { name, color, positions, triangles } of records) {
      const geometry = new THREEkv.Geometry();
      geometry.setVertices(Float64Array.from(positions));
      geometry.setFaces(Int32Array.from(triangles.flatMap((vertex, at) => (at % 3 === 2 ? [vertex, -1] : vertex))));
      const mesh = new THREEkv.Mesh(geometry, new THREEkv.PhongMaterial());
      if (color) mesh.getMaterialColors().set(color);
      const record = { mesh, name, isVisible: true, isLocked: false, skipUndo: true, skipSnap: true };
      await threejsService.addObjectToSceneByGeometryData(record);
      threejsService.selectObject(mesh);
    }
  }, plain);
}

/** No tool, no objects, no history and no messages. */
export async function startAfresh(page: Page): Promise<void> {
  await page.evaluate(async () => {
    const { toolsAPI, threejsService, undoRedoLogService } = Corvane.Services;
    await toolsAPI.complexTransform.cancelIfChosen();
    threejsService.deselectAllObjects();
    threejsService.deleteObjects(threejsService.getAllRealObjects());
    await undoRedoLogService.clearUndoLogs();
    document.querySelector('#toast-container')?.replaceChildren();
  });
}

export const activeTool = (page: Page) => page.evaluate(() => Corvane.Services.toolsAPI.complexTransform.tryGetId());

/** Until no panel closes any more, and no button takes a click for the second half of a double click. */
export async function waitForToolbar(page: Page): Promise<void> {
  await page.waitForFunction(() => {
    const { panelsManager, toolbarsManager } = Corvane.Services;
    const groups = toolbarsManager.getTopToolbar()?.groups ?? [];
    const buttons = groups.flatMap(({ groupButton, buttons }) => [...buttons, ...(groupButton ? [groupButton] : [])]);
    return !panelsManager.isToolSidebarClosing() && !buttons.some(({ blockClick }) => blockClick);
  });
}

/** Through its group of the toolbar. */
export async function pressToolbarEntry(page: Page, group: string, command: string): Promise<void> {
  await waitForToolbar(page);
  await page.hover(`[data-group-id="${group}"]`);
  await page.click(`[data-submenu-fullid$="/${command}"]`);
  await page.mouse.move(700, 800);
}

/** Opens a tool, named like its command, whose next press goes into the view: that is smaller once the panel stands. */
export async function openViewTool(page: Page, group: string, command: string): Promise<void> {
  await pressToolbarEntry(page, group, command);
  await page.waitForFunction((id) => Corvane.Services.toolsAPI.activeToolIs(id), command);
  await page.locator('body.right-panel-open .tool-panel:visible').first().waitFor();
}

export const panelButton = (page: Page, name: string) => page.locator(`.tool-panel button[name="${name}"]:visible`);

/** How many new objects a tool shows. */
export const countPreviews = (page: Page): Promise<number> =>
  page.evaluate(() => {
    const helpers = Corvane.Services.mainService.getSceneHelpers().children;
    return helpers.flatMap(({ children }) => children).filter((child) => child instanceof THREEkv.Mesh && child.name)
      .length;
  });

/** Waits until the tool has ended. */
export async function applyTool(page: Page): Promise<void> {
  await panelButton(page, 'apply').click();
  await expect.poll(() => activeTool(page)).toBeUndefined();
  await waitUntilFree(page);
}

/** In the panel of the difference: these are taken away from the others. */
export async function markSubtracted(page: Page, ...names: string[]): Promise<void> {
  await page.click('.boolean-objects .select-toggle');
  for (const name of names) await page.locator('.select-menu:visible').getByText(name, { exact: true }).click();
  await page.click('.boolean-panel .section-title');
}

/** Into the box beside a slider. */
export async function typeSetting(page: Page, name: string, value: number): Promise<void> {
  const box = page.locator(`[data-setting="${name}"] .numeric-box input`);
  await box.fill(String(value));
  await box.press('Enter');
}

export const flipSetting = (page: Page, name: string) => page.click(`[data-setting="${name}"] span > label`);

/** Some tools begin with the settings of their last use. */
export async function setSwitch(page: Page, name: string, on: boolean): Promise<void> {
  if ((await page.locator(`[data-setting="${name}"] span input`).isChecked()) !== on) await flipSetting(page, name);
}

/** Where a handle of the axis that Revolve turns about shows: the last of its colour moves the whole axis. */
export const findAxisHandle = (page: Page, color: number): Promise<WorldPoint> =>
  page.evaluate((color) => {
    const found: [number, number, number][] = [];
    Corvane.Services.mainService.getSceneHelpers().traverseVisible((object) => {
      const ink = Reflect.get(Object(Reflect.get(object, 'material')), 'color');
      if (object.type === 'Mesh' && ink?.getHex?.() === color)
        found.push(object.getWorldPosition(object.position.clone()).toArray());
    });
    return found[found.length - 1];
  }, color);
