// What people, links and updates start: of the versions that lie here, the one that release.json names. So an update
// changes from one to the other in a single step.
import { readFileSync } from 'node:fs';

const { version } = JSON.parse(readFileSync(new URL('release.json', import.meta.url), 'utf8'));
await import(`./versions/${version}/program/start.mjs`);
