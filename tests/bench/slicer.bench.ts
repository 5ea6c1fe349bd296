import { afterAll, bench, describe } from 'vitest';
import { buildEditor } from '../../tools/build';
import { trianglesOf } from '../../tools/slicer/trialPrint';
import { openEditor } from '../openEditor';
import { SlicerHands, stlFile } from '../slicerHands';
import { makeTriangleSoup } from './models';

const ONCE = { iterations: 1, warmupIterations: 0, warmupTime: 0, time: 0 };
const FEW = { ...ONCE, iterations: 5 };

/** Runs in the page: the input of a control, without the time that the driver needs for a pointer. */
function slide(slider: HTMLInputElement, steps: number): void {
  const setValue = Object.getOwnPropertyDescriptor(HTMLInputElement.prototype, 'value')?.set;
  for (let step = 1; step <= steps; step++) {
    setValue?.call(slider, step % 30);
    slider.dispatchEvent(new Event('input', { bubbles: true }));
  }
}

describe('the slicer page', async () => {
  await buildEditor();
  const { page, address, close } = await openEditor({ address: 'slicer/fdm/printers.html' });
  const slicer = new SlicerHands(page);
  const ball = stlFile('ball.stl', trianglesOf(makeTriangleSoup(1_000_000).scale(1.5, 1.5, 1.5)));
  afterAll(close);

  bench('the empty slicer shows', () => slicer.startAfresh(address), FEW);
  bench('a million triangles reach the plate', () => slicer.open(ball), {
    ...ONCE,
    setup: () => slicer.startAfresh(address),
  });
  const freeTheBall = async () => {
    await slicer.reload();
    await slicer.select(0, 0, 30);
    await slicer.move(0);
  };
  bench(
    '100 steps of its position slider',
    () => page.getByRole('slider', { name: 'Position X' }).evaluate(slide, 100),
    { ...ONCE, setup: freeTheBall },
  );
  const beginAnew = async () => {
    await slicer.choose('Quality', 'Draft');
    await slicer.reload();
  };
  bench('from "Slice" to its toolpaths', () => slicer.slice(), { ...ONCE, setup: beginAnew });
});
