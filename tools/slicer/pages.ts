/*
 * Fills the page templates with the build name, the printer tiles and two bundled scripts, and
 * writes them to the output folder. All fillings are made before the first page is written, so a
 * failing bundle leaves the pages untouched.
 */
import { readFile, writeFile } from 'node:fs/promises';
import path from 'node:path';
import { listPrinters, type PrinterCatalogue } from '../../slicer/profiles/profileData';
import { buildPageScript } from '../build/bundles';

/** What the definitions give a printer that says nothing of its size. */
const USUAL_SIZE = 100;

/**
 * Works in a single pass, so the ampersand of a new reference is not escaped again: & becomes
 * &#38;.
 */
const escapeHtml = (text: string) => text.replace(/[&<>"']/g, (sign) => `&#${sign.charCodeAt(0)};`);

function writeTiles(catalogue: PrinterCatalogue): string {
  const tiles = listPrinters(catalogue).map(({ id, name, profile }) => {
    const sizes = ['width', 'depth', 'height'].map(
      (side) => profile.defaultValues.values[`machine_${side}`] ?? USUAL_SIZE,
    );
    return (
      `<a class="module" href="index.html#/printers/${escapeHtml(id)}"><i class="corvane-icon corvane-print"></i>` +
      `<span class="name">${escapeHtml(name)}</span><span>${sizes.map((size) => Math.round(Number(size))).join(' × ')} mm</span></a>`
    );
  });
  return tiles.join('\n');
}

/** Writes the three pages beside the build folder. The hand-over page loads with every editor: it is one small file. */
export async function writePages(
  root: string,
  folder: string,
  build: string,
  catalogue: PrinterCatalogue,
): Promise<void> {
  // The keys are the names between double braces in the templates. Each name used there needs an
  // entry, or the word undefined is written.
  const fillings: Record<string, string> = {
    build,
    tiles: writeTiles(catalogue),
    handoverScript: await buildPageScript(path.join(root, 'slicer/handoverPage.ts')),
    listScript: await buildPageScript(path.join(root, 'slicer/printerListPage.ts')),
  };
  for (const page of ['index.html', 'iframe.html', 'printers.html']) {
    const template = await readFile(path.join(root, 'slicer/pages', page), 'utf8');
    // The replacement is a function because dollar signs in a script would have a special meaning
    // in a replacement string.
    await writeFile(
      path.join(folder, page),
      template.replace(/\{\{(\w+)\}\}/g, (_, name: string) => fillings[name]),
    );
  }
}
