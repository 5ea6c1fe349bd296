import { registerBinder } from '../binding/registry';
import { dropState, findState, keepState } from './controlTemplate';

const STATE = 'validation';
const DELAY = 10;
const MESSAGE_TIME = 3000;
const FADE = 600;
const REQUIRED = 'This field is required';
const RANGE = 'Value must be between {min} and {max}';

let count = 0;

/** Checks a number while it is typed and says below the input what is wrong with it. */
class InputValidation {
  readonly #input: HTMLInputElement;
  readonly #messageId = `alert-span-${Date.now()}-${++count}`;
  readonly #listeners = new AbortController();
  #checkTimer: ReturnType<typeof setTimeout> | undefined;
  #messageTimer: ReturnType<typeof setTimeout> | undefined;

  constructor(input: HTMLInputElement) {
    this.#input = input;
    input.dataset['inputElm'] = this.#messageId;
    const { signal } = this.#listeners;
    const checkSoon = () => {
      clearTimeout(this.#checkTimer);
      this.#checkTimer = setTimeout(() => this.#check(), DELAY);
    };
    input.addEventListener('keyup', checkSoon, { signal });
    input.addEventListener('change', checkSoon, { signal });
  }

  destroy(): void {
    clearTimeout(this.#checkTimer);
    this.#removeMessage();
    this.#listeners.abort();
  }

  #check(): void {
    this.#removeMessage();
    const message = this.#findFault();
    this.#input.classList.toggle('dirty-element', message !== undefined);
    if (message) this.#showMessage(message);
  }

  #findFault(): string | undefined {
    const { required, value, min, max } = this.#input;
    if (required && value.trim() === '') return REQUIRED;
    const number = Number.parseInt(value, 10);
    if (number < Number.parseInt(min, 10) || number > Number.parseInt(max, 10)) {
      return RANGE.replaceAll('{min}', min).replaceAll('{max}', max);
    }
    return undefined;
  }

  #showMessage(text: string): void {
    const { left, bottom } = this.#input.getBoundingClientRect();
    const message = document.createElement('span');
    message.id = this.#messageId;
    message.className = 'validation-alert-message';
    const arrow = document.createElement('span');
    arrow.className = 'validation-arrow';
    message.append(arrow, text);
    Object.assign(message.style, { left: `${left + window.scrollX}px`, top: `${bottom + window.scrollY + 5}px` });
    document.body.append(message);
    this.#messageTimer = setTimeout(() => {
      message.animate({ opacity: [1, 0] }, FADE).onfinish = () => message.remove();
    }, MESSAGE_TIME);
  }

  #removeMessage(): void {
    clearTimeout(this.#messageTimer);
    document.getElementById(this.#messageId)?.remove();
  }
}

registerBinder<unknown>('validate-input', {
  bind(input: HTMLInputElement) {
    keepState(input, STATE, new InputValidation(input));
  },
  unbind(input) {
    findState<InputValidation>(input, STATE)?.destroy();
    dropState(input, STATE);
  },
});

const THICKNESS = 'thicknessToggle';

/** A box that shows or hides the elements that its data attributes select. */
registerBinder<unknown>('thickness-panel-toggle', {
  bind(box: HTMLInputElement) {
    const { thicknessClass, hidePrevious, hideNext } = box.dataset;
    const hideThicknessPanelElement = () => {
      for (const selector of [thicknessClass, hidePrevious, hideNext]) {
        if (!selector) continue;
        for (const element of document.querySelectorAll<HTMLElement>(selector)) {
          element.style.display = box.checked ? '' : 'none';
        }
      }
    };
    keepState(box, THICKNESS, hideThicknessPanelElement);
    box.addEventListener('change', hideThicknessPanelElement);
  },
  unbind(box) {
    const handler = findState<() => void>(box, THICKNESS);
    if (handler) box.removeEventListener('change', handler);
    dropState(box, THICKNESS);
  },
});
