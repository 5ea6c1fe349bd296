import { Services } from '../../core/services';
import { type Binding, registerBinder } from '../binding/registry';
import { fireControlEvent } from '../widgets/controlEvent';
import { InlineEditor } from '../widgets/inlineEditor';
import { AFTER_ATTRIBUTES, dropState, findState, keepState } from './controlTemplate';
import { readWheelStep } from './wheelStep';

const STATE = 'editableNumber';

/** Limits of an inline number; panels find them as the element's "editable-number-limits". */
interface EditableNumberLimits {
  step: number;
  decimals: number;
  min: number;
  max: number;
  clearValue(value: number | string): number;
}

function readLimits(element: HTMLElement): EditableNumberLimits {
  const read = (name: string) => Number(element.dataset[name] ?? element.getAttribute(name) ?? 0);
  const step = read('step') || 1;
  const limits = {
    step,
    decimals: Math.abs(Math.round(Math.log10(step))),
    min: read('min'),
    max: read('max'),
    clearValue: (value: number | string) =>
      Services.codeService.cropValueToBounds(value, limits.min, limits.max, limits.decimals),
  };
  return limits;
}

/** A number in a line of text that a click makes editable. */
class EditableNumber {
  value = 0;
  readonly #element: HTMLElement;
  readonly #binding: Binding<number>;
  readonly #limits: EditableNumberLimits;
  readonly #editor: InlineEditor;

  constructor(element: HTMLElement, binding: Binding<number>) {
    this.#element = element;
    this.#binding = binding;
    this.#limits = readLimits(element);
    Services.uiHelper.setElementData(element, 'editable-number-limits', this.#limits);
    let isChanged = false;
    this.#editor = new InlineEditor(element, {
      read: () => String(this.value),
      commit: (text) => {
        isChanged = true;
        this.#commit(this.#limits.clearValue(text));
      },
      opened: (input) => {
        isChanged = false;
        this.#countWithKeysAndWheel(input);
      },
      closed: () => {
        const isTicked = element.parentElement?.querySelector('input[type="checkbox"]:checked');
        if (!isChanged && isTicked) fireControlEvent(element, 'change-success', { value: this.value });
      },
    });
  }

  show(value: number): void {
    this.value = value;
    const showsDecimals =
      this.#element.classList.contains('show-decimals') || this.#element.dataset['showDecimals'] !== undefined;
    this.#element.textContent = String(showsDecimals ? Number(value.toFixed(2)) : Math.trunc(value));
  }

  follow(value: number): void {
    this.show(this.#limits.clearValue(value));
    fireControlEvent(this.#element, 'external-change', { value: this.value });
  }

  destroy(): void {
    this.#editor.destroy();
  }

  #commit(value: number): void {
    this.show(value);
    this.#binding.publish(this.#binding.model, this.#binding.keypath, value);
    fireControlEvent(this.#element, 'change-success', { value });
  }

  #countWithKeysAndWheel(input: HTMLInputElement): void {
    const count = (event: Event, steps: number) => {
      event.preventDefault();
      event.stopPropagation();
      input.value = String(this.#limits.clearValue(Math.floor(input.valueAsNumber || 0) + steps));
    };
    input.onkeydown = (event) => {
      if (event.key === 'ArrowUp') count(event, 1);
      if (event.key === 'ArrowDown') count(event, -1);
    };
    input.onwheel = (event) => {
      const step = readWheelStep(event);
      if (step !== 0) count(event, step);
    };
  }
}

registerBinder<number>('x-editable-number', {
  priority: AFTER_ATTRIBUTES,
  block: true,
  bind(element: HTMLElement, binding: Binding<number>) {
    element.classList.add('use-change-success-event');
    keepState(element, STATE, new EditableNumber(element, binding));
  },
  unbind(element) {
    findState<EditableNumber>(element, STATE)?.destroy();
    element.classList.remove('use-change-success-event');
    dropState(element, STATE);
    dropState(element, 'editable-number-limits');
  },
  routine: (element, value) => findState<EditableNumber>(element, STATE)?.follow(Number(value) || 0),
  getValue: (element) => findState<EditableNumber>(element, STATE)?.value,
});
