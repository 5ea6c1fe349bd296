import { readdir, readFile } from 'node:fs/promises';
import path from 'node:path';
import { expect, test } from 'vitest';
import { openEditor } from '../../openEditor';

const FAILING = 'app/?simulate-startup-failure=true';

/** The start failed on purpose: what the page says about it is no fault of the test. */
async function openFailing() {
  const editor = await openEditor({ address: FAILING });
  await editor.page.waitForSelector('#startup-failure-message:not([hidden])');
  return editor;
}

async function readRecords(dataFolder: string, kind: string): Promise<Record<string, unknown>[]> {
  const files = await readdir(path.join(dataFolder, kind)).catch(() => []);
  return Promise.all(files.map(async (file) => JSON.parse(await readFile(path.join(dataFolder, kind, file), 'utf8'))));
}

test('a failed start can be reported', async () => {
  const editor = await openFailing();
  const { page } = editor;
  expect(await page.evaluate(() => document.activeElement?.id)).toBe('startup-issue-comment');
  await page.keyboard.type('It says "Boom".');
  await page.getByRole('button', { name: 'Send error report' }).click();
  await page.getByText('Thanks for sending us this report.').waitFor();
  expect(await readRecords(editor.dataFolder, 'messages')).toMatchObject([
    {
      question: 'Issue report from Corvane app startup',
      message: 'It says "Boom".',
      name: 'Unknown User',
      failureDetails: expect.stringContaining('Boom! simulated startup failure'),
    },
  ]);
  editor.consoleErrors.length = 0;
  await editor.close();
});

test('a start that fails for a full disk says so, and offers nothing that would cost unsaved changes', async () => {
  const editor = await openEditor();
  await editor.page.evaluate(() => startupFailed(undefined, new DOMException('No space', 'QuotaExceededError')));
  await editor.page.getByText('The disk is full.').waitFor();
  expect(await editor.page.getByText('Clear local data and restart').isVisible()).toBe(false);
  await editor.close();
});

test('only a plain success counts as sent', async () => {
  const editor = await openFailing();
  const { page } = editor;
  await page.route('**/contactUs', (route) => route.fulfill({ status: 201 }));
  const alerted = page.waitForEvent('dialog');
  await page.getByRole('button', { name: 'Send error report' }).click({ noWaitAfter: true });
  const alert = await alerted;
  expect(alert.message()).toBe('There was a problem on server, please try again later');
  await alert.dismiss();
  editor.consoleErrors.length = 0;
  await editor.close();
});

test('clearing the local data starts the editor anew, unless another tab holds them', async () => {
  const editor = await openFailing();
  const { page } = editor;
  const openDatabase = () =>
    new Promise<void>((resolve) => {
      indexedDB.open('held').onsuccess = () => resolve();
    });
  const other = await editor.context.newPage();
  await other.goto(`${editor.address}login`);
  await other.evaluate(openDatabase);
  const note = page.locator('#troubleshooting-progress');
  await page.getByRole('button', { name: 'Clear local data and restart' }).click();
  await note.getByText('Local database blocked. Please restart browser and try again.').waitFor();

  await other.close();
  const reloaded = page.waitForEvent('load');
  await page.getByRole('button', { name: 'Clear local data and restart' }).click();
  await note.getByText('Restarting the editor...').waitFor();
  expect(await page.evaluate(() => indexedDB.databases())).toEqual([]);
  await reloaded;
  editor.consoleErrors.length = 0;
  await editor.close();
});

test('a refusal to clear the local data leaves nothing that waits for the other window', async () => {
  const editor = await openEditor();
  const failing = await editor.context.newPage();
  await failing.goto(editor.address + FAILING);
  await failing.getByRole('button', { name: 'Clear local data and restart' }).click();
  await failing.getByText('Local database blocked. Please restart browser and try again.').waitFor();
  await failing.goto(`${editor.address}app/`);
  await failing.locator('body.app-loaded').waitFor();
  await failing.close();
  editor.consoleErrors.length = 0;
  await editor.close();
});

test('an uncaught error after the start is reported once', async () => {
  const editor = await openEditor();
  await editor.page.evaluate(() => {
    setTimeout(() => {
      throw new Error('late');
    });
    reportAppError('a', new Error('b'));
  });
  const readErrors = async () =>
    (await readRecords(editor.dataFolder, 'error-reports')).filter(({ severity }) => severity === 'ERROR');
  await expect.poll(readErrors).toHaveLength(2);
  await editor.page.evaluate(() => reportAppError('last'));
  await expect.poll(readErrors).toHaveLength(3);
  const reports = await readErrors();
  expect(reports).toContainEqual(expect.objectContaining({ message: 'a\r\nb', errorValues: ['a'] }));
  const late = { severity: 'ERROR', product: 'CORVANE Web UI', message: expect.stringContaining('late in') };
  expect(reports).toContainEqual(expect.objectContaining(late));
  editor.consoleErrors.length = 0;
  await editor.close();
});
