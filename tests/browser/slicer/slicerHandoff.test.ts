import type { Page } from 'playwright-core';
import { Box3 } from 'three';
import { GLTFLoader } from 'three/examples/jsm/loaders/GLTFLoader.js';
import { afterAll, afterEach, expect, test } from 'vitest';
import { PRINTER_KEY } from '../../../slicer/state/page';
import { addSketch } from '../../editorPage';
import { clearScene, countUndoSteps, exportAs, waitForNotice } from '../../exchangeHands';
import { deviation } from '../../gcodeFacts';
import { openEditor } from '../../openEditor';
import { groupAndHideSecond } from '../../pickingHands';
import { addBlock, SlicerHands } from '../../slicerHands';

const { page, context, close } = await openEditor();
afterAll(close);
afterEach(async () => {
  for (const other of context.pages().slice(1)) await other.close();
});

const sliceButton = page.locator('[data-group-id="slice"]');

/** The toolbar's button rests for a moment after each click; the menu's entry does not. */
async function chooseInMenu(): Promise<void> {
  await page.getByText('File', { exact: true }).click();
  await page.getByRole('menuitem', { name: 'Slice' }).click();
}

async function handOver(act = chooseInMenu): Promise<SlicerHands> {
  const [opened] = await Promise.all([context.waitForEvent('page'), act()]);
  // It goes on to the printer's page or the list of printers. The browser forgets to close a window that is on its way.
  await opened.waitForURL(({ hash }) => !hash.startsWith('#/object/'));
  return new SlicerHands(opened);
}

/** The box of what lies in the store, which is emptied. */
async function takeStoredBox(editor: Page): Promise<number[]> {
  const take = () =>
    editor.evaluate(async () => {
      // To open it before the program has made it would make an empty one.
      const stores = await indexedDB.databases();
      if (!stores.some(({ name }) => name === 'Slicer3')) return undefined;
      return new Promise<Uint8Array<ArrayBuffer> | undefined>((resolve) => {
        const opening = indexedDB.open('Slicer3');
        opening.onsuccess = () => {
          const files = opening.result.transaction('files', 'readwrite').objectStore('files');
          const reading = files.getAll();
          files.clear();
          reading.onsuccess = () => {
            opening.result.close();
            resolve(Object.values<Uint8Array<ArrayBuffer>>(reading.result[0]?.files ?? {})[0]);
          };
        };
      });
    });
  let file: Uint8Array | undefined;
  const hasCome = async () => {
    file = await take();
    return file !== undefined;
  };
  await expect.poll(hasCome).toBe(true);
  const { scene } = await new GLTFLoader().parseAsync(new Uint8Array(file ?? []).buffer, '');
  const { min, max } = new Box3().setFromObject(scene);
  return [...min, ...max].map((value) => Math.round(value * 1000) / 1000);
}

test('the objects arrive upright in either orientation, with what a tool has made of them; sketches stay', async () => {
  await clearScene(page);
  expect(await sliceButton.getAttribute('class')).toContain('disabled');
  await addSketch(page, 'Sketch');
  await page.keyboard.press('Control+a');
  await chooseInMenu();
  await waitForNotice(page, 'Sketches cannot be printed');

  await addBlock(page, 'Block', [1, 2, 3], [11, 22, 33]);
  await page.keyboard.press('Control+a');
  const steps = await countUndoSteps(page);
  for (const orientation of ['XYZ', 'XZY'] as const) {
    await page.evaluate((mode) => Corvane.Services.mainService.setOrientation(mode), orientation);
    await handOver();
    expect(await takeStoredBox(page)).toEqual([1, -33, 2, 11, -3, 22]);
  }
  expect(await countUndoSteps(page)).toBe(steps);

  await page.locator('[data-group-id="3D Shapes"]').hover();
  await page.locator('[data-submenu-fullid$="/cube"]').click();
  await page.waitForFunction(() => Corvane.Services.toolsAPI.complexTransform.chosen());
  const question = page.getByText('What should happen to them before slicing?');
  await chooseInMenu();
  await question.waitFor();
  await page.keyboard.press('Escape');
  await question.waitFor({ state: 'hidden' });
  expect(context.pages().length).toBe(3);
  await chooseInMenu();
  // As if applying took longer than a browser trusts a click.
  await page.evaluate(() =>
    Object.defineProperty(navigator, 'userActivation', { value: { isActive: false }, configurable: true }),
  );
  await page.locator('.modal').getByRole('button', { name: 'Apply' }).click();
  await handOver(() => page.getByRole('button', { name: 'Open the Slicer' }).click());
  await page.evaluate(() => Reflect.deleteProperty(navigator, 'userActivation'));
  expect(await takeStoredBox(page)).toEqual([-50, -50, 0, 50, 50, 100]);
});

