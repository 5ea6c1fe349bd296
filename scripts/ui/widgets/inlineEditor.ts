import { swallowKeyUp } from './floating';

interface InlineEditorOptions {
  /** The number that the input starts with. */
  read(): string;
  /** Called with what was typed when it differs from the number at the start. */
  commit(text: string): void;
  opened?(input: HTMLInputElement): void;
  closed?(): void;
}

/** A number that becomes an input when it is clicked. Leaving the input or Enter commits, Esc does not. */
export class InlineEditor {
  readonly #display: HTMLElement;
  readonly #options: InlineEditorOptions;
  readonly #input = document.createElement('input');
  readonly #listeners = new AbortController();
  #isOpen = false;

  constructor(display: HTMLElement, options: InlineEditorOptions) {
    this.#display = display;
    this.#options = options;
    this.#input.type = 'number';
    this.#input.step = 'any';
    this.#input.className = 'crv-form-control inline-editor block-hotkeys';
    const { signal } = this.#listeners;
    display.classList.add('editable-display');
    display.tabIndex = 0;
    display.addEventListener('click', () => this.open(), { signal });
    display.addEventListener('keydown', (event) => event.key === 'Enter' && this.open(), { signal });
    this.#input.addEventListener('blur', () => this.#close(true));
    this.#input.addEventListener('keydown', (event) => this.#useKey(event));
  }

  isOpen(): boolean {
    return this.#isOpen;
  }

  open(): void {
    if (this.#isOpen) return;
    this.#isOpen = true;
    this.#input.value = this.#options.read();
    this.#display.hidden = true;
    this.#display.after(this.#input);
    this.#input.focus();
    this.#input.select();
    this.#options.opened?.(this.#input);
  }

  destroy(): void {
    this.#close(false);
    this.#listeners.abort();
    this.#display.classList.remove('editable-display');
  }

  #useKey(event: KeyboardEvent): void {
    event.stopPropagation();
    if (event.key !== 'Enter' && event.key !== 'Escape') return;
    event.preventDefault();
    swallowKeyUp(event.key);
    this.#close(event.key === 'Enter');
  }

  #close(isCommitted: boolean): void {
    if (!this.#isOpen) return;
    this.#isOpen = false;
    const { value } = this.#input;
    const isChanged = isCommitted && this.#input.checkValidity() && value !== '' && value !== this.#options.read();
    this.#input.remove();
    this.#display.hidden = false;
    if (isChanged) this.#options.commit(value);
    this.#options.closed?.();
  }
}
