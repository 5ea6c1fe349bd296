import { readdir, readFile } from 'node:fs/promises';
import path from 'node:path';
import { fileURLToPath } from 'node:url';
import { expect, test } from 'vitest';
import { readArticles } from '../../platform/services/articles';
import { createHelpSearch } from '../../platform/services/helpSearch';
import { gatherDictionary } from '../build/gather';
import { readTools } from '../build/toolFiles';
import type { Tree } from '../build/trees';

const root = fileURLToPath(new URL('../..', import.meta.url));
const features = path.join(root, 'platform/services/texts/features');

const listTexts = (tree: Tree): string[] =>
  Object.values(tree).flatMap((branch) => (typeof branch === 'string' ? [branch] : listTexts(Object(branch))));

async function readPluginTexts(): Promise<string[]> {
  const files = await readdir(path.join(root, 'plugins/core'), { recursive: true });
  const dictionaries = files.filter((file) => path.basename(file) === 'newbie.json');
  const trees = dictionaries.map(async (file) =>
    listTexts(JSON.parse(await readFile(path.join(root, 'plugins/core', file), 'utf8'))),
  );
  return (await Promise.all(trees)).flat();
}

async function readFeatures(): Promise<{ featureId: string; aliases: string }[]> {
  const lists = (await readdir(features)).map(async (file) =>
    JSON.parse(await readFile(path.join(features, file), 'utf8')),
  );
  return (await Promise.all(lists)).flat();
}

test('every tool has a help article with its name in the title, and other names for the search', async () => {
  const articles = (await readArticles()).flatMap(({ questions }) => questions);
  const described = new Set((await readFeatures()).map(({ featureId }) => featureId));
  const lacking = (await readTools(root)).flatMap(({ type, id, name }) => {
    const hasArticle = articles.some(({ tools, title }) => tools.includes(`${type}:${id}`) && title.includes(name));
    const isDescribed = described.has(`tools:${type}:${id}`);
    return [
      ...(hasArticle ? [] : [`${name} (${type}:${id}) has no article in platform/services/texts/faq`]),
      ...(isDescribed ? [] : [`${name} (${type}:${id}) has no entry in platform/services/texts/features`]),
    ];
  });
  expect(lacking).toEqual([]);
});

test('articles name buttons and settings as the editor does', async () => {
  const texts = [...listTexts(await gatherDictionary(root)), ...(await readPluginTexts())];
  const known = new Set(texts.map((text) => text.trim()));
  const wrong = (await readArticles())
    .flatMap(({ questions }) => questions)
    .flatMap(({ title, description }) =>
      [...description.matchAll(/<strong>(.*?)<\/strong>/g)]
        .map(([, label = '']) => label.replaceAll('&#39;', "'").replaceAll('&quot;', '"').replaceAll('&amp;', '&'))
        .filter((label) => !known.has(label))
        .map((label) => `${title}: ${label}`),
    );
  expect(wrong).toEqual([]);
});

test.each([
  ['extrution', 'Extrusion'],
  ['drill a hole', 'Difference'],
  ['how do I make a ring', 'Torus'],
  ['repair my model', 'Magic Fix'],
  ['round an edge', 'Fillet'],
])('the help finds what "%s" means', async (words, name) => {
  const names = (tools: readonly string[], entries: Awaited<ReturnType<typeof readFeatures>>) =>
    entries
      .filter(({ featureId }) => tools.includes(featureId.replace('tools:', '')))
      .flatMap(({ aliases }) => JSON.parse(aliases).map((alias: { name: string }) => alias.name));
  const entries = await readFeatures();
  const articles = (await readArticles())
    .flatMap(({ questions }) => questions)
    .map((article) => ({ ...article, aliases: [...article.aliases, ...names(article.tools, entries)] }));
  const found = createHelpSearch(articles)(words).slice(0, 3);
  expect(found.map(({ title }) => title).join()).toContain(name);
});
