import { mkdir, readdir, readFile, writeFile } from 'node:fs/promises';
import path from 'node:path';
import type { Page } from 'playwright-core';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { waitForNotice, waitUntilFree } from '../../exchangeHands';
import { type OpenEditor, openEditor } from '../../openEditor';
import { chooseFromMenu } from '../../tutorialHands';

let editor: OpenEditor;
let page: Page;

beforeAll(async () => {
  editor = await openEditor();
  page = editor.page;
});
afterAll(() => editor.close());

test('news show at the bell until they are clicked, and open their page', async () => {
  const folder = path.join(editor.dataFolder, 'notifications');
  await mkdir(folder, { recursive: true });
  for (let day = 1; day <= 9; day++) {
    const message = {
      created: `2026-01-0${day}`,
      message: `News ${day}`,
      blogLink: `${editor.address}my-tutorials?${day}`,
    };
    await writeFile(path.join(folder, `n${day}.json`), JSON.stringify(message));
  }
  await page.evaluate(() => Corvane.Services.eventManagerService.startNotificationCheck());
  await waitForNotice(page, 'You got new notifications');
  await page.locator('#displayBadge:not(.hidden)').waitFor();
  await page.click('.icon-button:has(#displayBadge)');
  const shown = page.locator('.notification:visible');
  await expect.poll(() => shown.count()).toBe(9);
  const opened = editor.context.waitForEvent('page');
  await shown.first().click();
  expect((await opened).url()).toBe(`${editor.address}my-tutorials?9`);
  await expect.poll(() => shown.count()).toBe(8);
  await page.mouse.move(500, 400);
});

test('whoever started without an account reports a problem with its files', async () => {
  const attach = (...sizes: number[]) =>
    page.setInputFiles(
      '.modal input[type=file]',
      sizes.map((size, at) => ({
        name: `${at}.bin`,
        mimeType: 'application/octet-stream',
        buffer: Buffer.alloc(size, at),
      })),
    );
  const size = 2 * 1024 * 1024;
  await chooseFromMenu(page, '/help/reportIssue');
  await page.getByText('The report stays on this computer').waitFor();
  await page.fill('.modal [name=message]', 'It broke');
  await attach(size, size, size);
  await waitForNotice(page, 'must be under 5 MB');
  await attach(size, size);
  await page.locator('.modal').getByText('0.bin, 1.bin').waitFor();
  await page.click('.modal [type=submit]');
  await waitForNotice(page, 'Please fill details');
  editor.consoleErrors.length = 0;
  await page.fill('.modal [name=email]', 'me@example.com');
  await page.route('**/contactUs', (route) => route.abort(), { times: 1 });
  await page.click('.modal [type=submit]');
  await waitForNotice(page, 'please try again');
  await waitUntilFree(page);
  editor.consoleErrors.length = 0;
  // By key: the notices lie over the button.
  await page.press('.modal [name=email]', 'Enter');
  await waitForNotice(page, 'kept on this computer');
  const folder = path.join(editor.dataFolder, 'messages');
  const names = (await readdir(folder)).sort();
  expect((await readFile(path.join(folder, names[1]))).equals(Buffer.alloc(size, 1))).toBe(true);
  expect(JSON.parse(await readFile(path.join(folder, names[2]), 'utf8'))).toMatchObject({
    email: 'me@example.com',
    message: 'It broke',
    channel: 'Report an issue',
  });
});

test('a restart brings back the settings that the editor came with', async () => {
  const readGrid = () =>
    page.evaluate(() => Corvane.Services.corvanePluginService.getPanelSettings('gridSettings').size);
  const size = await readGrid();
  await page.evaluate(async () => {
    const { corvanePluginService } = Corvane.Services;
    const settings = corvanePluginService.getPanelSettings('gridSettings');
    await corvanePluginService.setPanelSettings('gridSettings', { ...settings, size: 123 });
  });
  await page.click('#authDropdownMenu');
  await page.keyboard.press('Escape');
  await chooseFromMenu(page, '/help/restartEditor');
  const loaded = page.waitForEvent('load');
  await page.locator('.modal').getByRole('button', { name: 'Restart' }).click();
  await loaded;
  await page.waitForFunction(() => document.body.classList.contains('app-loaded'));
  expect(await readGrid()).toBe(size);
});
