import { afterAll, beforeAll, beforeEach, expect, test } from 'vitest';
import { type OpenEditor, openEditor } from '../openEditor';

let editor: OpenEditor;
beforeAll(async () => {
  editor = await openEditor();
  await editor.page.evaluate(() => {
    const { hotKeysService } = Corvane.Services;
    const pressed: { name: string; time: number }[] = [];
    Object.assign(globalThis, { pressed });
    const note = (name: string) => () => void pressed.push({ name, time: performance.now() });
    for (const key of ['j', 'j+k', 'k', 'mod+shift+y']) {
      hotKeysService.installGlobalHotKey(key, note(key), key, true, false, false, `test ${key}`);
    }
    hotKeysService.installGlobalHotKey('mod+up', note('mod+up'), 'up', true, false, true);
    const field = document.createElement('input');
    field.id = 'plain-field';
    document.body.append(field);
  });
});
afterAll(() => editor.close());
beforeEach(async () => {
  await editor.page.evaluate(() => {
    (Reflect.get(globalThis, 'pressed') as unknown[]).length = 0;
    Corvane.Services.hotKeysService.activateViewportScope();
    document.getElementById('viewport_area')?.focus();
  });
});

const readPressed = () =>
  editor.page.evaluate(() => (Reflect.get(globalThis, 'pressed') as { name: string }[]).map(({ name }) => name));

/** When the key acted, in milliseconds after it went down. */
async function timeOf(key: string, held: number): Promise<number> {
  const down = await editor.page.evaluate(() => performance.now());
  await editor.page.keyboard.down(key);
  await editor.page.waitForTimeout(held);
  await editor.page.keyboard.up(key);
  await expect.poll(readPressed).toEqual([key]);
  return editor.page.evaluate(
    (start) => (Reflect.get(globalThis, 'pressed') as { time: number }[])[0].time - start,
    down,
  );
}

test('a tapped key waits for a second one, a held one acts at its release', async () => {
  const tapped = await timeOf('j', 50);
  expect(tapped).toBeGreaterThanOrEqual(699);
  expect(tapped).toBeLessThan(950);
  await editor.page.evaluate(() => {
    (Reflect.get(globalThis, 'pressed') as unknown[]).length = 0;
  });
  expect(await timeOf('j', 1000)).toBeGreaterThanOrEqual(1000);
});

test.each([
  ['two keys one after the other', ['j', 'k'], ['j+k']],
  ['modifiers in their order', ['Control+Shift+Y'], ['mod+shift+y']],
  ['modifiers the other way round', ['Shift+Control+Y'], ['mod+shift+y']],
  ['the same key twice', ['k', 'k'], ['k', 'k']],
  ['two hot keys that make none together', ['k', 'Control+Shift+Y'], ['k', 'mod+shift+y']],
  ['an arrow at once', ['Control+ArrowUp'], ['mod+up']],
])('understands %s', async (_, keys, expected) => {
  for (const key of keys) await editor.page.keyboard.press(key);
  await expect.poll(readPressed).toEqual(expected);
});

test('a key acts before the click that follows it', async () => {
  await editor.page.evaluate(() => {
    const note = () => void (Reflect.get(globalThis, 'pressed') as { name: string }[]).push({ name: 'click' });
    document.getElementById('viewport_area')?.addEventListener('mousedown', note, { once: true, capture: true });
  });
  await editor.page.keyboard.press('k');
  await editor.page.locator('#viewport_area').click();
  await expect.poll(readPressed).toEqual(['k', 'click']);
});

test('a focused button keeps its plain keys and leaves the others to the editor', async () => {
  await editor.page.evaluate(() => {
    const button = document.createElement('button');
    document.body.append(button);
    button.focus();
  });
  await editor.page.keyboard.press('k');
  await editor.page.keyboard.press('Control+Shift+Y');
  await expect.poll(readPressed).toEqual(['mod+shift+y']);
});

test('text fields and dialogs keep their keys', async () => {
  await editor.page.locator('#plain-field').focus();
  await editor.page.keyboard.press('k');
  expect(await editor.page.locator('#plain-field').inputValue()).toBe('k');
  await editor.page.evaluate(() => {
    document.getElementById('viewport_area')?.focus();
    Corvane.Services.hotKeysService.enterModalMode();
  });
  await editor.page.keyboard.press('k');
  await editor.page.evaluate(() => Corvane.Services.hotKeysService.leaveModalMode());
  await editor.page.keyboard.press('j');
  await expect.poll(readPressed).toEqual(['j']);
});
