import { randomInt } from 'node:crypto';
import { mkdir, writeFile } from 'node:fs/promises';
import path from 'node:path';
import { UPDATE_SITE_URL } from '../requests/outsideServices';
import type { Shell } from '../shell';

interface Manifest {
  version: string;
  quiet?: boolean;
  win32?: { releasesUrl: string; nupkgUrl: string };
  darwin?: { zipUrl: string };
}

type UpdateShell = Pick<Shell, 'configuration' | 'host' | 'log' | 'runtime'>;

/** True when the offered version is newer. Only as many parts count as the running version has. */
export function isNewerVersion(offered: string, running: string): boolean {
  const offeredParts = offered.split('.').map((part) => Number.parseInt(part, 10));
  for (const [place, part] of running.split('.').entries()) {
    const current = Number.parseInt(part, 10);
    const other = offeredParts[place] ?? Number.NaN;
    if (current > other) return false;
    if (current < other) return true;
  }
  return false;
}

async function request({ host }: UpdateShell, url: string): Promise<Response> {
  const reply = await host.fetch(url);
  if (!reply.ok) throw new Error(`GET request to ${url} failed with status ${reply.status}`);
  return reply;
}

async function makeFeedFolder({ host }: UpdateShell): Promise<string> {
  const name = Array.from({ length: 16 }, () => randomInt(32).toString(32)).join('');
  const folder = path.join(host.temporaryFolder, name);
  await mkdir(folder, { recursive: true, mode: 0o700 });
  return folder;
}

async function download(shell: UpdateShell, folder: string, url: string): Promise<string> {
  const name = path.basename(new URL(url).pathname);
  const reply = await request(shell, url);
  await writeFile(path.join(folder, name), Buffer.from(await reply.arrayBuffer()));
  return name;
}

/** Brings the release into a folder of this computer, in the form that the updater of this platform reads. */
async function makeFeed(shell: UpdateShell, manifest: Manifest): Promise<string> {
  const { platform } = shell.host;
  if (platform === 'win32' && manifest.win32) {
    const folder = await makeFeedFolder(shell);
    await download(shell, folder, manifest.win32.releasesUrl);
    await download(shell, folder, manifest.win32.nupkgUrl);
    return folder;
  }
  if (platform === 'darwin' && manifest.darwin) {
    const folder = await makeFeedFolder(shell);
    const name = await download(shell, folder, manifest.darwin.zipUrl);
    await writeFile(path.join(folder, 'feed.json'), JSON.stringify({ url: `file://${folder}/${name}` }));
    return `file://${folder}/feed.json`;
  }
  throw new Error(`Unsupported platform ${platform}`);
}

async function offerRestart({ log, runtime }: UpdateShell): Promise<void> {
  log.info('Update downloaded');
  const answer = await runtime.dialogs.message({
    title: 'Application Update',
    message: 'Application Update',
    detail: 'A new version has been downloaded. Restart the application to apply the updates.',
    buttons: ['Restart', 'Later'],
  });
  if (answer === 0) runtime.updater.quitAndInstall();
}

/** Looks for a newer version, once per start; a failure costs the user nothing but the update. */
export async function checkForUpdates(shell: UpdateShell): Promise<void> {
  const { configuration, host, log, runtime } = shell;
  const { updater, dialogs } = runtime;
  const logFailure = (error: unknown) => log.error('Auto update error', error);
  try {
    log.info('Checking for updates');
    const reply = await request(shell, `${UPDATE_SITE_URL}/downloads/updates/latest-${configuration.mode}.json`);
    const manifest = (await reply.json()) as Manifest;
    log.info(`This version ${host.version}, latest version ${manifest.version}`);
    if (!isNewerVersion(manifest.version, host.version)) return;
    const feed = await makeFeed(shell, manifest);
    if (!manifest.quiet) updater.onDownloaded(() => void offerRestart(shell).catch(logFailure));
    updater.onError((error) => {
      logFailure(error);
      dialogs.error('Auto update error', `${error.name}: ${error.message}`).catch(logFailure);
    });
    updater.check(feed);
  } catch (error) {
    logFailure(error);
  }
}
