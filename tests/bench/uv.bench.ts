import { SphereGeometry, TorusGeometry } from 'three';
import { describe } from 'vitest';
import { packIslandsOf } from '../../libs/unwrap/packing';
import { unwrap } from '../../libs/unwrap/unwrap';
import { createAtlas, startGenerator } from '../../libs/xatlas/atlas';
import { makeBumpyRing, weldShape } from '../uvLayouts';
import { bench } from './figures';

describe('unwrapping', async () => {
  await startGenerator();
  for (const [around, across] of [
    [100, 50],
    [250, 200],
  ]) {
    const ring = makeBumpyRing(around, across);
    bench(`an atlas for ${around * across * 2} triangles`, () => createAtlas(ring, { padding: 4 }), { aim: 20_000 });
  }
  const seams = new Uint32Array(0);
  const bowl = weldShape(new SphereGeometry(10, 224, 112, 0, Math.PI * 2, 0, Math.PI / 2));
  bench('flatten a hemisphere of 50 thousand triangles', () => unwrap({ ...bowl, seams }), { aim: 30_000 });
  const ring = weldShape(new TorusGeometry(40, 15, 112, 224));
  bench('cut and flatten a ring of 50 thousand triangles', () => unwrap({ ...ring, seams }), { aim: 30_000 });
  const points = (side: number) => [0, 1, 2, 3].map((at) => ({ x: at % 3 ? side : 0, y: at > 1 ? side * 2 : 0 }));
  const islands = Array.from({ length: 1000 }, (_, at) => ({ points: points(1 + (at % 17)) }));
  const text = JSON.stringify({ islands, margin: 0.005 });
  bench('pack 1000 islands', () => packIslandsOf(text), { aim: 1000 });
});
