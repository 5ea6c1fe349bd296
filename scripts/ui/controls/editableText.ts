import { type Binding, registerBinder } from '../binding/registry';
import { fireControlEvent } from '../widgets/controlEvent';
import { swallowKeyUp } from '../widgets/floating';
import { dropState, findState, keepState, registerWithTemplate } from './controlTemplate';

const STATE = 'editableText';

const isCommandKey = ({ ctrlKey, metaKey, key }: KeyboardEvent): boolean =>
  ctrlKey || metaKey || key === 'Control' || key === 'Meta';

/** A text that a click makes editable; other code finds it as the element's "editableText". */
class EditableText {
  readonly linkElement: HTMLElement;
  value = '';
  inputVisible = false;
  /** The next click does not open the input: whoever set this has refused it. */
  blockNextActivation = false;
  readonly #binding: Binding<string>;
  readonly #listeners = new AbortController();
  readonly #markup: string;
  /** Made when it is first wanted: most texts of a long list are never edited. */
  #input: { form: HTMLFormElement; box: HTMLInputElement } | undefined;

  constructor(element: HTMLElement, markup: string, binding: Binding<string>) {
    this.linkElement = element;
    this.#markup = markup;
    this.#binding = binding;
    const { signal } = this.#listeners;
    element.addEventListener('click', (event) => this.#open(event), { signal });
    element.addEventListener('blockNextActivation', () => this.#refuse(), { signal });
  }

  get inputUI(): HTMLFormElement {
    this.#input ??= this.#makeInput();
    return this.#input.form;
  }

  get inputBox(): HTMLInputElement {
    this.#input ??= this.#makeInput();
    return this.#input.box;
  }

  show(text: string): void {
    this.value = text;
    this.linkElement.textContent = text;
    if (this.#input && !this.inputVisible) this.#input.box.value = text;
  }

  destroy(): void {
    this.#listeners.abort();
    this.#input?.form.remove();
  }

  #makeInput(): { form: HTMLFormElement; box: HTMLInputElement } {
    this.linkElement.insertAdjacentHTML('afterend', this.#markup);
    const form = this.linkElement.nextElementSibling;
    const box = form?.querySelector('input');
    if (!(form instanceof HTMLFormElement) || !box) throw new Error('The template of the editable text has no form.');
    const { maxlength } = this.linkElement.dataset;
    if (maxlength) box.maxLength = Number(maxlength);
    box.value = this.value;
    this.#listen(form, box);
    return { form, box };
  }

  #listen(form: HTMLFormElement, box: HTMLInputElement): void {
    form.addEventListener('submit', (event) => {
      event.preventDefault();
      this.#commit();
    });
    box.addEventListener('blur', () => this.#commit());
    for (const name of ['keydown', 'keyup', 'keypress'] as const) {
      // Keys like Ctrl+S are meant in every field.
      box.addEventListener(name, (event) => isCommandKey(event) || event.stopPropagation());
    }
    box.addEventListener('keydown', (event) => this.#useKey(event));
    const leave = (event: Event) => {
      if (event.target !== box) this.#commit();
    };
    document.addEventListener('pointerdown', leave, { capture: true, signal: this.#listeners.signal });
  }

  #open(event: Event): void {
    event.preventDefault();
    event.stopPropagation();
    if (this.blockNextActivation) {
      this.blockNextActivation = false;
      return;
    }
    this.#setOpen(true);
    this.inputBox.focus();
    this.inputBox.select();
  }

  #refuse(): void {
    this.blockNextActivation = true;
    this.#commit();
  }

  #useKey(event: KeyboardEvent): void {
    // What is saved has the new name, and the user types on.
    if (isCommandKey(event) && event.key.toLowerCase() === 's') this.#publish();
    if (event.key !== 'Escape' && event.key !== 'Enter') return;
    event.preventDefault();
    swallowKeyUp(event.key);
    if (event.key === 'Escape') {
      this.inputBox.value = this.value;
      this.#setOpen(false);
    } else this.#commit();
  }

  #commit(): void {
    if (!this.inputVisible) return;
    this.#setOpen(false);
    this.#publish();
  }

  #publish(): void {
    // Without anything to read it could neither be found nor clicked again.
    this.show(this.inputBox.value.trim() || this.value);
    this.#binding.publish(this.#binding.model, this.#binding.keypath, this.value);
    fireControlEvent(this.linkElement, 'change', { value: this.value });
  }

  #setOpen(open: boolean): void {
    this.inputVisible = open;
    this.linkElement.classList.toggle('hidden', open);
    this.inputUI.classList.toggle('hidden', !open);
    // A hidden box would keep the focus, and with it the hot keys, until the next frame.
    if (!open) this.inputBox.blur();
  }
}

registerWithTemplate('ui-controls/editable-text/input-template.html', (markup) => {
  registerBinder<string>('editable-text', {
    block: true,
    bind(element: HTMLElement, binding: Binding<string>) {
      element.classList.add('editable-text-display');
      keepState(element, STATE, new EditableText(element, markup, binding));
    },
    unbind(element) {
      findState<EditableText>(element, STATE)?.destroy();
      element.classList.remove('editable-text-display');
      dropState(element, STATE);
    },
    routine: (element, value) => findState<EditableText>(element, STATE)?.show(String(value ?? '')),
    getValue: (element) => findState<EditableText>(element, STATE)?.value,
  });
});
