import type { ModalKeyMap } from './hotKeysService';
import type { KeyChord } from './keyChord';

/** When ordinary hot keys are off: behind a dialog, over the projects, and while somebody holds the keys back. */
export class KeyboardModes {
  modalKeys: ModalKeyMap | undefined;
  inProjectView = true;
  #blockingCount = 0;
  #ignoringCount = 0;
  readonly #chord: KeyChord;

  constructor(chord: KeyChord) {
    this.#chord = chord;
  }

  get isBlocking(): boolean {
    return this.#blockingCount > 0;
  }

  get isIgnoring(): boolean {
    return this.#ignoringCount > 0;
  }

  get areHotKeysOff(): boolean {
    return this.modalKeys !== undefined || this.inProjectView;
  }

  block(): void {
    this.#blockingCount++;
    this.#chord.cancel();
  }

  unblock(): void {
    this.#blockingCount--;
    if (this.#blockingCount >= 0) return;
    const message = 'Application logic is broken - got negative value of blockingAllKeysLock: ';
    globalThis.reportAppError(message + this.#blockingCount);
  }

  ignore(): void {
    this.#ignoringCount++;
    this.#chord.cancel();
  }

  unIgnore(): void {
    this.#ignoringCount--;
  }
}
