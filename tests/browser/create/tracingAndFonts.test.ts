import { readFile } from 'node:fs/promises';
import opentype from 'opentype.js';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { type OpenEditor, openEditor } from '../../openEditor';

let editor: OpenEditor;
beforeAll(async () => {
  editor = await openEditor();
});
afterAll(() => editor?.close());

test('the conversion dialog traces a scaled picture, and a broken bitmap is an error', async () => {
  const { page } = editor;
  const converted = page.evaluate(async () => {
    const canvas = Object.assign(document.createElement('canvas'), { width: 40, height: 20 });
    canvas.getContext('2d')?.fillRect(10, 5, 20, 10);
    return Corvane.Services.dialogsHelper.convertImageToSVGDialog(
      await THREEkv.ImageUtils.scaleImage(canvas.toDataURL(), 512),
    );
  });
  await page.locator('.svg-preview img[src^="data:image/svg+xml"]').waitFor();
  await page.locator('.svg-dialog .btn-main').click();
  expect(await converted).toMatch(/viewBox="0 0 512\.0+ 256\.0+".*<path /);

  const broken = await page.evaluate(() => {
    const flags = { invert: false, longcurve: false, turnpolicy: 'minority' } as const;
    return THREEkv.ImageUtils.convertToSVG(new ArrayBuffer(60), {
      ...flags,
      blacklevel: 5,
      turdsize: 2,
      alphamax: 10,
      opttolerance: 2,
      unit: 10,
    });
  });
  expect(broken).toBe('error');
  await expect.poll(() => editor.consoleErrors.splice(0).join()).toContain('could not be traced');
});

test('an added font is listed after a reload, is refused a second time, and leaves for good', async () => {
  const { page } = editor;
  const bytes = await readFile('node_modules/@fontsource/niconne/files/niconne-latin-400-normal.woff');
  const { commands } = opentype.parse(new Uint8Array(bytes).buffer).charToGlyph('A').path;
  const addFont = () =>
    page.evaluate((outline) => {
      const glyphs = { length: 1, get: () => ({ unicodes: [65], advanceWidth: 500, path: { commands: outline } }) };
      const getEnglishName = (name: string) => (name === 'fontFamily' ? 'my Hand' : 'bold');
      const tables = { post: {}, head: {}, name: {} };
      return Corvane.Services.fontStore.addCustomFont({ ascender: 1, descender: 0, glyphs, tables, getEnglishName });
    }, commands);
  const listAfterReload = async () => {
    await page.reload();
    await page.waitForSelector('body.app-loaded');
    return page.evaluate(() => Corvane.Services.fontStore.init().then(THREEkv.DrawingFonts.getFontStylesList));
  };
  expect([await addFont(), await addFont()]).toEqual(['my hand_bold', false]);
  expect((await listAfterReload()).slice(15)).toEqual([{ value: 'my hand_bold', label: 'My Hand Bold' }]);
  const lastUsed = await page.evaluate(async () => {
    const { fontStore } = Corvane.Services;
    fontStore.setLastUsedFont(true, 'my hand_bold');
    fontStore.setLastUsedFont(false, 'roboto');
    await fontStore.removeCustomFont('my hand_bold');
    return [fontStore.getLastUsedFont(true), fontStore.getLastUsedFont(false)];
  });
  expect(lastUsed).toEqual(['gentilis', 'roboto']);
  expect(await listAfterReload()).toHaveLength(15);
});
