import type { Page } from 'playwright-core';
import { afterAll, beforeAll, expect, test } from 'vitest';
import type { SidebarClient } from '../../../scripts/ui/panels/panelsManager';
import { type OpenEditor, openEditor } from '../../openEditor';

declare global {
  var demoPanel: SidebarClient;
}

const MARKUP = `<input type="text" rv-bootstrap-slider="size" data-slider-min="0" data-slider-max="10" data-related-box="#demo-size">
  <span id="demo-size" rv-numeric-box="size" min="0" max="10"></span>
  <button type="button" rv-color-picker="color"></button><select rv-single-select="choice"><option>a</option></select>`;

let editor: OpenEditor;
let page: Page;
beforeAll(async () => {
  editor = await openEditor();
  page = editor.page;
  await page.evaluate(async () => {
    const { panelsManager } = Corvane.Services;
    globalThis.demoPanel = await new Promise<SidebarClient>((registered) =>
      panelsManager.registerClientForLeftSidebar('demoSettings', undefined, registered),
    );
  });
});
afterAll(() => editor?.close());

const showPanel = (refusesToClose = false) =>
  page.evaluate(
    async ([markup, refuses]) => {
      const model = {
        size: 5,
        color: '#ff0000',
        choice: 'a',
        closeCallback: () => (refuses ? Promise.reject(false) : undefined),
      };
      globalThis.demoPanel.show();
      await globalThis.demoPanel.showTemplateWithInnerHtml(markup, model);
    },
    [MARKUP, refusesToClose] as const,
  );

test('a panel opens beside the view, which makes room, and closes only when its tool agrees', async () => {
  const widthOf = (selector: string) => page.evaluate((one) => document.querySelector(one)?.clientWidth ?? 0, selector);
  const before = await widthOf('#corvane-canvas');
  await showPanel(true);
  await page.waitForFunction(() => document.body.classList.contains('right-panel-open'));
  expect(await page.locator('.title-text:visible').innerText()).toBe('Demo Settings');
  await expect.poll(() => widthOf('#corvane-canvas')).toBe(before - (await widthOf('#left-sidebar')));

  await page.click('#corvane-canvas');
  await page.keyboard.press('Tab');
  await page.locator('#demo-size input:focus').waitFor();

  await page.click('.close-link:visible');
  expect(await page.evaluate(() => globalThis.demoPanel.isVisible())).toBe(true);

  await page.click('#left-sidebar .sidebar-toggle');
  await page.waitForFunction((width) => document.querySelector('#corvane-canvas')?.clientWidth === width, before);
  await page.click('#left-sidebar .sidebar-toggle');

  await showPanel();
  await page.click('.close-link:visible');
  await page.waitForFunction(() => !document.body.classList.contains('right-panel-open'));
  await expect.poll(() => widthOf('#corvane-canvas')).toBe(before);
});

test('opening a panel again and again leaves nothing behind', async () => {
  const client = await editor.context.newCDPSession(page);
  const openAndClose = async (times: number) => {
    for (let time = 0; time < times; time++) {
      await showPanel();
      await page.evaluate(() => globalThis.demoPanel.hide(true));
    }
    await page.waitForFunction(() => !Corvane.Services.panelsManager.isToolSidebarClosing());
    await client.send('HeapProfiler.collectGarbage');
    const { nodes, jsEventListeners } = await client.send('Memory.getDOMCounters');
    return { nodes, listeners: jsEventListeners };
  };
  const few = await openAndClose(10);
  const many = await openAndClose(90);
  expect(many.nodes - few.nodes).toBeLessThan(50);
  expect(many.listeners - few.listeners).toBeLessThan(20);
});
