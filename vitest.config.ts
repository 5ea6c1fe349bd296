import { defineConfig } from 'vitest/config';

export default defineConfig({
  test: {
    include: ['{src,scripts,kernel,libs,slicer,platform,tools}/**/*.test.ts'],
    testTimeout: 20_000,
  },
});
