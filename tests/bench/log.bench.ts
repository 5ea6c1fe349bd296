import { bench, describe } from 'vitest';
import { readConsoleMessage } from '../../scripts/core/reports/consoleMessages';
import { MODEL_SIZES, makeTriangleSoup } from './models';

for (const size of MODEL_SIZES) {
  describe(`a log line with a model of ${size} triangles`, () => {
    const list = [makeTriangleSoup(size)];
    bench('read its values', () => void readConsoleMessage(['selected', list, { list }]), { time: 100 });
  });
}
