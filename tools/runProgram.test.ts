import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { mkdtemp, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { text } from 'node:stream/consumers';
import { expect, onTestFinished, test } from 'vitest';

test.runIf(process.platform !== 'win32')('Ctrl+C while the services start ends the program quietly', async () => {
  const folder = await mkdtemp(path.join(tmpdir(), 'corvane-run-'));
  onTestFinished(() => rm(folder, { recursive: true }));
  const services = path.join(folder, 'services.mjs');
  await writeFile(services, "console.log('starting'); setInterval(() => {}, 1000);");
  const files = { shell: '', services, launcher: '', execArgv: [] };
  const launcher = path.join(folder, 'launcher.mjs');
  const source = new URL('runProgram.ts', import.meta.url).href;
  await writeFile(launcher, `import { runProgram } from '${source}'; await runProgram(${JSON.stringify(files)});`);

  const program = spawn(process.execPath, ['--import', import.meta.resolve('tsx'), launcher], {
    detached: true,
    env: { ...process.env, CORVANE_DATA: folder },
  });
  const complaints = text(program.stderr);
  await once(program.stdout, 'data');
  // A terminal tells all that it started.
  if (program.pid) process.kill(-program.pid, 'SIGINT');
  expect(await once(program, 'close')).toEqual([null, 'SIGINT']);
  expect(await complaints).toBe('');
});
