import { type ChildProcess, spawn } from 'node:child_process';
import { mkdirSync } from 'node:fs';
import path from 'node:path';
import type { Shell } from './shell';

const PROGRAMS: Partial<Record<NodeJS.Platform, string>> = { darwin: 'renderer.bin', win32: 'renderer.exe' };

/** A program that ends sooner than this would only end again. */
const SHORTEST_RUN = 1000;

type RendererShell = Pick<Shell, 'host' | 'log' | 'runtime'>;

/** The program that renders pictures, kept running for as long as the editor needs it. */
class RendererProcess {
  readonly #shell: RendererShell;
  readonly #program: string;
  readonly #letSleep: () => void;
  #child: ChildProcess;
  #isStopped = false;

  constructor(shell: RendererShell) {
    const name = PROGRAMS[shell.host.platform];
    if (!name) throw new Error('Unsupported platform');
    this.#shell = shell;
    this.#program = path.join(shell.host.applicationFolder, 'bin', name);
    this.#child = this._create_process();
    this.#letSleep = shell.runtime.keepAwake.start();
  }

  destructor(): void {
    this.#isStopped = true;
    this.#letSleep();
    this.#child.kill('SIGKILL');
  }

  _create_process(): ChildProcess {
    const { host, log, runtime } = this.#shell;
    const folder = path.join(host.temporaryFolder, 'corvane-renderer');
    mkdirSync(folder, { recursive: true });
    log.info(`Spawning ${this.#program}, TMPDIR: ${folder}`);
    const environment = { TMPDIR: folder, HOST: '127.0.0.1', PORT: '57903', VERSION: '1.3.0' };
    // The types ask for a variable that only the web server's own environment has.
    const child = spawn(this.#program, [], { env: environment as unknown as NodeJS.ProcessEnv });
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
      if (code === null || this.#isStopped) return;
      log.error(message);
      if (host.now().getTime() - startTime > SHORTEST_RUN) this.#child = this._create_process();
      else void runtime.dialogs.error('Renderer error', `Code ${code}`);
    });
    return child;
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
