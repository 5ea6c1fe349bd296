import { type Binding, registerBinder } from '../binding/registry';
import { fireControlEvent } from '../widgets/controlEvent';
import { nameByRow } from '../widgets/rowText';
import { dropState, findState, keepState, registerWithTemplate } from './controlTemplate';

/** How far a finger must move across a switch to turn it. */
const SWIPE = 10;

/** A box or a switch; other code finds it as the element's "checkboxControl" or "switchControl". */
class Toggle {
  readonly id: string;
  readonly #element: HTMLElement;
  readonly #input: HTMLInputElement;
  readonly #binding: Binding<boolean>;
  checked = false;

  constructor(element: HTMLElement, markup: string, id: string, binding: Binding<boolean>) {
    this.id = id;
    this.#element = element;
    this.#binding = binding;
    element.innerHTML = markup;
    const input = element.querySelector('input');
    if (!input) throw new Error(`The template of the control "${id}" holds no input.`);
    this.#input = input;
    input.id = id;
    input.disabled = element.hasAttribute('disabled');
    nameByRow(input);
    input.addEventListener('change', (event) => {
      event.stopPropagation();
      this.turn(input.checked);
    });
  }

  /** Shows a state without telling anybody. */
  show(checked: boolean): void {
    this.checked = checked;
    this.#input.checked = checked;
  }

  turn(checked: boolean): void {
    this.show(checked);
    this.#binding.publish(this.#binding.model, this.#binding.keypath, checked);
    fireControlEvent(this.#element, 'change', { value: checked });
  }

  turnBySwipe(): void {
    let start = 0;
    this.#element.addEventListener('touchstart', (event) => {
      start = event.touches[0]?.clientX ?? 0;
    });
    this.#element.addEventListener('touchend', (event) => {
      const way = (event.changedTouches[0]?.clientX ?? start) - start;
      if (Math.abs(way) < SWIPE) return;
      event.preventDefault();
      this.turn(way > 0);
    });
  }
}

function registerToggle(name: string, state: string, markup: string, prefix: string): void {
  let count = 0;
  registerBinder<boolean>(name, {
    block: true,
    bind(element: HTMLElement, binding: Binding<boolean>) {
      const toggle = keepState(element, state, new Toggle(element, markup, `${prefix}${++count}`, binding));
      if (prefix !== 'switch') return;
      const label = element.querySelector('label');
      label?.setAttribute('for', toggle.id);
      label?.classList.toggle('custom-switch', element.dataset['customSwitch'] !== undefined);
      toggle.turnBySwipe();
    },
    unbind: (element) => dropState(element, state),
    routine: (element, value) => findState<Toggle>(element, state)?.show(Boolean(value)),
    getValue: (element) => findState<Toggle>(element, state)?.checked,
  });
}

registerWithTemplate('ui/controls/switch.html', (markup) =>
  registerToggle('switch-control', 'switchControl', markup, 'switch'),
);
registerWithTemplate('ui/controls/checkbox.html', (markup) =>
  registerToggle('checkbox', 'checkboxControl', markup, 'checkbox'),
);
