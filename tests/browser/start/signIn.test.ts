import { readdir, readFile } from 'node:fs/promises';
import path from 'node:path';
import { expect, test } from 'vitest';
import { openEditor } from '../../openEditor';

test('a user signs in on the page, once', async () => {
  const editor = await openEditor({ address: 'login' });
  const { page, address, context } = editor;
  const account = { username: 'maker', email: 'maker@example.com', password: 'correct horse' };
  const registered = await context.request.post(`${address}auth/register`, { data: account });
  expect(await registered.json()).toMatchObject({ user: { username: 'maker' }, isActive: true });
  await context.clearCookies();

  await page.goto(`${address}app/`);
  await page.getByLabel('User name or e-mail').fill(' Maker ');
  await page.getByLabel('Password').fill('wrong');
  await page.getByRole('button', { name: 'Sign in' }).click();
  // Nothing covers it.
  await page.locator('.toast-warning').click({ trial: true });
  expect(await page.locator('.sign-in-form').isVisible()).toBe(true);

  const posted = page.waitForRequest('**/auth/password-login');
  await page.getByLabel('Password').fill(account.password);
  await page.getByRole('button', { name: 'Sign in' }).click();
  expect((await posted).postDataJSON()).toMatchObject({ nameOrEmail: 'maker', password: account.password });
  await page.waitForFunction(() => document.body.classList.contains('app-loaded'));
  expect(await page.evaluate(() => Corvane.Security.getUserUIDetails().name)).toBe('maker');
  await page.reload();
  await page.waitForFunction(() => document.body.classList.contains('app-loaded'));
  expect(await page.locator('.sign-in-form').count()).toBe(0);

  const token = (await context.cookies()).find(({ name }) => name.startsWith('corvane_session'))?.value ?? '';
  expect(token).not.toBe('');
  const files = await readdir(editor.dataFolder, { recursive: true, withFileTypes: true });
  for (const file of files.filter((entry) => entry.isFile())) {
    const text = await readFile(path.join(file.parentPath, file.name), 'utf8');
    expect(text).not.toContain(account.password);
    expect(text).not.toContain(token);
  }
  // The refused sign-in and the first question who is there are meant to fail.
  editor.consoleErrors.splice(0, editor.consoleErrors.length);
  await editor.close();
});

test('a newcomer starts without an account with one click', async () => {
  const editor = await openEditor({ address: 'app/' });
  await editor.page.getByText('Start without an account').click();
  await editor.page.waitForFunction(() => document.body.classList.contains('app-loaded'));
  // The question who is signed in is meant to fail.
  editor.consoleErrors.length = 0;
  await editor.close();
});

test('only a sign-in opens the desktop program by itself, whatever a link to its page says', async () => {
  const editor = await openEditor({ address: 'login/desktop' });
  const { page, address } = editor;
  await page.addInitScript(() => {
    window.navigation.addEventListener('navigate', ({ destination }) => {
      document.body.dataset['goesTo'] = new URL(destination.url).protocol;
    });
  });
  const findWay = async () => {
    await page.locator('#hand-over').waitFor();
    return page.locator('body').getAttribute('data-goes-to');
  };
  await page.click('[data-start]');
  expect(await findWay()).toBe('corvane:');
  await page.goto(`${address}login/desktop?signed-in`);
  expect(await findWay()).toBeNull();
  // The question who is signed in is meant to fail.
  editor.consoleErrors.length = 0;
  await editor.close();
});
