import { defineConfig } from 'vitest/config';

export default defineConfig({
  test: {
    alias: { 'virtual:setting-definitions': new URL('tools/slicer/definitionTexts.ts', import.meta.url).pathname },
    include: ['{src,scripts,kernel,libs,slicer,platform,tools}/**/*.test.ts'],
    testTimeout: 20_000,
  },
});
