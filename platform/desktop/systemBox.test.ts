import { chmod, mkdtemp, readFile, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { expect, onTestFinished, test, vi } from 'vitest';
import { showSystemBox } from './systemBox';

test.runIf(process.platform !== 'win32')('Windows shows the message too', async () => {
  const folder = await mkdtemp(path.join(tmpdir(), 'corvane-box-'));
  onTestFinished(() => rm(folder, { recursive: true }));
  vi.stubEnv('PATH', `${folder}:${process.env['PATH']}`);
  vi.stubEnv('TMPDIR', folder);
  onTestFinished(() => void vi.unstubAllEnvs());
  const shown = path.join(folder, 'shown');
  await writeFile(path.join(folder, 'notepad'), `#!/bin/sh\ncat "$1" > '${shown}'\n`);
  await chmod(path.join(folder, 'notepad'), 0o755);

  showSystemBox('Corvane needs a browser.', 'win32');
  expect(await readFile(shown, 'utf8')).toBe('Corvane needs a browser.');
});
