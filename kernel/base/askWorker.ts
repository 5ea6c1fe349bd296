import type { LongOperation } from './slices';
import { workerFailure } from './workerFailure';

const ABORT_CHECK = 100;

export interface WorkerRequest {
  message: object;
  /** The worker takes this memory over, in place of a copy. */
  transfer: Transferable[];
}

interface Waiting<Message, Answer> {
  /** Ends the worker before it has answered. */
  signal?: AbortSignal;
  /** For a worker that also reports on its way: nothing until a message holds the answer. */
  readAnswer?(message: Message): Answer | undefined;
}

/**
 * Asks a fresh worker one thing and ends it with its answer, its error or the signal. It may break while the request
 * is still being made.
 */
export async function askWorker<Answer, Message = Answer>(
  worker: Worker,
  request: WorkerRequest | Promise<WorkerRequest>,
  { signal, readAnswer }: Waiting<Message, Answer> = {},
): Promise<Answer> {
  try {
    return await new Promise((resolve, reject) => {
      worker.onmessage = ({ data }) => {
        if (!readAnswer) return resolve(data);
        try {
          const answer = readAnswer(data);
          if (answer !== undefined) resolve(answer);
        } catch (error) {
          reject(error);
        }
      };
      worker.onerror = (event) => {
        event.preventDefault();
        reject(new Error(workerFailure(event)));
      };
      Promise.resolve(request)
        .then(({ message, transfer }) => worker.postMessage(message, transfer))
        .catch(reject);
      signal?.addEventListener('abort', () => reject(signal.reason));
      if (signal?.aborted) reject(signal.reason);
    });
  } finally {
    worker.terminate();
  }
}

/** For workers that serve a long operation: the signal fires when the operation is aborted, and when the work ends. */
export async function withSignal<Result>(
  operation: LongOperation | null | undefined,
  work: (signal: AbortSignal) => Promise<Result>,
): Promise<Result> {
  const ending = new AbortController();
  const watch = setInterval(() => operation?.aborting && ending.abort(), ABORT_CHECK);
  try {
    return await work(ending.signal);
  } finally {
    clearInterval(watch);
    ending.abort();
  }
}
