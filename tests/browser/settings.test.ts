import { expect, test } from 'vitest';
import { openEditor } from '../openEditor';

test('settings survive a reload, in a database of the user', async () => {
  const editor = await openEditor();
  const { page } = editor;
  await page.evaluate(() =>
    Corvane.Services.corvanePluginService.setPanelSettings('preferences', { changeUnits: true }),
  );
  await page.reload();
  await page.waitForFunction(() => document.body.classList.contains('app-loaded'));
  const found = await page.evaluate(async () => ({
    settings: Corvane.Services.corvanePluginService.getPanelSettings('preferences'),
    databases: await indexedDB.databases(),
  }));
  expect(found.settings).toMatchObject({ changeUnits: true });
  expect(found.databases).toEqual([{ name: 'corvaneLocalStorage_local', version: 25 }]);
  await editor.close();
});
