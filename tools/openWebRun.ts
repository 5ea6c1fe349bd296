import { spawn } from 'node:child_process';
import './web';

const port = process.env['CORVANE_PORT'] ?? '57901';
spawn('chromium', [`--app=http://localhost:${port}/app/`], { stdio: 'ignore', detached: true }).on('error', () => {
  console.log('No Chromium was found: open the address above in your browser.');
});
