import.meta.glob('../../libs/*/client.ts', { eager: true });
