import.meta.glob(['../ui/**/*.ts', '!../ui/**/*.test.ts'], { eager: true });
