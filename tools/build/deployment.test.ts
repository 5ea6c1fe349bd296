import { spawnSync } from 'node:child_process';
import { mkdir, mkdtemp, readdir, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { expect, test } from 'vitest';
import { clearUnfinished } from './deployment';

test('what a build left that was cut off goes; the folders of running builds stay', async () => {
  const dist = await mkdtemp(path.join(tmpdir(), 'corvane-dist-'));
  const ended = spawnSync(process.execPath, ['--version']).pid;
  const kept = ['app', `building-${process.pid}`, `building-slicer-${process.ppid}`];
  for (const name of [...kept, `building-${ended}`, `building-slicer-${ended}`]) {
    await mkdir(path.join(dist, name, 'img'), { recursive: true });
  }
  await clearUnfinished(dist);
  expect((await readdir(dist)).sort()).toEqual(kept);
  await rm(dist, { recursive: true });
});
