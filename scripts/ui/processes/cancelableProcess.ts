/*
 * Runs long work as a chain of steps, giving up a turn before each one so that the page can
 * respond and a cancellation can take effect. The initializer runs first; then every step asks for
 * the next one, completes or cancels, and the outcome reaches both the result promise and the
 * settlement callbacks. A map shared by the functions at the end holds the running process per
 * object and kind, so that new work replaces the old.
 */
import { nextTurn } from '../../../kernel/base/slices';
import { Delegate } from '../../core/delegate';
import type { CancelableProcess, CancelableProcessCancelToken, ProcessStep } from './processes';
import { promisifyApply } from './promises';

class CancelToken extends Error implements CancelableProcessCancelToken {
  readonly reason: unknown;

  constructor(reason?: unknown, ...values: unknown[]) {
    // A list carries the format and its values together: `['Lost {0}', 'a.png']` and the separate
    // arguments 'Lost {0}', 'a.png' both give the message 'Lost a.png'.
    const [format, ...rest] = Array.isArray(reason) ? reason : [reason, ...values];
    const text = format === undefined || format === null ? 'An exception has occurred' : String(format);
    super(text.replace(/\{(\d+)\}/g, (_, index: string) => String(rest[Number(index)])));
    // Kept as it was given, unformatted, so whoever catches the token can compare it with what was
    // passed in.
    this.reason = reason;
  }
}

/** May be called with or without `new`. */
export const CancelableProcessCancelTokenFactory = new Proxy(CancelToken, {
  // A class constructor throws when called without `new`, so this trap turns a plain call into a
  // construction.
  apply: (Token, _, args: [unknown?, ...unknown[]]) => new Token(...args),
}) as typeof CancelToken & ((reason?: unknown, ...values: unknown[]) => CancelToken);

export class SteppedProcess<Result = unknown> implements CancelableProcess<Result> {
  readonly #initializer: (() => unknown) | null | undefined;
  readonly #step: ProcessStep<Result>;
  readonly #completion = new Delegate<[result: unknown]>();
  readonly #cancellation = new Delegate<[token: unknown]>();
  readonly #failure = new Delegate<[error: unknown]>();
  readonly #promise: Promise<Result>;
  #wasRun = false;
  #completed = false;
  #failed = false;
  #canceled = false;
  #result: unknown;

  constructor(initializer: (() => unknown) | null | undefined, step: ProcessStep<Result>) {
    this.#initializer = initializer;
    this.#step = step;
    // The executor runs at once and uses the three delegates, which exist by then because fields
    // are initialised before the constructor body. The promise keeps its first outcome, as later
    // calls to `resolve` or `reject` have no effect.
    this.#promise = new Promise<Result>((resolve, reject) => {
      this.#completion.add((result) => resolve(result as Result));
      this.#cancellation.add(reject);
      this.#failure.add(reject);
    });
    // Whoever needs the outcome asks for it; nobody asking is no failure of its own.
    this.#promise.catch(() => {});
  }

  wasCanceled(): boolean {
    return this.#canceled;
  }

  /**
   * Doesn't interrupt a step that is already working; it only keeps further steps from starting.
   * `tryGetResult` then gives the bare reason, while the promise rejects with a token that wraps
   * it.
   */
  tryCancel(reason?: unknown): this {
    this.#canceled = true;
    this.#result = reason;
    this.#cancellation.call(this, new CancelToken(reason));
    return this;
  }

  wasCompleted(): boolean {
    return this.#completed;
  }

  markCompleted(result?: Result): this {
    this.#completed = true;
    this.#result = result;
    this.#completion.call(this, result);
    return this;
  }

  wasFailed(): boolean {
    return this.#failed;
  }

  markFailed(error: unknown): this {
    this.#failed = true;
    this.#result = error;
    this.#failure.call(this, error);
    return this;
  }

  /**
   * Gives the result, the cancellation reason or the error, whichever was stored; `undefined`
   * until then. The `was...` methods tell which one it is.
   */
  tryGetResult(): unknown {
    return this.#result;
  }

  getResultPromise(): Promise<Result> {
    return this.#promise;
  }

  run(): this {
    if (this.#wasRun) {
      throw new Error('Cancelable process already was run. Allocate new one if you need run same code again.');
    }
    this.#wasRun = true;
    // The first step waits for the initializer, including a promise it returns. If that rejects,
    // the process fails without running any step.
    promisifyApply(this.#initializer ?? (() => {}), undefined, []).then(this.#next, (error) => {
      this.markFailed(error);
    });
    return this;
  }

  addSettlementCallback(callback: (outcome: unknown) => void): this {
    // The callback hears of all three outcomes and gets the result, the token or the error without
    // being told which.
    for (const list of [this.#completion, this.#cancellation, this.#failure]) list.add(callback);
    return this;
  }

  // biome-ignore lint/suspicious/noThenProperty: a process is awaited like the promise of its result.
  then<Next>(done: (result: Result) => Next, failed?: (error: unknown) => Next): Promise<Next> {
    return this.#promise.then(done, failed);
  }

  catch<Next>(failed: (error: unknown) => Next): Promise<Result | Next> {
    return this.#promise.catch(failed);
  }

  /**
   * An arrow function, since it is handed to steps as a bare callback and must keep its `this`. As
   * each step starts in a new turn, a long chain of steps doesn't deepen the call stack.
   */
  readonly #next = (): void => {
    nextTurn().then(() => this.#runStep());
  };

  #runStep(): void {
    // The process may have been settled during the turn between two steps, so the step that was
    // already scheduled is dropped here.
    if (this.#canceled || this.#completed || this.#failed) return;
    try {
      this.#step(
        this.#next,
        (result) => this.markCompleted(result),
        (reason) => this.tryCancel(reason),
        this,
      );
    } catch (error) {
      // Catches only what a step throws synchronously; a step that goes on asynchronously has to
      // report its failure through the process it receives.
      globalThis.reportAppError(error);
      this.markFailed(error);
    }
  }
}

export function beginCancelableProcess<Result>(
  step: ProcessStep<Result>,
  initializer?: () => unknown,
): CancelableProcess<Result> {
  return new SteppedProcess(initializer, step).run();
}

const objectProcesses = new Map<string, CancelableProcess<never>>();

/**
 * 'box' and 'colours' give 'boxcolours'. With neither given, all callers share one key and so
 * replace each other's work.
 */
const processKey = (objectKey = '', kind = '') => `${objectKey}${kind}` || 'genericProcessing';

export function ensureNoActiveProcessOnObject(objectKey?: string, kind?: string): void {
  const key = processKey(objectKey, kind);
  const running = objectProcesses.get(key);
  // Removed before the cancellation, so that callbacks of the old process find the key already
  // free.
  objectProcesses.delete(key);
  running?.tryCancel();
}

export function objectProcessingStarted(
  objectKey: string | undefined,
  kind: string | undefined,
  process: CancelableProcess<never>,
): void {
  ensureNoActiveProcessOnObject(objectKey, kind);
  const key = processKey(objectKey, kind);
  objectProcesses.set(key, process);
  process.addSettlementCallback(() => {
    // A replaced process may settle after its successor was registered; without this comparison it
    // would remove the successor's entry.
    if (objectProcesses.get(key) === process) objectProcesses.delete(key);
  });
}
