import { type ChildProcess, spawn } from 'node:child_process';
import { existsSync, mkdirSync } from 'node:fs';
import path from 'node:path';
import { isTakenByStranger, strangerMessage } from '../requests/strangers';
import type { Shell } from '../shell';

const PROGRAMS: Partial<Record<NodeJS.Platform, string>> = { darwin: 'renderer.bin', win32: 'renderer.exe' };

export const RENDERER_HOST = '127.0.0.1';
export const RENDERER_PORT = 57903;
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

type RendererShell = Pick<Shell, 'host' | 'log' | 'runtime'>;

/** The program that renders pictures, kept running for as long as the editor needs it. */
class RendererProcess {
  readonly #shell: RendererShell;
  readonly #letSleep: () => void;
  #child: ChildProcess;
  #isStopped = false;
  #restart: NodeJS.Timeout | undefined;

  constructor(shell: RendererShell) {
    this.#shell = shell;
    this.#child = this._create_process();
    this.#letSleep = shell.runtime.keepAwake.start();
  }

  destructor(): void {
    this.#isStopped = true;
    clearTimeout(this.#restart);
    this.#letSleep();
    this.#child.kill('SIGKILL');
  }

  _create_process(): ChildProcess {
    const { host, log, runtime } = this.#shell;
    const folder = path.join(host.userDataFolder, 'renderer');
    mkdirSync(folder, { recursive: true, mode: 0o700 });
    const [program, ...script] = findCommand(host);
    log.info(`Spawning ${script[0] ?? program}, TMPDIR: ${folder}`);
    const child = spawn(program, script, { env: rendererEnvironment(folder, RENDERER_PORT) });
    const startTime = host.now().getTime();
    for (const stream of [child.stdout, child.stderr]) {
      stream.setEncoding('utf8').on('data', (text: string) => log.info('Renderer', text));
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
      void this.#goOn(code, host.now().getTime() - startTime);
    });
    return child;
  }

  async #goOn(code: number | null, lifetime: number): Promise<void> {
    const { host, runtime } = this.#shell;
    const url = rendererUrl(RENDERER_PORT);
    const isPortTaken = await isTakenByStranger(host, url).catch(() => false);
    if (this.#isStopped) return;
    const startAgain = () => {
      this.#child = this._create_process();
    };
    if (isPortTaken) await runtime.dialogs.error('Renderer error', strangerMessage(url));
    else if (lifetime > SHORTEST_RUN) startAgain();
    else if (code === null) this.#restart = setTimeout(startAgain, SHORTEST_RUN);
    else await runtime.dialogs.error('Renderer error', `Code ${code}`);
  }
}

export interface RenderBackend {
  start_renderer(): void;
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
    },
    stop_renderer: stop,
  };
}
