import { defineConfig } from 'vitest/config';

export default defineConfig({
  test: {
    root: new URL('../..', import.meta.url).pathname,
    benchmark: { include: ['tests/bench/**/*.bench.ts'] },
    testTimeout: 600_000,
  },
});
