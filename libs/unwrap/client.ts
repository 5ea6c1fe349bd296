import { workerFailure } from '../../kernel/base/workerFailure';
import type { UnwrapReply, UnwrapRequest } from './messages';

/** The unwrapper in a worker of its own. One request at a time; after a failure it takes the next. */
export class Unwrapper {
  readonly ready: Promise<void>;
  readonly #worker: Worker;
  #settle: { resolve(output: string): void; reject(error: Error): void } | undefined;

  constructor(address: string) {
    this.#worker = new Worker(address);
    this.ready = new Promise((resolve, reject) => {
      this.#settle = { resolve: () => resolve(), reject };
    });
    // Who waits for it is told; nobody else needs to be.
    this.ready.catch(() => {});
    this.#worker.onmessage = ({ data }: MessageEvent<UnwrapReply>) => this.#settle?.resolve(data.output ?? '');
    this.#worker.onerror = (event) => {
      event.preventDefault();
      this.#settle?.reject(new Error(`The unwrapper failed: ${workerFailure(event)}`));
    };
  }

  async ask(request: UnwrapRequest): Promise<string> {
    await this.ready;
    return new Promise((resolve, reject) => {
      this.#settle = { resolve, reject };
      this.#worker.postMessage(request);
    });
  }

  /** A request under way is never answered then. */
  terminate(): void {
    this.#worker.terminate();
  }
}
