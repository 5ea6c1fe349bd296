import { bench, describe } from 'vitest';
import { MODEL_SIZES, makeTriangleSoup } from './models';

describe('bounding box', () => {
  for (const size of MODEL_SIZES) {
    const model = makeTriangleSoup(size);
    bench(`${size} triangles`, () => model.computeBoundingBox(), { iterations: 5, time: 200 });
  }
});
