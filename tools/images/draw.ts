/*
 * Renders each SVG in one shared browser page, takes a screenshot and packs it with sharp. The
 * pictures are drawn one after another, because each resizes the page and replaces its content.
 */
import { mkdir } from 'node:fs/promises';
import path from 'node:path';
import { fileURLToPath } from 'node:url';
import sharp from 'sharp';
import { launchBrowser } from '../../tests/openEditor';
import { PICTURES } from './pictures';
import { STAMPS } from './stamps';

/** Turns the drawn pictures into the files that the editor loads: `npx tsx tools/images/draw.ts`. */
const target = fileURLToPath(new URL('../../data/img', import.meta.url));
const browser = await launchBrowser();
const page = await browser.newPage();
for (const { file, width, height, svg } of [...PICTURES, ...STAMPS]) {
  const output = path.join(target, file);
  await mkdir(path.dirname(output), { recursive: true });
  await page.setViewportSize({ width, height });
  await page.setContent(`<style>body{margin:0}svg{display:block}</style>${svg}`);
  const isPhoto = file.endsWith('.jpg');
  // A JPEG can't hold transparency, so only the other files leave out the page's white background.
  const picture = sharp(await page.screenshot({ omitBackground: !isPhoto }));
  await (isPhoto ? picture.jpeg({ quality: 85, mozjpeg: true }) : picture.png({ palette: true })).toFile(output);
}
await browser.close();
