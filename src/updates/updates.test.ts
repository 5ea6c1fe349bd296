import { readFileSync } from 'node:fs';
import path from 'node:path';
import { expect, test } from 'vitest';
import { BUILD_CONFIGURATION } from '../configuration';
import { Logger } from '../logs/logger';
import { createTestHost } from '../testHost';
import { TestRuntime } from '../testRuntime';
import { checkForUpdates, isNewerVersion } from './updates';

test.each([
  ['1.4.10', '1.4.2', true],
  ['1.4.2', '1.4.2', false],
  ['1.4.1', '1.4.2', false],
  ['1.4.1', '1.4', false],
  ['2', '1.4.2', true],
  ['new', '1.4.2', false],
])('%s after %s', (offered, running, isNewer) => {
  expect(isNewerVersion(offered, running)).toBe(isNewer);
});

const site = 'http://updates.test';
const manifest = {
  version: '1.4.10',
  win32: { releasesUrl: `${site}/a/RELEASES?x=1`, nupkgUrl: `${site}/a/corvane.nupkg` },
  darwin: { zipUrl: `${site}/a/corvane.zip` },
};

async function check(platform: NodeJS.Platform, quiet = false) {
  const host = createTestHost({
    platform,
    fetch: async (url) =>
      String(url).endsWith('/latest-local.json') ? Response.json({ ...manifest, quiet }) : new Response(`at ${url}`),
  });
  const desktop = new TestRuntime();
  const feeds: string[] = [];
  let installed = 0;
  Object.assign(desktop.runtime.updater, {
    check: (feed: string) => feeds.push(feed),
    onDownloaded: (listener: () => void) => listener(),
    quitAndInstall: () => installed++,
  });
  const log = new Logger(host.userDataFolder, host.now);
  log.beginFile();
  await checkForUpdates({ host, log, runtime: desktop.runtime, configuration: BUILD_CONFIGURATION });
  await Promise.resolve();
  return {
    feed: feeds[0] ?? '',
    titles: desktop.boxes.map(({ title }) => title),
    installed,
    log: readFileSync(path.join(host.userDataFolder, 'log.txt'), 'utf8'),
  };
}

test('a newer version is brought to the updater in the form of its platform, and the user is asked to restart', async () => {
  const windows = await check('win32');
  expect(readFileSync(path.join(windows.feed, 'RELEASES'), 'utf8')).toContain('/a/RELEASES');
  expect(readFileSync(path.join(windows.feed, 'corvane.nupkg'), 'utf8')).toContain('/a/corvane.nupkg');
  expect(windows).toMatchObject({ titles: ['Application Update'], installed: 1 });

  const mac = await check('darwin', true);
  const { url } = JSON.parse(readFileSync(new URL(mac.feed), 'utf8'));
  expect(readFileSync(new URL(url), 'utf8')).toContain('/a/corvane.zip');
  expect(mac).toMatchObject({ titles: [], installed: 0 });

  const linux = await check('linux');
  expect(linux).toMatchObject({ feed: '', titles: [], log: expect.stringContaining('Unsupported platform linux') });
});
