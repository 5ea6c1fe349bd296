import { existsSync, writeFileSync } from 'node:fs';
import path from 'node:path';
import { runReadySequence } from './readySequence';
import { createRenderBackend } from './servers/renderBackend';
import type { Shell } from './shell';
import { findDeepLink } from './signIn/deepLinks';
import { answerInstaller } from './updates/installerEvents';
import { createApplicationMenu } from './windows/applicationMenu';
import { registerPageChannels } from './windows/pageChannels';

const SCHEME = 'corvane';

/** Once per user-data folder; true when a fresh start has to follow. */
async function clearServiceWorkers({ host, log, runtime }: Shell): Promise<boolean> {
  const marker = path.join(host.userDataFolder, 'service_worker_cleared');
  if (existsSync(marker)) return false;
  try {
    await runtime.session.clearServiceWorkers();
    writeFileSync(marker, '');
    return true;
  } catch (error) {
    // Without the marker each start would relaunch the next.
    log.error('The stored service workers could not be cleared:', error);
    return false;
  }
}

/** Keeps the links that reach this program, from its own command line and from later starts. */
function takeDeepLinks({ console, log, runtime, runtimeValues }: Shell, args: readonly string[]): void {
  const link = findDeepLink(args, log);
  if (!link) console.debug(' << NO URL PROVIDED >>');
  runtimeValues('start-url').set(link?.href ?? '');
  const last = runtimeValues('start-url-params');
  const earlier = runtimeValues('earlier-url-params');
  last.set(link?.search ?? '');
  earlier.set([]);
  runtime.instance.onSecondStart((laterArgs) => {
    const query = findDeepLink(laterArgs, log)?.search;
    if (!query) return;
    const replaced = last.get();
    if (replaced) earlier.get()?.push(replaced);
    last.set(query);
  });
}

/** Everything from the start of the process to its first window; `args` are those behind the program's name. */
export async function startUp(shell: Shell, args: readonly string[]): Promise<void> {
  const { configuration, console, host, log, runtime } = shell;
  if (configuration.localDev) log.enableLocalDevLogging();
  log.info(`Starting version ${host.platform}-${host.version}-${configuration.mode}`);
  console.debug('Logging enabled for localDev mode');
  console.debug(runtime.application.browserVersion);

  if (await answerInstaller(host, args[0], log)) {
    log.joinFile();
    return runtime.application.quit();
  }
  if (!(await runtime.instance.request(args))) {
    log.info('Another instance in running - quitting');
    log.joinFile();
    return runtime.application.quit();
  }
  log.beginFile();
  takeDeepLinks(shell, args);
  if (await clearServiceWorkers(shell)) return runtime.application.relaunch();
  if (!(await runtime.links.register(SCHEME))) log.warn('Failed to set corvane as default protocol client');
  runtime.menu.set(createApplicationMenu(shell));
  registerPageChannels(shell, createRenderBackend(shell));
  await runReadySequence(shell);
}
