/*
 * Runs a loft build in a worker and hands the outcome back as a promise. The constructor starts
 * the worker and waits for its first message; `perform` awaits that, replaces the handlers and
 * posts the input. `#fail` holds the reject of the latest promise, so a worker error or
 * `terminate` ends the wait in progress.
 */
import type { LoftFiles, LoftStage } from '../../kernel/base/loftRecords';

export type LoftAnswer =
  { type: 'ready' } | { type: 'progress'; message: LoftStage } | { type: 'success'; files: LoftFiles };

/** One build of a loft in a worker of its own, which ends with it. */
export class ParametricLoftWorker {
  /** The address of the worker; set it before making a client. */
  static WORKER_PATH = '';

  onProgress: (stage: LoftStage) => void = () => {};
  _state: 'init' | 'inprogress' | 'success' | 'error' | 'terminated' = 'init';
  readonly #worker = new Worker(ParametricLoftWorker.WORKER_PATH);
  readonly #ready: Promise<void>;
  #fail: (error: Error) => void = () => {};

  constructor() {
    this.#ready = new Promise((resolve, reject) => {
      this.#fail = reject;
      // The first message counts as ready whatever its type.
      this.#worker.onmessage = () => resolve();
      this.#worker.onerror = (event) => this.#end(event, 'WebAssembly initialization error');
    });
    // Whoever performs the work is told.
    this.#ready.catch(() => {});
  }

  async perform(input: LoftFiles): Promise<LoftFiles> {
    await this.#ready;
    this._state = 'inprogress';
    return new Promise((resolve, reject) => {
      this.#fail = reject;
      this.#worker.onerror = (event) => this.#end(event, 'WebAssembly exception');
      this.#worker.onmessage = ({ data }: MessageEvent<LoftAnswer>) => {
        if (this._state === 'terminated') return;
        if (data.type === 'progress') this.onProgress(data.message);
        if (data.type !== 'success') return;
        this._state = 'success';
        resolve(data.files);
      };
      this.#worker.postMessage(input);
    });
  }

  terminate(): void {
    this._state = 'terminated';
    this.#worker.terminate();
    // Without this a pending `perform` would never settle; after a success the rejection has no
    // effect.
    this.#fail(new Error('Terminated'));
  }

  destructor(): void {
    this.#worker.terminate();
  }

  #end(event: ErrorEvent, message: string): void {
    // Keeps the browser from also reporting the error as uncaught.
    event.preventDefault();
    if (this._state === 'terminated') return;
    this._state = 'error';
    this.#worker.terminate();
    this.#fail(new Error(message));
  }
}
