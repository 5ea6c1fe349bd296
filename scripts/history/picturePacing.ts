const PAUSE = 1000;
/** Drawing holds the page up for at most this part of the time. */
const SHARE = 1 / 6;

/** Has pictures of the scene taken when the user pauses, and less often where drawing is slow. */
export class PicturePacing {
  #timer: ReturnType<typeof setTimeout> | undefined;
  #pause = PAUSE;
  #wanted: (() => unknown) | undefined;
  #taking = Promise.resolve();

  /** Takes the place of an earlier request that still waits. */
  request(take: () => unknown): void {
    clearTimeout(this.#timer);
    this.#wanted = take;
    this.#timer = setTimeout(() => void this.takeNow(), this.#pause);
  }

  /** Takes the picture that waits for a pause; ends when none is being taken any more. */
  takeNow(): Promise<void> {
    clearTimeout(this.#timer);
    const take = this.#wanted;
    this.#wanted = undefined;
    if (take) this.#taking = this.#take(take);
    return this.#taking;
  }

  async #take(take: () => unknown): Promise<void> {
    const start = performance.now();
    try {
      const taken = take();
      this.#pause = Math.max(PAUSE, (performance.now() - start) / SHARE);
      await taken;
    } catch (error) {
      globalThis.reportAppWarning('No picture of the scene', error);
    }
  }
}
