const PAUSE = 1000;
/** Drawing holds the page up for at most this part of the time. */
const SHARE = 1 / 6;

/** Has pictures of the scene taken when the user pauses, and less often where drawing is slow. */
export class PicturePacing {
  #timer: ReturnType<typeof setTimeout> | undefined;
  #pause = PAUSE;

  /** Takes the place of an earlier request that still waits. */
  request(take: () => unknown): void {
    clearTimeout(this.#timer);
    this.#timer = setTimeout(async () => {
      const start = performance.now();
      try {
        const taken = take();
        this.#pause = Math.max(PAUSE, (performance.now() - start) / SHARE);
        await taken;
      } catch (error) {
        globalThis.reportAppWarning('No picture of the scene', error);
      }
    }, this.#pause);
  }
}
