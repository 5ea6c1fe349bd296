import { mkdir, writeFile } from 'node:fs/promises';
import path from 'node:path';
import { fileURLToPath } from 'node:url';
import { build, type Rolldown } from 'vite';
import { launchBrowser } from '../../tests/openEditor';

/** Makes the pictures of the shapes in the toolbar: `npx tsx tools/images/drawShapes.ts`. */
const target = fileURLToPath(new URL('../../data/img/primitives', import.meta.url));
const studio = fileURLToPath(new URL('shapeStudio.ts', import.meta.url));

const result = await build({
  configFile: false,
  logLevel: 'warn',
  publicDir: false,
  build: { write: false, minify: false, rolldownOptions: { input: studio, output: { format: 'iife' } } },
});
const browser = await launchBrowser();
const page = await browser.newPage();
await page.setContent('<canvas></canvas>');
await page.addScriptTag({ content: (result as Rolldown.RolldownOutput).output[0].code });
const pictures = await page.evaluate(() => globalThis.takeShapePictures());
await browser.close();
await mkdir(target, { recursive: true });
for (const [key, address] of Object.entries(pictures)) {
  await writeFile(path.join(target, `${key}.png`), Buffer.from(address.slice(address.indexOf(',') + 1), 'base64'));
}
