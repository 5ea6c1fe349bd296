import { mkdir, readFile, writeFile } from 'node:fs/promises';
import path from 'node:path';
import { fileURLToPath } from 'node:url';
import { launchBrowser } from '../../tests/openEditor';

const root = fileURLToPath(new URL('../..', import.meta.url));
const logo = path.join(root, 'data/img/logo.svg');
const source = (name: string) => path.join(root, `tools/images/sources/${name}.svg`);

/** Each picture that must be a bitmap, with the drawing it is made from. */
const PICTURES: [file: string, drawing: string, width: number, height: number][] = [
  ['logo.png', logo, 192, 192],
  ['favicon.ico', logo, 64, 64],
  ['default-profile-picture.png', source('default-profile-picture'), 128, 128],
  ['image-place-holder.png', source('image-place-holder'), 256, 256],
  ['saved.png', source('saved'), 32, 32],
  ['offline.png', source('offline'), 32, 32],
  ['cube-placeholder.png', source('cube-placeholder'), 256, 256],
  ['gif-icon.png', source('gif-icon'), 64, 64],
  ['browsers/google.png', source('chrome-tile'), 180, 64],
  ['browsers/Firefox_Horizontal.png', source('firefox-tile'), 180, 64],
];

/** An icon file with one picture in it; browsers take a PNG there. */
function wrapAsIcon(png: Buffer, size: number): Buffer {
  const header = Buffer.alloc(22);
  header.writeUInt16LE(1, 2);
  header.writeUInt16LE(1, 4);
  header.writeUInt8(size, 6);
  header.writeUInt8(size, 7);
  header.writeUInt16LE(1, 10);
  header.writeUInt16LE(32, 12);
  header.writeUInt32LE(png.length, 14);
  header.writeUInt32LE(header.length, 18);
  return Buffer.concat([header, png]);
}

const browser = await launchBrowser();
for (const [file, drawing, width, height] of PICTURES) {
  const page = await browser.newPage({ viewport: { width, height } });
  const svg = Buffer.from(await readFile(drawing)).toString('base64');
  await page.setContent(
    `<style>body{margin:0}img{display:block}</style><img width="${width}" height="${height}" src="data:image/svg+xml;base64,${svg}">`,
  );
  const png = await page.screenshot({ omitBackground: true });
  const target = path.join(root, 'data/img', file);
  await mkdir(path.dirname(target), { recursive: true });
  await writeFile(target, file.endsWith('.ico') ? wrapAsIcon(png, width) : png);
  await page.close();
}
await browser.close();
