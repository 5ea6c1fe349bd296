/*
 * Bundles `shapeStudio.ts` in memory, runs it in a browser page and saves the pictures that it
 * returns as PNG files. The canvas, the script and the font have to be in place before
 * `takeShapePictures` is called, and the browser can close once the pictures are back as text.
 */
import { mkdir } from 'node:fs/promises';
import path from 'node:path';
import { fileURLToPath } from 'node:url';
import sharp from 'sharp';
import { build, type Rolldown } from 'vite';
import { BUILT_IN_FONTS } from '../../kernel/drawing/builtInFonts';
import { launchBrowser } from '../../tests/openEditor';
import { makeTypeface } from '../fonts/typefaces';

/** Makes the pictures of the shapes in the toolbar: `npx tsx tools/images/drawShapes.ts`. */
const target = fileURLToPath(new URL('../../data/img/primitives', import.meta.url));
const studio = fileURLToPath(new URL('shapeStudio.ts', import.meta.url));

/**
 * A plain script tag can't resolve imports, so the studio is packed into one self-running script.
 */
const result = await build({
  configFile: false,
  logLevel: 'warn',
  publicDir: false,
  build: { write: false, minify: false, rolldownOptions: { input: studio, output: { format: 'iife' } } },
});
const root = fileURLToPath(new URL('../..', import.meta.url));
const typeface = await makeTypeface(root, BUILT_IN_FONTS.find(({ id }) => id === 'gentilis_bold') ?? BUILT_IN_FONTS[0]);
const browser = await launchBrowser();
const page = await browser.newPage();
await page.setContent('<canvas></canvas>');
await page.addScriptTag({ content: (result as Rolldown.RolldownOutput).output[0].code });
// Letters need no more than one font.
await page.evaluate((font) => {
  globalThis.fetch = async () => Response.json(font);
}, typeface);
const pictures = await page.evaluate(() => globalThis.takeShapePictures());
await browser.close();
await mkdir(target, { recursive: true });
for (const [key, address] of Object.entries(pictures)) {
  // The image data follows the first comma of a data URL; what stands before it isn't base64.
  const picture = sharp(Buffer.from(address.slice(address.indexOf(',') + 1), 'base64'));
  await picture.png({ palette: true }).toFile(path.join(target, `${key}.png`));
}
