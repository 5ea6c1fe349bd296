import { SLICING_LOCK } from '../../libs/assimp/handoff';

/** Lets the editor see that this window is slicing. The browser lets go of it even when the page is killed. */
export class SlicingLock {
  #release = () => {};

  set(isSlicing: boolean): void {
    this.#release();
    if (!isSlicing) return;
    const ended = new Promise<void>((resolve) => {
      this.#release = resolve;
    });
    globalThis.navigator?.locks?.request(SLICING_LOCK, { mode: 'shared' }, () => ended).catch(() => {});
  }
}
