import { spawnSync } from 'node:child_process';

const { installPrograms } = await import('./setup.mjs');
installPrograms(
  { Xvfb: 'xvfb', openbox: 'openbox', xdotool: 'xdotool', 'dbus-daemon': 'dbus-daemon' },
  'a desktop for tests',
);

const STEPS = [
  ['Types', 'tsc', '--noEmit'],
  ['Lint', 'biome', 'check', '.'],
  ['Unit tests', 'vitest', 'run'],
  ['Build', 'tsx', 'tools/build.ts'],
  ['Browser tests', 'vitest', 'run', '--config', 'tests/browser/vitest.config.ts'],
  ['Desktop tests', 'vitest', 'run', '--config', 'tests/desktop/vitest.config.ts'],
];

for (const [name, ...command] of STEPS) {
  console.log(`\n${name}`);
  const started = Date.now();
  const { status } = spawnSync('npx', command, { stdio: 'inherit' });
  if (status !== 0) {
    console.error(`\n${name}: failed`);
    process.exit(status ?? 1);
  }
  console.log(`${name}: ${Math.round((Date.now() - started) / 1000)} s`);
}
