import.meta.glob(['../core/**/*.ts', '!../core/**/*.test.ts', '!../core/start/**'], { eager: true });
import.meta.glob(['../core/start/*.ts', '!../core/start/*.test.ts'], { eager: true });
