import { toPlainNumber } from '../../../shared/typedNumbers';
import { readWheelStep } from '../../ui/controls/wheelStep';
import { trackDrags } from './dragging';

interface NumberFieldOptions {
  min: number;
  max?: number;
  step: number;
  decimals: number;
  changed(value: number): void;
  focused?(): void;
}

/** A number that is typed, turned with the wheel or dragged: to the right and upwards it grows. */
export class TimelineNumberField {
  #value = 0;

  constructor(
    private readonly input: HTMLInputElement,
    private readonly options: NumberFieldOptions,
    signal: AbortSignal,
  ) {
    const { step } = options;
    input.addEventListener('change', () => this.#take(this.#read()), { signal });
    input.addEventListener('blur', () => this.#write(), { signal });
    input.addEventListener(
      'keydown',
      ({ key }) => {
        if (key === 'Escape') this.#endTyping();
      },
      { signal },
    );
    input.addEventListener(
      'keyup',
      ({ key }) => {
        if (key === 'Enter') this.#endTyping();
      },
      { signal },
    );
    input.addEventListener(
      'focus',
      () => {
        input.select();
        options.focused?.();
      },
      { signal },
    );
    input.addEventListener(
      'wheel',
      (event) => {
        event.preventDefault();
        const turn = readWheelStep(event);
        if (turn !== 0) this.#take(this.#value - turn * step);
      },
      { signal },
    );
    let before = 0;
    trackDrags(
      input,
      {
        press: () => {
          before = this.#value;
        },
        move: ({ dx, dy }) => this.#take(before + (dx - dy) * step),
        release: ({ moved }) => moved || input.focus(),
      },
      signal,
    );
  }

  show(value: number): void {
    this.#value = value;
    if (document.activeElement !== this.input) this.#write();
  }

  #take(value: number): void {
    const { min, max = Number.POSITIVE_INFINITY, changed } = this.options;
    this.#value = Math.min(max, Math.max(min, value));
    this.#write();
    changed(this.#value);
  }

  /** What stands in the input, or the value where that is no number or the value itself, which may have more digits. */
  #read(): number {
    const typed = Number.parseFloat(this.#typed);
    return Number.isNaN(typed) || typed === Number(this.#text) ? this.#value : typed;
  }

  get #typed(): string {
    return toPlainNumber(this.input.value);
  }

  get #text(): string {
    return this.#value.toFixed(this.options.decimals);
  }

  #write(): void {
    if (document.activeElement !== this.input) this.input.value = this.#text;
    // On the way to 4.05 the input holds "4.0", and the user types on.
    else if (this.#typed === '' || Number(this.#typed) !== Number(this.#text)) this.#endTyping();
  }

  /** All of it is marked, or the next key would be added to it. */
  #endTyping(): void {
    this.input.value = this.#text;
    this.input.select();
  }
}
