import { chmod, mkdtemp, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { expect, test, vi } from 'vitest';
import { removeFrame } from './windowFrame';

test.runIf(process.platform === 'linux')('a display without its socket file keeps no window waiting', async () => {
  const folder = await mkdtemp(path.join(tmpdir(), 'corvane-frame-'));
  const tool = path.join(folder, 'xprop');
  await writeFile(tool, '#!/bin/sh\necho \'0x1 = "Corvane"\'\n');
  await chmod(tool, 0o755);
  const passwords = path.join(folder, 'Xauthority');
  await writeFile(passwords, '');
  vi.stubEnv('PATH', `${folder}:${process.env['PATH']}`);
  vi.stubEnv('DISPLAY', ':98765');
  vi.stubEnv('XAUTHORITY', passwords);
  try {
    await expect(removeFrame('Corvane')).rejects.toThrow('closed the connection');
  } finally {
    vi.unstubAllEnvs();
    await rm(folder, { recursive: true });
  }
});
