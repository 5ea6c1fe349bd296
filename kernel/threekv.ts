// Runs the modules in the folders below at once, tests excepted, so that each assignment to
// THREEkv has taken place.
import.meta.glob(['./*/**/*.ts', '!./**/*.test.ts'], { eager: true });
