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
  const ball = stlFile('ball.stl', trianglesOf(makeTriangleSoup(1_000_000).scale(1.5, 1.5, 1.5)));
  let editor: OpenEditor;
  let slicer: SlicerHands;
  beforeAll(async () => {
    editor = await openEditor({ address: 'slicer/fdm/printers.html' });
    slicer = new SlicerHands(editor.page);
  });
  afterAll(() => editor.close());
  const startAfresh = () => slicer.startAfresh(editor.address);

  bench('the empty slicer shows', startAfresh, { aim: 1500 });
  bench('a million triangles reach the plate', () => slicer.open(ball), { aim: 8000, prepare: startAfresh });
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
