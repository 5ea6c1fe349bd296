import { spawnSync } from 'node:child_process';
import { cp, mkdir, mkdtemp, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { fileURLToPath } from 'node:url';
import { expect, test } from 'vitest';

const WANTED = {
  '': { version: '0.1.0' },
  'node_modules/three': { version: '2.0.0' },
  'node_modules/for-macs': { version: '1.0.0', optional: true },
};

test.each([
  ['that npm has installed are left alone', '{"packages":{"node_modules/three":{"version":"2.0.0"}}}', false],
  ['of an earlier version are installed anew', '{"packages":{"node_modules/three":{"version":"1.0.0"}}}', true],
  ['whose list is cut off are installed anew', '{"packages":{"node_mod', true],
])('packages %s', async (_, list, expected) => {
  const root = await mkdtemp(path.join(tmpdir(), 'corvane-setup-'));
  try {
    await mkdir(path.join(root, 'node_modules'));
    await writeFile(path.join(root, 'node_modules/.package-lock.json'), list);
    await writeFile(path.join(root, 'package-lock.json'), JSON.stringify({ packages: WANTED }));
    const script = path.join(root, 'tools/setup.mjs');
    await cp(fileURLToPath(new URL('setup.mjs', import.meta.url)), script);
    // Neither npm nor the system's installer is found there.
    const env = { ...process.env, PATH: '' };
    const { stdout } = spawnSync(process.execPath, [script], { encoding: 'utf8', env });
    expect(stdout.includes('Installing packages…')).toBe(expected);
  } finally {
    await rm(root, { recursive: true, force: true });
  }
});
