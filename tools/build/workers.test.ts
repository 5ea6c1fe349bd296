import { mkdir, mkdtemp, readFile, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { runInNewContext } from 'node:vm';
import { expect, onTestFinished, test } from 'vitest';
import { buildWorkers } from './workers';

async function makeProject(files: Record<string, string>): Promise<string> {
  const root = await mkdtemp(path.join(tmpdir(), 'corvane-workers-'));
  onTestFinished(() => rm(root, { recursive: true }));
  for (const [file, content] of Object.entries({ 'scripts/worker/part.ts': 'throw 1;', ...files })) {
    await mkdir(path.dirname(path.join(root, file)), { recursive: true });
    await writeFile(path.join(root, file), content);
  }
  return root;
}

test('workers are found where they lie, and their packages learn the address', async () => {
  const root = await makeProject({
    'libs/plain/worker.ts': "import { engine } from 'engine'; postMessage(engine);",
    'libs/deep/inside/fill.ts': "// @address libs/deep/filler\npostMessage('filled');",
    'node_modules/engine/index.js': "export const engine = new URL('engine.wasm', import.meta.url).href;",
    'node_modules/engine/engine.wasm': '',
  });
  await buildWorkers(root, path.join(root, 'out'));
  const posted: unknown[] = [];
  for (const address of ['libs/plain/wasm', 'libs/deep/filler']) {
    const scope = { URL, location: { href: `http://host/${address}` }, postMessage: posted.push.bind(posted) };
    runInNewContext(await readFile(path.join(root, 'out', address), 'utf8'), scope);
  }
  expect(posted).toEqual(['http://host/libs/plain/engine.wasm', 'filled']);
});

test('an engine under the GPL family is not bundled', async () => {
  const root = await makeProject({
    'libs/plain/worker.ts': "import 'occt-import-js';",
    'node_modules/occt-import-js/index.js': 'postMessage(1);',
  });
  await expect(buildWorkers(root, path.join(root, 'out'))).rejects.toThrow('never bundled');
});
