import { spawn } from 'node:child_process';
import path from 'node:path';
import type { Logger } from '../logs/logger';
import type { ShellHost } from '../shellHost';

const SHORTCUT_OPTIONS: Partial<Record<string, string>> = {
  '--squirrel-install': '--createShortcut',
  '--squirrel-updated': '--createShortcut',
  '--squirrel-uninstall': '--removeShortcut',
};

/** The Windows installer starts the program to tell it of an event; true when that was all this start is for. */
export async function answerInstaller(host: ShellHost, event: string | undefined, log: Logger): Promise<boolean> {
  if (host.platform !== 'win32' || event === undefined) return false;
  if (event === '--squirrel-obsolete') return true;
  const option = SHORTCUT_OPTIONS[event];
  if (!option) return false;
  const updater = path.win32.join(path.win32.dirname(host.executable), '..', 'Update.exe');
  const args = [`${option}=${path.win32.basename(host.executable)}`];
  log.info(`Windows Install - Spawning ${updater} ${args.join(' ')}`);
  await new Promise<void>((resolve) => {
    spawn(updater, args, { detached: true })
      .on('error', (error) => {
        log.error('The installer could not be started:', error);
        resolve();
      })
      .on('exit', () => resolve());
  });
  return true;
}
