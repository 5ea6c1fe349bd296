/*
 * Feeds one triangle to a pass whose worker breaks, and checks that the page finishes it: four
 * face entries, the room of one face, come back and exactly one warning is reported.
 */
import { expect, test, vi } from 'vitest';
import { BrokenWorker } from '../../tests/brokenWorker';
import { runPassInWorker } from './meshPassWorker';

test('a worker that breaks while it is still being fed leaves the pass to the page, and a trace', async () => {
  const report = vi.fn();
  vi.stubGlobal('reportAppWarning', report);
  vi.stubGlobal('Worker', BrokenWorker);
  const positions = Float32Array.of(0, 0, 0, 1, 0, 0, 0, 1, 0);
  const soup = { positions, uvs: new Float32Array(6), color: [1, 1, 1], upscale: 1e6, digits: 6 } as const;
  expect((await runPassInWorker('weldTriangles', soup)).faces).toHaveLength(4);
  expect(report).toHaveBeenCalledOnce();
});
