/*
 * Runs tools on a choice of source objects and gathers what goes wrong. Sources are chosen while
 * the file loads, tools inside each test, both from one seeded sequence, so the same seed and the
 * same run give the same choice.
 */
import { afterAll, beforeAll, expect, test } from 'vitest';
import { seededRandom } from '../../kernel/solids';
import { type OpenEditor, openEditor } from '../../openEditor';
import { SOURCES, ToolChains } from '../../toolChains';

/** All pairs take an hour: without TOOL_CHAINS, a list of sources or "all", a seeded share is tried. */
const asked = process.env['TOOL_CHAINS'];
const random = seededRandom(Number(process.env['TOOL_CHAINS_SEED'] ?? 1));
/**
 * Each item draws its place once, before sorting, so comparisons stay consistent.
 */
const share = <Item>(items: readonly Item[], count: number): Item[] =>
  items
    .map((item) => ({ item, place: random() }))
    .sort((a, b) => a.place - b.place)
    .slice(0, count)
    .map(({ item }) => item);

const sources = asked
  ? SOURCES.filter((source) => asked === 'all' || asked.split(',').includes(source))
  : share(SOURCES, 4);

let editor: OpenEditor;
let chains: ToolChains;
beforeAll(async () => {
  editor = await openEditor();
  // A small view is drawn sooner.
  await editor.page.setViewportSize({ width: 1000, height: 640 });
  chains = new ToolChains(editor);
});
afterAll(() => editor?.close());

test.each(sources)('every tool takes %s, or says why not, and undo gives it back', async (source) => {
  const tools = await chains.make(source);
  expect(tools).not.toEqual([]);
  const faults: string[] = [];
  for (const tool of asked ? tools : share(tools, 5)) {
    const { faults: found, told } = await chains.try(tool);
    faults.push(...found.map((fault) => `${tool}: ${fault} (${told})`));
    // A fault may leave the scene spoilt, so the source is made anew for the next tool.
    if (found.length > 0) await chains.make(source);
  }
  expect(faults).toEqual([]);
});
