import { describe } from 'vitest';
import { readConsoleMessage } from '../../scripts/core/reports/consoleMessages';
import { bench } from './figures';
import { MODEL_SIZES, makeTriangleSoup } from './models';

describe('a log line', () => {
  for (const size of MODEL_SIZES) {
    const list = [makeTriangleSoup(size)];
    bench(`with a model of ${size} triangles`, () => readConsoleMessage(['selected', list, { list }]), { aim: 1 });
  }
});
