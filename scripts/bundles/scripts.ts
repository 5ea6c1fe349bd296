import.meta.glob(['../*/**/*.{ts,tsx}', '!../**/*.test.ts', '!../{bundles,core,page,pending,ui,worker}/**'], {
  eager: true,
});
