import.meta.glob(['../../kernel/**/*.ts', '!../../kernel/**/*.test.ts'], { eager: true });
