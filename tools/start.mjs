import { spawn } from 'node:child_process';

await import('./setup.mjs');
spawn('npx', ['tsx', 'tools/openWebRun.ts'], { stdio: 'inherit' }).on('exit', (code) => process.exit(code ?? 1));
