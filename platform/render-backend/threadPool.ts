/*
 * Spreads jobs over a limited number of worker threads. A caller first gets one of the places,
 * then a thread, to which the job is posted; the thread's side runs it and posts back a result or
 * a failure. A thread has one job at a time, so its next message is the answer and needs no number
 * to match it.
 */
import { once } from 'node:events';
import type { MessagePort, Worker } from 'node:worker_threads';
import type { Jobs } from './jobs';

type Answer<Result> = { result: Result } | { failure: string };

/** The threads' side. */
export function serveJobs(port: MessagePort, jobs: Jobs): void {
  port.on('message', ({ name, values }: { name: keyof Jobs; values: unknown[] }) => {
    try {
      // A result that can't be cloned throws here too, and so is answered as a failure.
      port.postMessage({ result: Reflect.apply(jobs[name], undefined, values) });
    } catch (error) {
      port.postMessage({ failure: error instanceof Error ? error.message : String(error) });
    }
  });
}

/** Runs jobs in the order asked. Threads start when first needed, and one that has died is replaced. */
export class ThreadPool {
  readonly size: number;
  readonly #startThread: () => Worker;
  readonly #idle = new Set<Worker>();
  readonly #waiting: (() => void)[] = [];
  #busy = 0;

  constructor(size: number, startThread: () => Worker) {
    this.size = size;
    this.#startThread = startThread;
  }

  async run<Name extends keyof Jobs>(name: Name, ...values: Parameters<Jobs[Name]>): Promise<ReturnType<Jobs[Name]>> {
    if (this.#busy < this.size) this.#busy++;
    else await new Promise<void>((resolve) => this.#waiting.push(resolve));
    try {
      const answer = await this.#ask<ReturnType<Jobs[Name]>>({ name, values });
      if ('failure' in answer) throw new Error(answer.failure);
      return answer.result;
    } finally {
      const next = this.#waiting.shift();
      // The place passes straight to the longest waiting job, and #busy stays as it is. With a
      // size of 2 and three jobs, it stays 2 when the first ends, so a newcomer can't slip in
      // between.
      if (next) next();
      else this.#busy--;
    }
  }

  #takeThread(): Worker {
    const [idle] = this.#idle;
    if (idle && this.#idle.delete(idle)) return idle;
    const thread = this.#startThread();
    const forget = () => this.#idle.delete(thread);
    // Without a listener, an error event of an idle thread would be thrown in this process.
    return thread.on('error', forget).on('exit', forget);
  }

  async #ask<Result>(job: object): Promise<Answer<Result>> {
    const thread = this.#takeThread();
    const ended = new AbortController();
    const onExit = (code: number) => ended.abort(`it ended with code ${code}`);
    thread.once('exit', onExit).postMessage(job);
    try {
      // Rejects when the thread emits an error or the signal aborts on its exit; otherwise a job
      // on a dead thread would wait forever.
      const [answer] = await once(thread, 'message', { signal: ended.signal });
      // Only a thread that has answered becomes idle again.
      this.#idle.add(thread);
      return answer;
    } catch (error) {
      return { failure: `A render thread died: ${ended.signal.reason ?? error}` };
    } finally {
      thread.off('exit', onExit);
    }
  }
}
