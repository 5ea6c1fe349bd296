import.meta.glob(['../*/**/*.{ts,tsx}', '!../**/*.test.ts', '!../{bundles,core,page,ui,worker}/**'], {
  eager: true,
});
