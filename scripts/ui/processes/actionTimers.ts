/*
 * Measures how long work takes, in two independent ways. A tracker passes the outcome of one
 * action on to its callbacks and warns if the action overran its limit, while `startAction` hands
 * out a console timer that is closed once.
 */
import type { ActionTimer } from './processes';

const DEFAULT_LIMIT = 1000;

/** Warns when an action takes longer than it should; it never ends the action. */
export class ActionDurationTracker<Result> {
  readonly #name: string;
  readonly #done: (result: Result) => void;
  readonly #failed: (error: unknown) => void;
  #startTime = 0;
  #warningTime = 0;
  #stack: string | undefined;
  #timer: ReturnType<typeof setTimeout> | undefined;

  constructor(name: string, done: (result: Result) => void, failed: (error: unknown) => void) {
    this.#name = name;
    this.#done = done;
    this.#failed = failed;
  }

  startAction(limit = DEFAULT_LIMIT): void {
    // Taken now because a stack captured inside the timer callback would no longer show who
    // started the action.
    this.#stack = new Error('Action duration tracker').stack;
    this.#startTime = Date.now();
    this.#warningTime = this.#startTime + limit;
    clearTimeout(this.#timer);
    this.#timer = setTimeout(() => {
      const elapsed = Date.now() - this.#startTime;
      globalThis.reportAppWarning(`Operation ${this.#name} timed out after ${elapsed} ms`, this.#stack);
    }, limit);
  }

  actionDone(error: unknown, result?: Result): void {
    clearTimeout(this.#timer);
    // Checked again since an action that blocks the thread gives the timer no chance to fire
    // before it ends. A slow asynchronous action can thus cause both warnings.
    if (Date.now() >= this.#warningTime) {
      globalThis.reportAppWarning(`Warning from operation ${this.#name} taking too long`, this.#stack);
    }
    // A falsy error means success, so a caller must replace an empty rejection reason with a real
    // error.
    if (error) this.#failed(error);
    else this.#done(result as Result);
  }
}

let latestMillisecond = 0;
let idsInMillisecond = 0;

/**
 * Two calls in millisecond 5 give 5000 and 5001; the factor leaves room for 1000 ids per
 * millisecond.
 */
function makeTimerId(): number {
  const now = Date.now();
  idsInMillisecond = now === latestMillisecond ? idsInMillisecond + 1 : 0;
  latestMillisecond = now;
  return now * 1000 + idsInMillisecond;
}

export function startAction(name: string): ActionTimer {
  const id = makeTimerId();
  // The id keeps two running timers of the same name apart on the console.
  const identity = `${name} :: ${id}`;
  let isActive = true;
  globalThis.skipAppLog(name);
  console.time(identity);
  return {
    id,
    get isActive() {
      return isActive;
    },
    done() {
      if (!isActive) {
        globalThis.reportAppWarning(`Action tiner done called already! ${identity}`);
        return;
      }
      isActive = false;
      console.timeEnd(identity);
    },
  };
}
