import type { Page } from 'playwright-core';
import { describeObjects } from './editorPage';

export const PANEL = '.projects-panel';

/** Pictures of a user's own, of one point and of lines. */
export const PIXEL =
  'data:image/png;base64,iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mP8z8BQDwAEhQGAhKmMIQAAAABJRU5ErkJggg==';
export const PLAN =
  '<svg xmlns="http://www.w3.org/2000/svg" width="40" height="20"><rect width="40" height="20"/></svg>';

export async function waitForStart(page: Page): Promise<void> {
  await page.waitForSelector('.project-detail-container[data-state="ready"]', { state: 'attached' });
}

export const waitForProject = (page: Page, name: string) =>
  page.waitForFunction((name) => {
    const { sceneService, undoRedoLogService, blockingService } = globalThis.Corvane.Services;
    const isOpen = sceneService.isSceneLoaded() && undoRedoLogService.getCurrentSceneToken()?.storage === 'cloud';
    return isOpen && sceneService.getCurrentSceneName() === name && !blockingService.getBlockState();
  }, name);

export async function createProject(page: Page, name: string): Promise<void> {
  await page.click(`${PANEL} .create-project:visible`);
  await page.fill('#new-project-name', name);
  await page.click('.new-project-form [type=submit]');
  await waitForProject(page, name);
  await page.waitForSelector(PANEL, { state: 'hidden' });
}

export async function openProject(page: Page, name: string): Promise<void> {
  await page.evaluate(() => globalThis.Corvane.Services.saveScenesManagerService.openUIAtSidebar());
  await page.click(`${PANEL} .project-open:has-text("${name}")`);
  await waitForProject(page, name);
}

/** Everything edited so far has reached the browser's database. */
export const waitForBuffer = (page: Page) =>
  page.waitForFunction(() => {
    const { pendingChangesCount } = globalThis.Corvane.Services.defaultStorageService.getStorageActivityLevel();
    return pendingChangesCount === 0;
  });

export const save = (page: Page) =>
  page.evaluate(() => globalThis.Corvane.Services.defaultStorageService.initiateManualSaving());

export const namesOf = async (page: Page) => (await describeObjects(page)).map(({ name }) => name).sort();
