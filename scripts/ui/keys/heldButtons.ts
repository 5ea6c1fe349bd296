import { Delegate } from '../../core/delegate';
import type { ModifiersState } from './hotKeysService';
import { isTextField } from './inputScope';
import { MODIFIERS, type Modifier } from './keyNames';

const MIDDLE_BUTTON = 1;

const NONE: Readonly<Record<Modifier, boolean>> = { alt: false, mod: false, shift: false };

/** Which modifier keys and whether the wheel are held down. */
export class HeldButtons {
  readonly modifiersChanged = new Delegate<[state: ModifiersState]>();
  readonly scrollButtonChanged = new Delegate<[down: boolean]>();
  readonly #modifiers = { ...NONE };
  #pressed = NONE;
  #scrollButton = false;

  constructor() {
    document.addEventListener('mousedown', ({ button }) => button === MIDDLE_BUTTON && this.#setScrollButton(true));
    document.addEventListener('mouseup', ({ button }) => button === MIDDLE_BUTTON && this.#setScrollButton(false));
    window.addEventListener('blur', () => this.releaseModifiers());
    // Fields and dialogs keep releases to themselves; a modifier that stuck would turn Del into "Delete All".
    for (const name of ['keydown', 'keyup', 'pointerdown'] as const) {
      window.addEventListener(name, (event) => this.#releaseUnpressed(event), true);
    }
    // Ctrl+A in a field is none of the tool's keys; held until a press in the view, Ctrl is, once the number counts.
    window.addEventListener('focusin', (event) => isTextField(event) || this.#takePressed());
  }

  get isScrollButtonDown(): boolean {
    return this.#scrollButton;
  }

  isDown(modifier: Modifier): boolean {
    return this.#modifiers[modifier];
  }

  getModifiers(): ModifiersState {
    const { alt, mod, shift } = this.#modifiers;
    return { alt, platform: mod, shift };
  }

  setModifier(modifier: Modifier, down: boolean): void {
    if (this.#modifiers[modifier] === down) return;
    this.#modifiers[modifier] = down;
    this.modifiersChanged.call(undefined, this.getModifiers());
  }

  releaseModifiers(): void {
    this.#pressed = NONE;
    for (const modifier of MODIFIERS) this.setModifier(modifier, false);
  }

  #releaseUnpressed({ altKey, ctrlKey, metaKey, shiftKey }: KeyboardEvent | PointerEvent): void {
    this.#pressed = { alt: altKey, mod: ctrlKey || metaKey, shift: shiftKey };
    for (const modifier of MODIFIERS) if (!this.#pressed[modifier]) this.setModifier(modifier, false);
  }

  #takePressed(): void {
    for (const modifier of MODIFIERS) if (this.#pressed[modifier]) this.setModifier(modifier, true);
  }

  #setScrollButton(down: boolean): void {
    if (this.#scrollButton === down) return;
    this.#scrollButton = down;
    this.scrollButtonChanged.call(undefined, down);
  }
}
