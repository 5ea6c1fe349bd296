import { delay } from '../../core/delay';
import { makeLine } from '../../core/turns';

const PATIENCE = 30_000;
const RETRY = 50;

/** Lets the user's switches wait for each other; what hooks and the framework start inside one runs at once. */
export class SwitchQueue {
  readonly #isUserAsked: () => boolean;
  readonly #isPanelClosing: () => boolean;
  readonly #line = makeLine();
  #newest: unknown;

  /**
   * Whatever runs while a dialog or progress is open has a good reason to take long. No tool can open while the last
   * panel still closes.
   */
  constructor(isUserAsked: () => boolean, isPanelClosing: () => boolean) {
    this.#isUserAsked = isUserAsked;
    this.#isPanelClosing = isPanelClosing;
  }

  /** Work that the user's next switch waits for. */
  track<Result>(work: Promise<Result>): Promise<Result> {
    void this.#line.join(() => this.#endOf(work));
    return work;
  }

  /** Ends with everything that runs, and with what waits for it; undefined when nothing does. */
  getRunning(): Promise<void> | undefined {
    return this.#line.isBusy() ? this.#line.whenFree() : undefined;
  }

  /** Runs after everything that is running; a newer request takes the place of one that still waits. */
  async enqueue<Result>(run: () => Promise<Result>): Promise<Result | undefined> {
    this.#newest = run;
    let result: Promise<Result> | undefined;
    await this.#line.run(async () => {
      while (this.#isPanelClosing()) await delay(RETRY);
      if (this.#newest !== run) return;
      result = run();
      await this.#endOf(result);
    });
    return result;
  }

  /** Work that never ends must not hold the user for ever. */
  #endOf(work: Promise<unknown>): Promise<void> {
    return new Promise((resolve) => {
      const giveUp = () => {
        if (this.#isUserAsked()) timer = setTimeout(giveUp, RETRY);
        else resolve();
      };
      let timer = setTimeout(giveUp, PATIENCE);
      const end = () => {
        clearTimeout(timer);
        resolve();
      };
      work.then(end, end);
    });
  }
}
