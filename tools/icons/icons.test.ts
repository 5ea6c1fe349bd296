import { readdir, readFile } from 'node:fs/promises';
import path from 'node:path';
import { fileURLToPath } from 'node:url';
import { expect, test } from 'vitest';
import { readIconSet } from './iconSet';

const root = fileURLToPath(new URL('../..', import.meta.url));
const ROOMS = ['scripts', 'kernel', 'modules', 'plugins', 'data', 'slicer', 'src', 'platform'];

async function readSources(room: string): Promise<[string, string][]> {
  const files = await readdir(path.join(root, room), { recursive: true }).catch(() => []);
  const texts = files.filter((file) => /\.(tsx?|html|css|json)$/.test(file));
  return Promise.all(
    texts.map(async (file): Promise<[string, string]> => {
      const place = path.join(room, file);
      return [place, await readFile(path.join(root, place), 'utf8')];
    }),
  );
}

test('every icon class that code, templates and data name has a drawing', async () => {
  const icons = await readIconSet(root);
  const sources = (await Promise.all(ROOMS.map(readSources))).flat();
  const missing = sources.flatMap(([file, text]) =>
    [...text.matchAll(/\bcrv-icon-[\w-]*\w(?![\w-]|\$\{)/g)]
      .filter(([name]) => !icons.has(name))
      .map(([name]) => `${name} in ${file}`),
  );
  expect(missing).toEqual([]);
});

test('the icons that the editor names from outside its sources exist', async () => {
  const icons = await readIconSet(root);
  const fixed =
    `add-to-folder add-to-scene align angle backface-culling basic-shapes-cube center-object checkbox-checked-1
    checkbox-unchecked-1 close-animation copy-offset cube-selection delete-all drawing-arcDrawing drawing-circleDrawing
    drawing-rectangleDrawing drawing-splineDrawing eye-closed eye-open face-culling finalize focus-back-camera
    focus-bottom-camera focus-front-camera focus-left-camera focus-right-camera focus-top-camera fully-enclosed
    group-folder group-folder-white inverse-selection key-command length lock locked marquee-selection
    maximize-animation menu-delete menu-open-help-center menu-redo menu-select-all menu-undo minimize-animation
    move-points new-user object-isolate pan-camera partially-enclosed path-intersection pause-animation play-animation
    pull-with-offsets quick-copy quick-delete quick-redo quick-undo repeat restore rotate-camera round-corner-1
    save-animation scale-big scale-small selection-combined selection-mesh selection-wireframe share-url simplify-shape
    smooth spare-parts stop-animation textures transformation-move-1 transformation-rotate-1 transformation-scale-1
    zoom-camera`.split(/\s+/);
  expect(fixed.filter((name) => !icons.has(`crv-icon-${name}`))).toEqual([]);
});
