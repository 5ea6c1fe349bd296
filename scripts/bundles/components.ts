import.meta.glob(['../ui/**/*.ts', '../pending/**/*.ts', '!../**/*.test.ts'], { eager: true });
