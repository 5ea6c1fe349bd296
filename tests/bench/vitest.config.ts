import { defineConfig } from 'vitest/config';

export default defineConfig({
  test: {
    root: new URL('../..', import.meta.url).pathname,
    include: ['tests/bench/**/*.bench.ts'],
    reporters: ['default', new URL('figureTable.ts', import.meta.url).pathname],
    slowTestThreshold: Number.POSITIVE_INFINITY,
    // Whatever runs beside a measurement changes it.
    fileParallelism: false,
    testTimeout: 600_000,
    hookTimeout: 600_000,
  },
});
