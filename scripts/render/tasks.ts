import { makeRandomId } from '../core/localStore';

/** Runs tasks strictly one after another. One that fails is reported, and the next runs. */
export class Executor {
  readonly #queue: (() => unknown)[] = [];
  #isRunning = false;

  execute(task: () => unknown): void {
    this.#queue.push(task);
    if (!this.#isRunning) void this.#run();
  }

  /** A running task goes on to its end. */
  clear(): void {
    this.#queue.length = 0;
  }

  async #run(): Promise<void> {
    this.#isRunning = true;
    for (let task = this.#queue.shift(); task; task = this.#queue.shift()) {
      try {
        await task();
      } catch (error) {
        globalThis.reportAppError(error);
      }
    }
    this.#isRunning = false;
  }
}

type Cleanup = (isResolved: boolean) => void;

/** A wait that can be cancelled. Whoever awaits a cancelled one never goes on. */
export class AsyncTask<Value = void> {
  readonly #result: Promise<Value>;
  readonly #cleanup: Cleanup | undefined;
  #value: Value | undefined;
  #hasEnded = false;

  constructor(starter: (resolve: (value: Value) => void) => Cleanup) {
    let settle: (value: Value) => void;
    this.#result = new Promise((resolve) => {
      settle = resolve;
    });
    this.#cleanup = starter((value) => {
      if (this.#hasEnded) return;
      this.#value = value;
      settle(value);
      this.#end(true);
    });
    if (this.#hasEnded) this.#cleanup(true);
  }

  async_value(): Promise<Value> {
    return this.#result;
  }

  value(): Value | undefined {
    return this.#value;
  }

  cancel(): void {
    if (!this.#hasEnded) this.#end(false);
  }

  #end(isResolved: boolean): void {
    this.#hasEnded = true;
    this.#cleanup?.(isResolved);
  }
}

export function Timer(milliseconds: number): AsyncTask {
  return new AsyncTask((resolve) => {
    const timeout = setTimeout(resolve, milliseconds);
    return () => clearTimeout(timeout);
  });
}

/** Waits by name: of several under one name only the latest goes on. */
export class AsyncTasksRunner {
  readonly #waiting = new Map<string, Pick<AsyncTask, 'cancel'>>();

  async waitFor<Value>(task: AsyncTask<Value>, key = makeRandomId()): Promise<Value> {
    this.cancel(key);
    this.#waiting.set(key, task);
    const value = await task.async_value();
    // It may have been cancelled or replaced between its end and this turn.
    if (this.#waiting.get(key) !== task) return new Promise(() => {});
    this.#waiting.delete(key);
    return value;
  }

  isWaiting(key: string): boolean {
    return this.#waiting.has(key);
  }

  cancel(keys: string | readonly string[]): void {
    for (const key of [keys].flat()) {
      this.#waiting.get(key)?.cancel();
      this.#waiting.delete(key);
    }
  }

  cancelAll(): void {
    this.cancel([...this.#waiting.keys()]);
  }
}
