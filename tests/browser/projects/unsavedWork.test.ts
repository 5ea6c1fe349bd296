import type { Page } from 'playwright-core';
import { afterEach, expect, test } from 'vitest';
import { addCube } from '../../editorPage';
import { waitForNotice, waitUntilFree } from '../../exchangeHands';
import {
  createProject,
  namesOf,
  openProject,
  save,
  waitForBuffer,
  waitForProject,
  waitForStart,
} from '../../projectHands';
import { ProjectsRun } from '../../projectsRun';

let run: ProjectsRun;
afterEach(() => run?.remove());

test('edits that were never saved survive a killed browser, also those made offline, unless they are discarded', async () => {
  run = await ProjectsRun.start();
  const first = await run.openEditor();
  await createProject(first, 'Box');
  await first.context().setOffline(true);
  for (const name of ['One', 'Two', 'Three']) await addCube(first, name);
  await waitForBuffer(first);
  await run.killBrowser();

  const { page, wasOffered } = await run.restart();
  expect(wasOffered).toBe(true);
  await openProject(page, 'Box');
  expect(await namesOf(page)).toEqual(['One', 'Three', 'Two']);

  await addCube(page, 'Four');
  await waitForBuffer(page);
  await run.killBrowser();
  const { page: last } = await run.restart({ discard: true });
  await openProject(last, 'Box');
  expect(await namesOf(last)).toEqual(['One', 'Three', 'Two']);
});

test('a program killed in the middle of a save offers everything again', async () => {
  run = await ProjectsRun.start();
  const page = await run.openEditor();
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

  const { page: next, wasOffered } = await run.restart();
  expect(wasOffered).toBe(true);
  await openProject(next, 'Box');
  expect(await namesOf(next)).toEqual(names);
});

test('a save that the service breaks off leaves the old project, and the next save brings the new one', async () => {
  run = await ProjectsRun.start();
  const page = await run.openEditor();
  await createProject(page, 'Box');
  await addCube(page, 'Cube');
  await waitForBuffer(page);
  // The request waits until the service is gone, or a quick save would be through before.
  await page.route(/update-metadata$/, (route) => run.killService().then(() => route.continue()), { times: 1 });
  expect(await save(page)).toBe(false);
  await run.startService();
  const other = await run.openEditor();
  await openProject(other, 'Box');
  expect(await namesOf(other)).toEqual([]);
  expect(await save(page)).toBe(true);
  await other.reload();
  await waitForStart(other);
  await openProject(other, 'Box');
  expect(await namesOf(other)).toEqual(['Cube']);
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

async function askForProject(page: Page, name: string): Promise<void> {
  await page.getByText('File', { exact: true }).click();
  await page.getByText('New Project…').click();
  await page.locator('.new-project-name:focus').waitFor();
  await page.keyboard.type(name);
  await page.keyboard.press('Enter');
}

test('who starts a project on a full disk is told so, and saves it once there is room', async () => {
  run = await ProjectsRun.start();
  const page = await run.openEditor();
  await createProject(page, 'Box');
  const creation = '**/create/project/new';
  await page.evaluate(fillDisk);
  await page.route(creation, (route) => route.fulfill({ status: 507, json: { message: 'The disk is full.' } }));
  await askForProject(page, 'Lid');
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

test('who starts a project after signing out elsewhere is told how to keep its objects', async () => {
  run = await ProjectsRun.start();
  const page = await run.openEditor();
  await createProject(page, 'Box');
  await page.evaluate(() => fetch('/auth/logout', { method: 'POST' }));
  await askForProject(page, 'Lid');
  await waitForNotice(page, 'choose Save Selection to Computer… in the File menu');
});
