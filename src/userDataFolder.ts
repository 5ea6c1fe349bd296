import path from 'node:path';
import type { ShellHost } from './shellHost';

/** Where this user's settings, projects and browser profile lie. */
export function findUserDataFolder(
  platform: NodeJS.Platform,
  environment: ShellHost['environment'],
  homeFolder: string,
): string {
  const named = environment['CORVANE_DATA'];
  if (named) return path.resolve(named);
  if (platform === 'darwin') return path.join(homeFolder, 'Library/Application Support/Corvane');
  if (platform === 'win32')
    return path.join(environment['APPDATA'] ?? path.join(homeFolder, 'AppData', 'Roaming'), 'Corvane');
  return path.join(environment['XDG_CONFIG_HOME'] || path.join(homeFolder, '.config'), 'corvane');
}