test('hidden parts of a group are neither printed nor exported', async () => {
  await clearScene(page);
  await addBlock(page, 'Box', [0, 0, 0], [20, 10, 20]);
  await addBlock(page, 'Lid', [0, 20, 0], [20, 25, 20]);
  await page.keyboard.press('Control+a');
  await groupAndHideSecond(page);
  await handOver();
  expect(await takeStoredBox(page)).toEqual([0, -20, 0, 20, 0, 10]);
  const [[stl], [ply]] = [await exportAs(page, 'stlb'), await exportAs(page, 'ply')];
  expect(new DataView(stl.content.buffer).getUint32(80, true)).toBe(12);
  expect(new TextDecoder().decode(ply.content)).toMatch(/element face 12\s/);
});

test('from the editor to the printer’s file', async () => {
  await clearScene(page);
  await addBlock(page, 'Post', [-5, 0, -5], [5, 20, 5]);
  await addBlock(page, 'Bar', [-20, 20, -5], [20, 25, 5]);
  await page.keyboard.press('Control+a');
  const slicer = await handOver(() => sliceButton.click());
  await slicer.page.getByLabel('Search printers').pressSequentially('mk3');
  await slicer.page.locator('.module:visible').click();
  await slicer.button('They are parts of a single piece').click();
  await slicer.choose('Quality', 'Draft');
  await slicer.button('Support: Disabled').click();
  const file = await slicer.print();
  for (const text of ['Filament used: 1.5 m', /\/ 24:[3-5]\d$/]) await slicer.page.getByText(text).waitFor();
  expect((await slicer.countColors()).support.count).toBeGreaterThan(100);
  expect(file).toMatchObject({
    name: 'Post.gcode',
    layers: 124,
    extruded: { x: [expect.closeTo(101, 0), expect.closeTo(149, 0)] },
  });
  expect(deviation(file.header.filament, 1461)).toBeLessThan(0.01);
  expect([file.text.includes('M109 S200'), file.text.includes('{')]).toEqual([true, false]);

  const again = await handOver();
  await again.button('They are parts of a single piece').click();
  expect(await again.readMessage()).toContain('One object from earlier is still on the plate');
  const places = (await again.storedBatches()).map(({ objects }) => objects[0].position);
  expect(places.map(({ x }) => x).sort()).toEqual([-30, 30]);
  await again.page.keyboard.press('Delete');
  await again.waitForBatches(1);
  expect((await again.storedBatches())[0].objects[0].position).toEqual(places[1]);

  const printer = await again.page.evaluate((key) => {
    const chosen = localStorage.getItem(key) ?? '';
    localStorage.removeItem(key);
    return chosen;
  }, PRINTER_KEY);
  const ownPrinter = await handOver();
  await ownPrinter.page.getByRole('link', { name: 'Profile editor' }).click();
  await ownPrinter.button('Preview in slicer').click();
  await ownPrinter.button('They are parts of a single piece').click();
  expect(await ownPrinter.readMessage()).toContain('One object from earlier is still on the plate');
  await page.evaluate(([key, chosen]) => localStorage.setItem(key, chosen), [PRINTER_KEY, printer]);
});

test('a failed export is told once', async () => {
  await context.route('**/libs/assimp/wasm', (route) =>
    route.fulfill({
      contentType: 'text/javascript',
      body: 'postMessage({}); onmessage = () => postMessage({ type: "done", error: "No room" });',
    }),
  );
  const slicer = await handOver();
  expect(await slicer.readMessage()).toBe('Unable to export object from Corvane: No room');
  await slicer.reload();
  expect(await slicer.page.getByRole('alertdialog').count()).toBe(0);
});
