import { isSceneChanging } from '../../core/turns';
import type { ModalKeyMap } from './hotKeysService';
import { takesText } from './inputScope';
import type { KeyChord } from './keyChord';

/** They press the buttons of a box, go from one to the next, or cancel. */
const KEYS_OF_BOXES = new Set(['Enter', ' ', 'Tab', 'Escape']);

/** When ordinary hot keys are off: behind a dialog, over the projects, and while somebody holds the keys back. */
export class KeyboardModes {
  modalKeys: ModalKeyMap | undefined;
  inProjectView = true;
  /** A question in front takes the keys for itself. */
  isHolding = false;
  /** Pressed while a box told of running work, and meant for what the work leaves. */
  #held: KeyboardEvent[] | undefined;
  #blockingCount = 0;
  #ignoringCount = 0;
  readonly #chord: Pick<KeyChord, 'isDown' | 'cancel'>;

  constructor(chord: Pick<KeyChord, 'isDown' | 'cancel'>) {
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

  enterModal(keys: ModalKeyMap, holdsHotKeys: boolean): void {
    this.isHolding = holdsHotKeys;
    // What running work asks is part of that.
    if (!holdsHotKeys && !isSceneChanging()) this.dropHeld();
    else if (holdsHotKeys && !this.modalKeys && !takesText(document.activeElement)) this.#held = [];
    this.modalKeys = keys;
  }

  /** Answers the keys that were held. */
  leaveModal(): readonly KeyboardEvent[] {
    const held = this.#held ?? [];
    this.dropHeld();
    this.modalKeys = undefined;
    return held;
  }

  /** A release counts only with its press: a key that acted when it went down may have opened the box. */
  hold(event: KeyboardEvent, keyName: string): void {
    const isPressed = () => this.#chord.isDown(keyName) || this.#held?.some(({ code }) => code === event.code);
    const isMeant = event.type === 'keydown' ? !event.repeat : isPressed();
    if (this.isHolding && isMeant && !KEYS_OF_BOXES.has(event.key)) this.#held?.push(event);
  }

  dropHeld(): void {
    this.#held = undefined;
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
