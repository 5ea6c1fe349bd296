import { type ChildProcess, spawn } from 'node:child_process';
import { existsSync, mkdirSync } from 'node:fs';
import path from 'node:path';
import type { Shell } from '../shell';

const PROGRAMS: Partial<Record<NodeJS.Platform, string>> = { darwin: 'renderer.bin', win32: 'renderer.exe' };

export const RENDERER_HOST = '127.0.0.1';
const USUAL_PORT = 57903;
export const rendererUrl = (port: number) => `http://${RENDERER_HOST}:${port}`;

/** All that the program gets to see. */
export function rendererEnvironment(folder: string, port: number): NodeJS.ProcessEnv {
  // The types ask for a variable that only the web server's own environment has.
  return { TMPDIR: folder, HOST: RENDERER_HOST, PORT: String(port), VERSION: '1.3.0' } as unknown as NodeJS.ProcessEnv;
}

/** The platform's own program where one is installed, else ours on the shell's Node. */
function findCommand({ platform, applicationFolder, executable }: Shell['host']): [string, ...string[]] {
  const name = PROGRAMS[platform];
  const program = name && path.join(applicationFolder, 'bin', name);
  return program && existsSync(program) ? [program] : [executable, path.join(applicationFolder, 'bin/renderer.mjs')];
}

/** A program that ends sooner than this would only end again. */
const SHORTEST_RUN = 1000;

type RendererShell = Pick<Shell, 'host' | 'log' | 'runtime' | 'runtimeValues'>;

/** The program that renders pictures, kept running for as long as the editor needs it. */
class RendererProcess {
  readonly #shell: RendererShell;
  readonly #letSleep: () => void;
  #child: ChildProcess | undefined;
  #isStopped = false;
  /** A signal ended the program right at its start, and it has got its second try. */
  #isSecondTry = false;
  #restart: NodeJS.Timeout | undefined;

  constructor(shell: RendererShell) {
    this.#shell = shell;
    this.#letSleep = shell.runtime.keepAwake.start();
  }

  destructor(): void {
    this.#isStopped = true;
    clearTimeout(this.#restart);
    this.#letSleep();
    this.#child?.kill('SIGKILL');
  }

  async _create_process(): Promise<void> {
    const { host, log, runtimeValues } = this.#shell;
    // Whoever holds the usual port, such as another account of this computer, must not keep the user from rendering.
    const port = await host.findFreePort(USUAL_PORT);
    if (this.#isStopped) return;
    runtimeValues('renderer-port').set(port);
    const folder = path.join(host.userDataFolder, 'renderer');
    mkdirSync(folder, { recursive: true, mode: 0o700 });
    const [program, ...script] = findCommand(host);
    log.info(`Spawning ${script[0] ?? program}, TMPDIR: ${folder}`);
    this.#child = spawn(program, script, { env: rendererEnvironment(folder, port) });
    this.#watch(this.#child);
  }

  #watch(child: ChildProcess): void {
    const { host, log, runtime } = this.#shell;
    const startTime = host.now().getTime();
    for (const stream of [child.stdout, child.stderr]) {
      stream?.setEncoding('utf8').on('data', (text: string) => log.info('Renderer', text));
    }
    child.on('error', (error) => {
      log.error('Renderer error', error);
      void runtime.dialogs.error('Renderer error', `${error.name}: ${error.message}`);
    });
    child.on('exit', (code, signal) => {
      const message = `Renderer exited with code ${code}, signal ${signal}`;
      log.info(message);
      if (this.#isStopped) return;
      log.error(message);
      const startAgain = () => void this._create_process();
      const hasRun = host.now().getTime() - startTime > SHORTEST_RUN;
      const mayTryAgain = code === null && !this.#isSecondTry;
      this.#isSecondTry = !hasRun;
      if (hasRun) startAgain();
      else if (mayTryAgain) this.#restart = setTimeout(startAgain, SHORTEST_RUN);
      else void runtime.dialogs.error('Renderer error', code === null ? `Signal ${signal}` : `Code ${code}`);
    });
  }
}

export interface RenderBackend {
  start_renderer(): Promise<void>;
  stop_renderer(): void;
}

/** At most one rendering program runs, and it ends with the application. */
export function createRenderBackend(shell: RendererShell): RenderBackend {
  let current: RendererProcess | undefined;
  const stop = () => {
    current?.destructor();
    current = undefined;
  };
  shell.runtime.application.onQuit(stop);
  return {
    start_renderer() {
      stop();
      current = new RendererProcess(shell);
      return current._create_process();
    },
    stop_renderer: stop,
  };
}
