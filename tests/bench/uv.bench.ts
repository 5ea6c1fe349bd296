import { SphereGeometry, TorusGeometry } from 'three';
import { bench, describe } from 'vitest';
import { packIslandsOf } from '../../libs/unwrap/packing';
import { unwrap } from '../../libs/unwrap/unwrap';
import { createAtlas, startGenerator } from '../../libs/xatlas/atlas';
import { makeBumpyRing, weldShape } from '../uvLayouts';

const ONCE = { iterations: 1, time: 0, warmupIterations: 0, warmupTime: 0 };

describe('unwrapping', async () => {
  await startGenerator();
  for (const [around, across] of [
    [100, 50],
    [250, 200],
  ]) {
    const ring = makeBumpyRing(around, across);
    bench(`an atlas for ${around * across * 2} triangles`, () => void createAtlas(ring, { padding: 4 }), ONCE);
  }
  const seams = new Uint32Array(0);
  const bowl = weldShape(new SphereGeometry(10, 224, 112, 0, Math.PI * 2, 0, Math.PI / 2));
  bench('flatten a hemisphere of 50 thousand triangles', () => void unwrap({ ...bowl, seams }), ONCE);
  const ring = weldShape(new TorusGeometry(40, 15, 112, 224));
  bench('cut and flatten a ring of 50 thousand triangles', () => void unwrap({ ...ring, seams }), ONCE);
  const points = (side: number) => [0, 1, 2, 3].map((at) => ({ x: at % 3 ? side : 0, y: at > 1 ? side * 2 : 0 }));
  const islands = Array.from({ length: 1000 }, (_, at) => ({ points: points(1 + (at % 17)) }));
  const text = JSON.stringify({ islands, margin: 0.005 });
  bench('pack 1000 islands', () => void packIslandsOf(text), ONCE);
});
