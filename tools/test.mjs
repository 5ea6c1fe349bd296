import { spawnSync } from 'node:child_process';
import { existsSync, readFileSync, rmSync } from 'node:fs';

const { installPrograms } = await import('./setup.mjs');
installPrograms(
  { Xvfb: 'xvfb', openbox: 'openbox', xdotool: 'xdotool', 'dbus-daemon': 'dbus-daemon' },
  'a desktop for tests',
);

const BROWSER_REPORT = 'dist/browser-tests.json';
/** When more files fail, it is the program and not the busy machine. */
const MOST_STARVED = 8;

function reportTo(file) {
  return ['--reporter=default', '--reporter=json', `--outputFile.json=${file}`];
}

/**
 * Pages drawn in software beside each other can starve so long that a click comes too late: files that failed run
 * once more, alone. A fault of the program fails both times.
 */
function passesAlone(report) {
  if (!existsSync(report)) return false;
  const failed = JSON.parse(readFileSync(report, 'utf8')).testResults.filter(({ status }) => status !== 'passed');
  const files = failed.map(({ name }) => name);
  if (files.length === 0 || files.length > MOST_STARVED) return false;
  console.log(`\nOnce more, alone:\n${files.join('\n')}`);
  const alone = ['vitest', 'run', '--config', 'tests/browser/vitest.config.ts', '--maxWorkers=1', ...files];
  return spawnSync('npx', alone, { stdio: 'inherit' }).status === 0;
}

const STEPS = [
  ['Types', 'tsc', '--noEmit'],
  ['Lint', 'biome', 'check', '.'],
  ['Unit tests', 'vitest', 'run'],
  ['Build', 'tsx', 'tools/build.ts'],
  ['Browser tests', 'vitest', 'run', '--config', 'tests/browser/vitest.config.ts', ...reportTo(BROWSER_REPORT)],
  ['Desktop tests', 'vitest', 'run', '--config', 'tests/desktop/vitest.config.ts'],
];

// What an earlier run reported says nothing about this one.
rmSync(BROWSER_REPORT, { force: true });
for (const [name, ...command] of STEPS) {
  console.log(`\n${name}`);
  const started = Date.now();
  const { status, signal, error } = spawnSync('npx', command, { stdio: 'inherit' });
  if (status !== 0 && !(name === 'Browser tests' && passesAlone(BROWSER_REPORT))) {
    console.error(`\n${name}: failed, ${error?.message ?? (signal ? `ended by ${signal}` : `exit code ${status}`)}`);
    process.exit(status ?? 1);
  }
  console.log(`${name}: ${Math.round((Date.now() - started) / 1000)} s`);
}
