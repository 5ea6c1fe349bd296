import { chmodSync, existsSync, mkdirSync, readFileSync, statSync, writeFileSync } from 'node:fs';
import path from 'node:path';
import { afterEach, expect, test, vi } from 'vitest';
import { Logger } from '../logs/logger';
import type { ShellHost } from '../shellHost';
import { createTestHost } from '../testHost';
import { TestRuntime } from '../testRuntime';
import { createRenderBackend } from './renderBackend';

vi.setConfig({ testTimeout: 30_000 });
const until = (check: () => unknown) => vi.waitFor(check, 20_000);
const desktop = new TestRuntime();
afterEach(() => void desktop.boxes.splice(0));

/** The program is a small script that notes each start and what it sees. */
function prepare(
  ending: string,
  platform: NodeJS.Platform = 'darwin',
  name = 'renderer.bin',
  parts: Partial<ShellHost> = {},
) {
  let time = 0;
  const host = createTestHost({ platform, executable: '/bin/sh', now: () => new Date(time), ...parts });
  const bin = path.join(host.applicationFolder, 'bin');
  mkdirSync(bin, { recursive: true });
  const notes = path.join(bin, 'notes');
  const program = path.join(bin, name);
  writeFileSync(program, `#!/bin/sh\n/usr/bin/env >>${notes}\n${ending}\n`);
  chmodSync(program, 0o755);
  const log = new Logger(host.userDataFolder, host.now);
  const backend = createRenderBackend({ host, log, runtime: desktop.runtime });
  const readStarts = () => (existsSync(notes) ? readFileSync(notes, 'utf8').split('VERSION=').length - 1 : 0);
  const pass = (milliseconds: number) => {
    time += milliseconds;
  };
  return { backend, host, notes, readStarts, pass };
}

test('the program sees its four variables only, starts anew after a crash, and stays away once stopped', async () => {
  const { backend, host, notes, readStarts, pass } = prepare(
    'while [ ! -e "$TMPDIR/end" ]; do /bin/sleep 0.05; done; exit 1',
  );
  backend.start_renderer();
  await until(() => expect(readStarts()).toBe(1));
  const seen = readFileSync(notes, 'utf8')
    .trim()
    .split('\n')
    .filter((line) => !/^(PWD|_|SHLVL|OLDPWD)=/.test(line));
  const folder = path.join(host.userDataFolder, 'renderer');
  expect(statSync(folder).mode & 0o777).toBe(0o700);
  expect(seen.sort()).toEqual(['HOST=127.0.0.1', 'PORT=57903', `TMPDIR=${folder}`, 'VERSION=1.3.0']);
  pass(2000);
  writeFileSync(path.join(folder, 'end'), '');
  await until(() => expect(readStarts()).toBeGreaterThan(1));
  backend.stop_renderer();
  const starts = readStarts();
  await new Promise((resolve) => setTimeout(resolve, 200));
  expect(readStarts()).toBe(starts);
});

test.each([
  ['ours', /^Code 3$/],
  ['stranger', /^Another account of this computer uses port 57903/],
] as const)('a program that ends at once is told and left alone: the port is %s', async (listener, message) => {
  const parts = { findListener: async () => listener };
  const { backend, readStarts } = prepare('exit 3', 'darwin', 'renderer.bin', parts);
  backend.start_renderer();
  const box = { title: 'Renderer error', message: expect.stringMatching(message) };
  await until(() => expect(desktop.boxes).toEqual([box]));
  expect(readStarts()).toBe(1);
  backend.stop_renderer();
});

test.each(['linux', 'win32'] as const)(
  'on %s without a program of its own ours runs, and outlives a signal',
  async (platform) => {
    const { backend, readStarts } = prepare('kill -9 $$', platform, 'renderer.mjs');
    backend.start_renderer();
    await until(() => expect(readStarts()).toBeGreaterThan(1));
    backend.stop_renderer();
    expect(desktop.boxes).toEqual([]);
  },
);
