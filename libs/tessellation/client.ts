/*
 * Sends remesh requests to a worker and turns its next message into a promise. The worker's first
 * message counts as its sign that it is ready, a later one as a reply. Each wait replaces the
 * handlers of the last.
 */
import { workerFailure } from '../../kernel/base/workerFailure';
import type { RemeshReply, RemeshRequest } from './messages';

const MOST_ROUNDS = 100;

/** Divides surfaces into even triangles, in a worker; one call at a time. */
export class RemeshWorkerClient {
  readonly #worker: Worker;
  readonly #ready: Promise<unknown>;

  constructor(address: string) {
    this.#worker = new Worker(address);
    this.#ready = this.#nextMessage();
    // Whoever asks for a remesh is told.
    this.#ready.catch(() => {});
  }

  async remesh(request: Omit<RemeshRequest, 'nb_iter'>): Promise<RemeshReply> {
    // Without this wait the ready message would be taken for the reply; a failed start rejects
    // here.
    await this.#ready;
    const reply = this.#nextMessage();
    this.#worker.postMessage({ ...request, nb_iter: MOST_ROUNDS });
    return (await reply) as RemeshReply;
  }

  destructor(): void {
    this.#worker.terminate();
  }

  #nextMessage(): Promise<unknown> {
    return new Promise((resolve, reject) => {
      this.#worker.onmessage = ({ data }) => resolve(data);
      this.#worker.onerror = (event) => {
        event.preventDefault();
        reject(new Error(workerFailure(event)));
      };
    });
  }
}
