import { expect, test, vi } from 'vitest';
import { BrokenWorker } from '../../../tests/brokenWorker';
import { makeCellCube } from '../../../tests/kernel/meshes';
import { crossesItself } from './overlapSearch';

test('workers that break while they are still being fed leave the search to the page, and a trace', async () => {
  const report = vi.fn();
  vi.stubGlobal('reportAppWarning', report);
  vi.stubGlobal('Worker', BrokenWorker);
  vi.stubGlobal('navigator', { hardwareConcurrency: 4 });
  const enoughForWorkers = new Array<number>(60_000).fill(0);
  expect(await crossesItself(await makeCellCube(1), enoughForWorkers)).toBe(false);
  expect(report).toHaveBeenCalledOnce();
});
