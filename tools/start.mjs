await import('./setup.mjs');
// Registered here instead of started anew: the terminal's signals then reach one process that waits for the save.
const { register } = await import('tsx/esm/api');
register();
await import('./openProgram.ts');
