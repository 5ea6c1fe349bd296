import { readdir, readFile } from 'node:fs/promises';
import path from 'node:path';
import { fileURLToPath } from 'node:url';
import { expect, test } from 'vitest';

const scripts = fileURLToPath(new URL('..', import.meta.url));

async function findRegistrations(): Promise<Map<string, string[]>> {
  const files = await readdir(scripts, { recursive: true });
  const registrations = new Map<string, string[]>();
  for (const file of files.filter((name) => /(?<!\.test)\.tsx?$/.test(name))) {
    const text = await readFile(path.join(scripts, file), 'utf8');
    for (const [, service = ''] of text.matchAll(/\bServices\.add(?:Factory|Service|Constant)\(\s*'(\w+)'/g)) {
      registrations.set(service, [...(registrations.get(service) ?? []), file]);
    }
  }
  return registrations;
}

test('no service is registered in two places', async () => {
  const twice = [...(await findRegistrations())].filter(([, files]) => files.length > 1);
  expect(twice).toEqual([]);
});
