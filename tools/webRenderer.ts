import { type ChildProcess, spawn } from 'node:child_process';
import { fileURLToPath } from 'node:url';
import { rendererEnvironment } from '../src/servers/renderBackend';

const PROGRAM = fileURLToPath(new URL('../bin/renderer.mjs', import.meta.url));
const RESTART_PAUSE = 1000;

/** Keeps the rendering program running for an editor in a browser, which cannot start it; answers how to end it. */
export function startWebRenderer(folder: string, port: number, threads?: number): () => void {
  let child: ChildProcess;
  let restart: NodeJS.Timeout | undefined;
  const start = () => {
    child = spawn(process.execPath, threads ? [PROGRAM, String(threads)] : [PROGRAM], {
      env: rendererEnvironment(folder, port),
      stdio: ['pipe', 'ignore', 'inherit'],
    });
    child.on('exit', () => {
      restart = setTimeout(start, RESTART_PAUSE);
    });
  };
  start();
  return () => {
    clearTimeout(restart);
    child.removeAllListeners('exit').kill('SIGKILL');
  };
}
