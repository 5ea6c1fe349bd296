import { readdir, readFile } from 'node:fs/promises';
import path from 'node:path';
import { fileURLToPath } from 'node:url';
import { expect, test } from 'vitest';
import { gatherDictionary } from '../build/gather';

const root = fileURLToPath(new URL('../..', import.meta.url));

/** How code, templates and data name a text; keys that are put together at run time are not seen here. */
const USES: Record<string, RegExp[]> = {
  '.ts': [
    /\b(?:tryResolve\w+|text|warn)\(\s*['"`]\/?([\w-]+(?:\/[\w-]+)+)['"`]/g,
    /\bstringId: ['"`]\/?([\w/-]+)['"`]/g,
    /['"`]((?:messages|buttons)(?:\/[\w-]+)+)['"`]/g,
  ],
  '.html': [/'([\w/-]+)' \| localized/g, /<(?:tool|dialog)-\w+ [^>]*?(?<!-)label="([\w/-]+)"/g],
  '.json': [/"stringId": ?"\/?([\w/-]+)"/g],
};

/** The history shows steps that begin with a small letter by their texts. */
const STEPS = /\b(?:begin\w*ForUndo|capture\w+|changeSelection)\((?:\w+, )?'([a-z]\w*)'/g;

const findMatches = (text: string, use: RegExp) => [...text.matchAll(use)].map((found) => found[1] ?? '');

async function findKeys(folder: string): Promise<[key: string, file: string][]> {
  const files = await readdir(path.join(root, folder), { recursive: true });
  const named = await Promise.all(
    files.map(async (file): Promise<[string, string][]> => {
      const uses = file.endsWith('.test.ts') ? undefined : USES[path.extname(file).replace('.tsx', '.ts')];
      if (!uses) return [];
      const text = await readFile(path.join(root, folder, file), 'utf8');
      const steps = file.endsWith('.ts') ? findMatches(text, STEPS).map((name) => `history/${name}`) : [];
      const keys = [...uses.flatMap((use) => findMatches(text, use)), ...steps];
      return keys.map((key) => [key, path.join(folder, file)]);
    }),
  );
  return named.flat();
}

/** The editor's texts and those of its core plugin, each area's in a file of its own. */
async function readTexts(): Promise<unknown[]> {
  const plugin = path.join(root, 'plugins/core');
  const files = (await readdir(plugin, { recursive: true })).filter((file) => path.basename(file) === 'newbie.json');
  const texts = files.map(async (file) => JSON.parse(await readFile(path.join(plugin, file), 'utf8')));
  return [await gatherDictionary(root), ...(await Promise.all(texts))];
}

/** A branch counts as well: code may put the last part of a key together. */
const hasText = (tree: unknown, key: string) =>
  Boolean(key.split('/').reduce<unknown>((branch, name) => Object(branch)[name], tree));

test('every text that code, templates and data name stands in the dictionary', async () => {
  const texts = await readTexts();
  const keys = (await Promise.all(['scripts', 'modules', 'plugins'].map(findKeys))).flat();
  const missing = keys
    .filter(([key]) => !texts.some((tree) => hasText(tree, key)))
    .map(([key, file]) => `${key} (${file})`);
  expect([...new Set(missing)].sort()).toEqual([]);
});
