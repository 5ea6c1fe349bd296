import { mkdtempSync } from 'node:fs';
import { tmpdir } from 'node:os';
import path from 'node:path';
import type { ShellHost } from './shellHost';

/** A computer for tests, with folders of its own. */
export function createTestHost(parts: Partial<ShellHost> = {}): ShellHost {
  const folder = mkdtempSync(path.join(tmpdir(), 'corvane-shell-'));
  return {
    platform: 'linux',
    architecture: 'x64',
    osVersion: '6.1',
    version: '1.4.2',
    executable: path.join(folder, 'program/corvane'),
    environment: {},
    homeFolder: path.join(folder, 'home'),
    temporaryFolder: path.join(folder, 'tmp'),
    userDataFolder: path.join(folder, 'data'),
    applicationFolder: path.join(folder, 'program'),
    now: () => new Date('2026-03-01T12:00:00Z'),
    wait: async () => {},
    fetch,
    listen: async () => async () => {},
    findFreePort: async (wanted = 1) => wanted,
    findListener: async () => 'ours',
    ...parts,
  };
}
