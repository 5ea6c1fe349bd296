import { mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import path from 'node:path';
import type { FileChooser } from 'playwright-core';
import { afterAll, beforeAll, describe } from 'vitest';
import { trianglesOf } from '../../tools/slicer/trialPrint';
import { type OpenEditor, openEditor } from '../openEditor';
import { SlicerHands, stlFile } from '../slicerHands';
import { bench } from './figures';
import { makeTriangleSoup } from './models';

const STEPS = 100;

/** Runs in the page: the input of a control, without the time that the driver needs for a pointer. */
function slide(slider: HTMLInputElement, steps: number): void {
  const setValue = Object.getOwnPropertyDescriptor(HTMLInputElement.prototype, 'value')?.set;
  for (let step = 1; step <= steps; step++) {
    setValue?.call(slider, step % 30);
    slider.dispatchEvent(new Event('input', { bubbles: true }));
  }
}

describe('the slicer page', () => {
  const folder = mkdtempSync(path.join(tmpdir(), 'slicer-bench-'));
  const ball = path.join(folder, 'ball.stl');
  writeFileSync(ball, stlFile('ball.stl', trianglesOf(makeTriangleSoup(1_000_000).scale(1.5, 1.5, 1.5))).content);
  let editor: OpenEditor;
  let slicer: SlicerHands;
  beforeAll(async () => {
    editor = await openEditor({ address: 'slicer/fdm/printers.html' });
    slicer = new SlicerHands(editor.page);
  });
  afterAll(async () => {
    rmSync(folder, { recursive: true });
    await editor.close();
  });
  const startAfresh = () => slicer.startAfresh(editor.address);

  bench('the empty slicer shows', startAfresh, { aim: 1500 });
  let chooser: FileChooser;
  const askForFile = async () => {
    await startAfresh();
    [chooser] = await Promise.all([editor.page.waitForEvent('filechooser'), slicer.button('Open').click()]);
  };
  const open = async () => {
    await chooser.setFiles(ball);
    await slicer.waitForBatches(1);
  };
  bench('a million triangles reach the plate', open, { aim: 8000, prepare: askForFile });
  const freeTheBall = async () => {
    await slicer.reload();
    await slicer.select(0, 0, 30);
    await slicer.move(0);
  };
  bench(
    'a step of its position slider',
    () => editor.page.getByRole('slider', { name: 'Position X' }).evaluate(slide, STEPS),
    { aim: 4, steps: STEPS, prepare: freeTheBall },
  );
  const beginAnew = async () => {
    await slicer.choose('Quality', 'Draft');
    await slicer.reload();
  };
  bench('from "Slice" to its toolpaths', () => slicer.slice(), { prepare: beginAnew });
});
