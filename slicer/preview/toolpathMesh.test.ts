import { expect, test } from 'vitest';
import { box, PLAIN_PRINTER, trialPrint } from '../../tools/slicer/trialPrint';
import { PrintTimeline } from './printTimeline';
import { ToolpathMesh } from './toolpathMesh';

const { layers } = await trialPrint([box(10, 10, 2)], { ...PLAIN_PRINTER, adhesion_type: 'raft' });
const mesh = new ToolpathMesh();
for (const layer of layers.toReversed()) mesh.addLayer(layer);
const { manifest, ...arrays } = mesh.getOutput();

test('the strands are whole and small', () => {
  const moves = [...manifest.values()].reduce((sum, { nSeq }) => sum + nSeq, 0);
  expect(Object.values(arrays).reduce((sum, { byteLength }) => sum + byteLength, 0) / moves).toBeLessThan(160);
  expect(arrays.aVertices.every(Number.isFinite)).toBe(true);
  expect(new Set(arrays.index).size).toBe(arrays.aLayerId.length);
});

test('the replay finds the step that a plain search finds, over the gaps of a raft and in both directions', () => {
  const timeline = new PrintTimeline(manifest);
  expect(layers[4].id - layers[0].id).toBeGreaterThan(4);
  const steps = layers.flatMap(({ id }) => {
    const { time = [], timeOffset = 0 } = manifest.get(id) ?? {};
    return [...time].map((end, step) => ({ layerId: id, step, end: timeOffset + end }));
  });
  for (const share of [0.001, 0.99, 0.3, 0.31, 0.7, 0.05, 0, 0.5]) {
    const { layerId, step } = steps.find(({ end }) => end > share * timeline.timeTotal) ?? {};
    expect(timeline.find(share)).toMatchObject({ layerId, step });
  }
  expect(timeline.find(1)).toMatchObject({ layerId: 9, step: steps.at(-1)?.step });
});
