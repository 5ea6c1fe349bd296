import { takesText } from '../keys/inputScope';
import { swallowKeyUp } from './floating';

interface ModalOptions {
  /** Whether Esc closes it; true unless told otherwise. */
  keyboard?: boolean;
  /** A field that has the keys keeps them, to be typed into. */
  leavesField?: boolean;
  /** The element is about to show: the moment to fill it. */
  showing?(): void;
  shown?(): void;
  /** The user has closed it by Esc or an element with `data-dismiss="modal"`. */
  dismissed?(): void;
}

const FOCUSABLE = 'a[href], button, input, select, textarea, [tabindex]:not([tabindex="-1"])';

/** The open dialogs, the one in front last. */
const open: ModalWindow[] = [];

/** Shows an element of the class "modal" over the page: the focus stays inside and goes back afterwards. */
export class ModalWindow {
  readonly #element: HTMLElement;
  readonly #options: ModalOptions;
  #focusedBefore: Element | null = null;
  #heldKey: string | undefined;

  constructor(element: HTMLElement, options: ModalOptions = {}) {
    this.#element = element;
    this.#options = options;
  }

  show(): void {
    this.#focusedBefore = document.activeElement;
    open.push(this);
    this.#options.showing?.();
    this.#element.setAttribute('aria-modal', 'true');
    this.#element.classList.add('in');
    document.body.classList.add('modal-open');
    if (!this.#isFieldLeft()) this.#element.focus({ preventScroll: true });
    document.addEventListener('keydown', this.#onKeyDown, true);
    document.addEventListener('keyup', this.#onKeyUp, true);
    this.#element.addEventListener('click', this.#onClick);
    setTimeout(() => {
      if (open.includes(this)) this.#options.shown?.();
    });
  }

  hide(): void {
    const index = open.indexOf(this);
    if (index < 0) return;
    open.splice(index, 1);
    document.removeEventListener('keydown', this.#onKeyDown, true);
    document.removeEventListener('keyup', this.#onKeyUp, true);
    // The release of the Enter that pressed a button must not act in the editor behind.
    if (this.#heldKey === 'Enter' || this.#heldKey === 'Escape') swallowKeyUp(this.#heldKey);
    this.#element.removeEventListener('click', this.#onClick);
    this.#element.classList.remove('in');
    document.body.classList.toggle('modal-open', open.length > 0);
    if (this.#focusedBefore instanceof HTMLElement) this.#focusedBefore.focus({ preventScroll: true });
  }

  #isFieldLeft(): boolean {
    const { activeElement } = document;
    return this.#options.leavesField === true && takesText(activeElement) && !activeElement?.closest('.modal');
  }

  #dismiss(): void {
    this.hide();
    this.#options.dismissed?.();
  }

  readonly #onClick = (event: MouseEvent): void => {
    if (event.target instanceof Element && event.target.closest('[data-dismiss="modal"]')) this.#dismiss();
  };

  readonly #onKeyDown = (event: KeyboardEvent): void => {
    this.#heldKey = event.key;
    if (open.at(-1) !== this) return;
    if (this.#isFieldLeft()) {
      const isText = event.key.length === 1 && !event.ctrlKey && !event.metaKey && !event.altKey;
      if (!isText && event.key !== 'Backspace') event.preventDefault();
      // Neither the field nor a hot key may act on what is worked on.
      event.stopPropagation();
      return;
    }
    if (event.key === 'Tab') this.#keepFocusInside(event);
    if (event.key !== 'Escape' || this.#options.keyboard === false) return;
    event.preventDefault();
    event.stopPropagation();
    this.#dismiss();
  };

  readonly #onKeyUp = (): void => {
    this.#heldKey = undefined;
  };

  #keepFocusInside(event: KeyboardEvent): void {
    const candidates = [...this.#element.querySelectorAll<HTMLElement>(FOCUSABLE)].filter(
      (element) => !element.matches(':disabled') && element.checkVisibility(),
    );
    const ordered = candidates.sort((one, other) => orderOf(one) - orderOf(other));
    const focused = document.activeElement;
    // A menu or a picker beside the dialog has the focus for itself.
    if (focused?.closest('.floating')) return;
    const end = event.shiftKey ? ordered[0] : ordered.at(-1);
    if (focused !== end && this.#element.contains(focused) && focused !== this.#element) return;
    event.preventDefault();
    (event.shiftKey ? ordered.at(-1) : ordered[0])?.focus();
  }
}

/** Elements with a tab index come before those without. */
function orderOf(element: HTMLElement): number {
  return element.tabIndex > 0 ? element.tabIndex : Number.POSITIVE_INFINITY;
}
