import { spawn } from 'node:child_process';
import './web';

const port = process.env['CORVANE_PORT'] ?? '57901';
const sayWhere = () => console.log('No window could be opened: open the address above in your browser.');

/** Chromium refuses to run with its sandbox for the root user. */
const sandbox = process.getuid?.() === 0 ? ['--no-sandbox'] : [];
// Whoever is signed in already goes on to the editor from there.
spawn('chromium', [...sandbox, `--app=http://localhost:${port}/login`], { stdio: 'ignore' })
  .on('error', sayWhere)
  .on('exit', (code) => {
    if (code) sayWhere();
  });
