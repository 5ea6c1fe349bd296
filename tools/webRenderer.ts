import { type ChildProcess, spawn } from 'node:child_process';
import { fileURLToPath } from 'node:url';
import { findFreePort } from '../src/servers/localServer';
import { rendererEnvironment } from '../src/servers/renderBackend';

const PROGRAM = fileURLToPath(new URL('../bin/renderer.mjs', import.meta.url));
const RESTART_PAUSE = 1000;

/** Keeps the rendering program running for an editor in a browser, which cannot start it. */
export function startWebRenderer(folder: string, threads?: number): { port: () => number; stop: () => void } {
  let port = 0;
  let child: ChildProcess | undefined;
  let restart: NodeJS.Timeout | undefined;
  let isStopped = false;
  const start = async () => {
    port = await findFreePort();
    if (isStopped) return;
    child = spawn(process.execPath, threads ? [PROGRAM, String(threads)] : [PROGRAM], {
      env: rendererEnvironment(folder, port),
      stdio: ['pipe', 'ignore', 'inherit'],
    });
    child.on('exit', () => {
      restart = setTimeout(start, RESTART_PAUSE);
    });
  };
  void start();
  return {
    port: () => port,
    stop() {
      isStopped = true;
      clearTimeout(restart);
      child?.removeAllListeners('exit').kill('SIGKILL');
    },
  };
}
