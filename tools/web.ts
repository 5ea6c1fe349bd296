import { homedir } from 'node:os';
import path from 'node:path';
import { fileURLToPath } from 'node:url';
import { buildEditor } from './build';
import { startWebRun } from './webServer';

const dist = fileURLToPath(new URL('../dist', import.meta.url));
const port = Number(process.env['CORVANE_PORT'] ?? 57901);
const dataFolder = process.env['CORVANE_DATA'] ?? path.join(homedir(), '.corvane');

await buildEditor(dist);
await startWebRun({ dist, dataFolder, port });
console.log(`Corvane runs at http://localhost:${port}/app/`);
