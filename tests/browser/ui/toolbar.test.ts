/*
 * Drives the toolbar of a running editor through a browser page, with a plugin whose toolbar, hot
 * key and command are plain JSON. The setup answers the plugin's request from a constant and
 * installs it once, so the tests share one page and whatever earlier ones left in it. Command runs
 * are collected in a global array of the page and read back from there. The last test replaces
 * methods of the drag service for good, so a test that needs real drops can't follow it.
 */
import type { Page } from 'playwright-core';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { type OpenEditor, openEditor } from '../../openEditor';

declare global {
  var hits: unknown[];
}

/**
 * Travels as JSON, so the handler and the condition are strings that the page has to interpret.
 * Both single buttons use one command; the second has no hot key.
 */
const PLUGIN = {
  metadata: { id: 'sample', name: 'Sample', version: '1' },
  commands: [
    {
      id: 'sampleHit',
      text: 'Sample hit',
      handler: 'with globals do hits.push($approach)',
      isEnabled: 'selectedObjectsCount > 0',
      blockReasons: ['Select an object first'],
    },
  ],
  'hot-keys': [{ id: 'sampleHit', hotKey: 'mod+shift+y', command: true }],
  toolbars: {
    topToolbar: {
      groups: [
        { id: 'sample', text: 'Sample', iconClass: 'crv-icon-shapes', command: 'sampleHit', hotKeyId: 'sampleHit' },
        { id: 'sampleToo', text: 'Too', iconClass: 'crv-icon-shapes', command: 'sampleHit' },
        {
          id: 'shapes',
          text: 'Shapes',
          iconClass: 'crv-icon-shapes',
          children: [
            { id: 'box', text: 'Box', iconClass: 'crv-icon-object', dragAndDropToken: 'cube' },
            { type: 'divider' },
            { id: 'ball', text: 'Ball', iconClass: 'crv-icon-object' },
            { type: 'divider' },
          ],
        },
      ],
    },
  },
};

let editor: OpenEditor;
let page: Page;
beforeAll(async () => {
  editor = await openEditor();
  page = editor.page;
  // The route must stand before the install call below, or the request for the plugin would go to
  // the server.
  await page.route('**/plugins/sample/plugin.json*', (route) => route.fulfill({ json: PLUGIN }));
  await page.evaluate(async () => {
    globalThis.hits = [];
    await Corvane.Services.extendedPluginsLoader.ensurePluginInstalled('sample');
  });
});
afterAll(() => editor?.close());

const readHits = () => page.evaluate(() => globalThis.hits);

/**
 * Nothing is really selected: the count is replaced by a getter and the change is broadcast so
 * that listeners look again. The property stays configurable because a second call defines it
 * anew.
 */
async function selectObjects(count: number): Promise<void> {
  await page.evaluate((selected) => {
    const { uiContext, eventManagerService } = Corvane.Services;
    Object.defineProperty(uiContext, 'selectedObjectsCount', { configurable: true, get: () => selected });
    eventManagerService.Central.SelectedObjectsLengthChanged.broadcast(selected);
  }, count);
}

test('a plugin of plain data brings a button, a hot key and a command', async () => {
  const button = page.locator('[data-group-id="sample"] .tool-button');
  expect(await button.locator('.tool-label, .tool-hot-key').allTextContents()).toEqual(['Sample', 'Ctrl+Shift+Y']);
  await selectObjects(0);
  await page.locator('[data-group-id="sample"].disabled').waitFor();
  await button.click();
  await page.locator('.toast', { hasText: 'Select an object first' }).waitFor();
  expect(await readHits()).toEqual([]);

  await selectObjects(1);
  await page.locator('[data-group-id="sample"]:not(.disabled)').waitFor();
  await button.click();
  expect(await readHits()).toEqual(['toolbar']);
  await page.keyboard.press('Control+Shift+Y');
  // Shift is held by a separate key event here, yet it is the same combination and must give the
  // third hit.
  await page.keyboard.down('Shift');
  await page.keyboard.press('Control+Y');
  await page.keyboard.up('Shift');
  await page.waitForFunction(() => globalThis.hits.length === 3);
  expect(await readHits()).toEqual(['toolbar', 'hotkey', 'hotkey']);
  expect(await page.evaluate(() => Corvane.Services.commandsManager.findCommands('hit').map(({ id }) => id))).toEqual([
    'sampleHit',
  ]);
});

test('a button that is grey only while the scene still changes acts when that has ended', async () => {
  await selectObjects(0);
  // Passed as text, so the import runs in the page and the test runner doesn't rewrite it. The
  // change is not awaited, since it ends when endChange is called further down.
  await page.evaluate(`(async () => {
    globalThis.hits = [];
    const address = Corvane.Services.referencesManager.resolvePrefixedUrl('~currentDeployment/chunks/core.js');
    const { changeScene } = await import(address);
    void changeScene(() => new Promise((resolve) => Object.assign(globalThis, { endChange: resolve })));
  })()`);
  await page.locator('[data-group-id="sampleToo"].disabled .tool-button').click();
  await selectObjects(1);
  // The click came while the button was grey, and the scene is still changing, so nothing may have
  // run yet.
  expect(await readHits()).toEqual([]);
  await page.evaluate('endChange()');
  await expect.poll(readHits).toEqual(['toolbar']);
});

test('a definition applied again adds nothing, and every divider counts', async () => {
  const count = () =>
    page.evaluate(() => Corvane.Services.toolbarsManager.getTopToolbar()?.groupsMap['shapes']?.buttons.length);
  // Box, divider, ball and divider make four; dividers without an id must not be merged into one.
  expect(await count()).toBe(4);
  await page.evaluate(
    (json) => Corvane.Services.toolbarsManager.applyLoadedJSONForTopToolbar(json),
    PLUGIN.toolbars.topToolbar as never,
  );
  expect(await count()).toBe(4);
});

test('a shape let go over the header is not added, whatever the pointer does then', async () => {
  await page.evaluate(() => {
    const calls: string[] = [];
    Reflect.set(globalThis, 'dropCalls', calls);
    const service = Corvane.Services.dragAndDropService;
    for (const name of ['setShape', 'onMouseHover', 'onMouseUp'] as const) {
      Object.defineProperty(service, name, { value: () => void calls.push(name) });
    }
  });
  await page.hover('[data-group-id="shapes"] .tool-button');
  const row = page.locator('[data-submenu-fullid="topToolbar/shapes/box"]');
  await row.waitFor();
  const item = await row.boundingBox();
  if (!item) throw new Error('The list of shapes is not open.');
  await page.mouse.move(item.x + 10, item.y + 10);
  await page.mouse.down();
  expect(await page.evaluate(() => Corvane.Services.flagsManager.isFlagOn('dndInProgress'))).toBe(true);
  await page.mouse.move(item.x + 50, item.y + 10, { steps: 4 });
  // Ten pixels from the top is over the header, where letting go has to end the drag without
  // adding a shape.
  await page.mouse.move(700, 10);
  await page.mouse.up();
  const state = await page.evaluate(() => ({
    dragging: Corvane.Services.flagsManager.isFlagOn('dndInProgress'),
    grabbing: document.querySelector('#corvane-canvas')?.classList.contains('cursor-grabbing') ?? false,
  }));
  expect(state).toEqual({ dragging: false, grabbing: false });
  await page.mouse.move(600, 500, { steps: 5 });
  expect(await page.evaluate(() => Reflect.get(globalThis, 'dropCalls'))).toEqual([]);
});
