import { cp, mkdir, mkdtemp, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { fileURLToPath } from 'node:url';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { readIconSet } from '../icons/iconSet';
import { gatherCorePlugin } from './corePlugin';
import { gatherDictionary } from './gather';

const project = fileURLToPath(new URL('../..', import.meta.url));
const FILE = 'scripts/modify/sample/tool.json';
const COPIED = [
  'plugins/core/plugin.json',
  'plugins/core/areas.json',
  'plugins/core/toolbar-groups.json',
  'node_modules/@tabler/icons/icons/outline/flask.svg',
];
const SAMPLE = { type: 'toolkit', id: 'sample', name: 'Sample', icon: 'flask' };
let root: string;

async function write(file: string, content: unknown): Promise<void> {
  await mkdir(path.dirname(path.join(root, file)), { recursive: true });
  await writeFile(path.join(root, file), JSON.stringify(content));
}

beforeAll(async () => {
  root = await mkdtemp(path.join(tmpdir(), 'tool-files-'));
  for (const file of COPIED) await cp(path.join(project, file), path.join(root, file));
  await write('tools/icons/maps/none.json', {});
  await write('data/dictionaries/en-us/newbie/none.json', {});
  const groups = [{ id: 'Modify', children: [{ id: 'sample', command: true }] }];
  await write('plugins/core/modify/toolbars.json', { topToolbar: { groups } });
});
afterAll(() => rm(root, { recursive: true }));

test("a tool's file and its row in the toolbar give it a command, a key, an icon, a menu entry and texts", async () => {
  const blockReasons = { always: 'sample/never' };
  const texts = { sample: { never: 'Not now' } };
  await write(FILE, { ...SAMPLE, description: 'Tries.', hotKey: 'm+x', history: 'Tried', blockReasons, texts });
  const row = { id: 'sample', command: 'sample' };
  expect(await gatherCorePlugin(root)).toMatchObject({
    'commands.json': [
      {
        id: 'sample',
        handler: "with toolsAPI do Toolkit.toggle('sample', $approach)",
        blockReasons: [
          { text: { stringId: 'messages/animation/stopFirst' } },
          { text: { stringId: 'messages/tutorials/functionalityBlockedByTutorial' } },
          { text: { stringId: 'messages/tutorials/toolBlockedByTutorial' } },
          { text: { stringId: 'messages/tools/selectionTooComplex' } },
          { when: 'always', text: { stringId: 'sample/never' } },
        ],
      },
    ],
    'hotkeys.json': [{ id: 'sample', hotKey: 'm+x', command: true }],
    'toolbars.json': { topToolbar: { groups: [{ children: [{ ...row, iconClass: 'crv-icon-sample' }] }] } },
    'root-menus.json': [{ items: [{ items: [{ ...row, iconCss: 'crv-icon-sample' }] }] }],
    'en-us/hints.json': { 'tools:toolkit:sample': { helpMessages: { hover: 'Tries.' } } },
  });
  expect(await gatherDictionary(root)).toEqual({
    ...texts,
    history: { sample: 'Tried' },
    tools: { toolkit: { sample: { name: 'Sample', iconClass: 'crv-icon-sample' } } },
  });
  expect([...(await readIconSet(root)).keys()]).toEqual(['crv-icon-sample']);
});

test.each([
  [{ hotkey: 'x' }, '"hotkey" is none of the fields'],
  [{ type: 'toolbox' }, '"type" can\'t be "toolbox"'],
  [{ name: undefined }, '"name" can\'t be undefined'],
  [{ icon: undefined }, '"sample" needs an "icon"'],
])('%j stops the build with the name of the file', async (fields, message) => {
  await write(FILE, { ...SAMPLE, ...fields });
  await expect(readIconSet(root)).rejects.toThrow(`${FILE}: ${message}`);
});
