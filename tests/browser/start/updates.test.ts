import { cp, mkdtemp, readFile, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { fileURLToPath } from 'node:url';
import { expect, test } from 'vitest';
import { findDeployment, installDeployment, makeDeploymentId } from '../../../tools/build/deployment';
import { openEditor } from '../../openEditor';

const built = fileURLToPath(new URL('../../../dist', import.meta.url));

/** Publishes the same build again under a new id, as a changed source would. */
async function publishAgain(dist: string): Promise<string> {
  const current = (await findDeployment(dist)) ?? '';
  const folder = path.join(dist, 'app/deployments', current);
  const next = path.join(dist, 'next');
  const deploymentId = makeDeploymentId();
  await cp(folder, next, { recursive: true });
  for (const file of ['index.njk.html', 'deployment-bundle.json']) {
    const text = await readFile(path.join(next, file), 'utf8');
    await writeFile(path.join(next, file), text.replaceAll(current, deploymentId));
  }
  await installDeployment(dist, next, deploymentId);
  return deploymentId;
}

test('an update can wait for three days, and the editor runs as before meanwhile', async () => {
  const dist = await mkdtemp(path.join(tmpdir(), 'corvane-dist-'));
  for (const part of ['app', 'slicer']) await cp(path.join(built, part), path.join(dist, part), { recursive: true });
  const editor = await openEditor({ dist });
  const { page } = editor;
  const first = (await findDeployment(dist)) ?? '';
  const second = await publishAgain(dist);

  const loaded = () => page.waitForFunction(() => document.body.classList.contains('app-loaded'));
  const bundlesOf = () =>
    page.evaluate(() => [
      ...new Set(
        [...document.scripts].flatMap(({ src }) => src.match(/(\d{17})\/(vendor|scripts\/(?!startup))/)?.[1] ?? []),
      ),
    ]);
  const readInstalled = () =>
    page.evaluate(() => JSON.parse(localStorage.getItem('CORVANE_ACTIVE_DEPLOYMENT') ?? '{}'));

  await page.reload();
  await page.getByText('New version of Corvane editor is available').waitFor();
  await page.getByRole('button', { name: 'Remind me later' }).click();
  await loaded();
  expect(await bundlesOf()).toEqual([first]);
  const installed = await readInstalled();
  expect(installed.lastPostponedUpdateId).toBe(second);
  expect(installed.expireDate - Date.now()).toBeGreaterThan(2.9 * 86_400_000);
  expect(await page.evaluate(() => Corvane === App && siteLoader.isNewUpdateAvailable())).toBe(true);

  await page.reload();
  await loaded();
  expect(await bundlesOf()).toEqual([first]);
  await page.evaluate(async () => {
    const { templatesManager, behaviorsManager } = Corvane.Services;
    document.body.insertAdjacentHTML(
      'beforeend',
      await templatesManager.get('templates/app-updates/update_reload.html'),
    );
    behaviorsManager.attachBehavior('#updateEditor', 'updateEditorBehavior');
  });
  await page.getByRole('dialog').getByRole('button', { name: 'Remind me later' }).click();
  expect(await page.locator('#updateEditor').count()).toBe(0);

  installed.expireDate = 1;
  await page.evaluate((record) => {
    localStorage.setItem('CORVANE_ACTIVE_DEPLOYMENT', JSON.stringify(record));
  }, installed);
  await page.reload();
  await page.getByText('Looks like you postponed updates too many times.').waitFor();
  expect(await page.getByRole('button', { name: 'Remind me later' }).isVisible()).toBe(false);
  await page.getByRole('button', { name: 'Update now' }).click();
  await loaded();
  expect(await bundlesOf()).toEqual([second]);
  expect(await page.evaluate(() => caches.keys())).toEqual([`cache_${second}`]);
  await editor.close();
  await rm(dist, { recursive: true });
});
