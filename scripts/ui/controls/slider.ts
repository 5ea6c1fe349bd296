/*
 * Joins a slider widget, the bound model value and an optional number box, so that a change in one
 * reaches the others. Moves of the widget and entries in the box both end in setValue, which
 * publishes, moves the widget, updates the box and fires a "slider:" event. Values from the model
 * take the same path silently, so they are not published back. Limits can change through data
 * attributes or through an event while the slider lives.
 */
import { Services } from '../../core/services';
import { type Binding, registerBinder } from '../binding/registry';
import { fireControlEvent, readTold } from '../widgets/controlEvent';
import { Slider } from '../widgets/slider';
import { AFTER_ATTRIBUTES, dropState, findState, keepState } from './controlTemplate';
import { BOUND_SETTINGS, readRelatedValue, readSliderSettings, type SliderLimits } from './sliderSettings';

const STATE = 'sliderAPI';

type SliderEvent = 'start' | 'slided' | 'stop';

/** A slider with the number box beside it; other code finds it as the field's "sliderAPI". */
class SliderControl {
  value = 0;
  readonly relatedBoxSelector: string | undefined;
  readonly #field: HTMLElement;
  readonly #binding: Binding;
  readonly #slider: Slider;
  /**
   * One abort removes the field's and the document's listeners together and also silences a
   * throttled slide that is still to come.
   */
  readonly #listeners = new AbortController();
  readonly #boundLimits = new MutationObserver(() => {
    const { min, max, step } = readSliderSettings(this.#field);
    this.#slider.setLimits(min, max, step);
  });
  /**
   * Counts the "slided" reports since the drag began; zero at its end means that none went out.
   */
  #slides = 0;
  #isDragged = false;

  constructor(field: HTMLElement, binding: Binding) {
    this.#field = field;
    this.#binding = binding;
    this.relatedBoxSelector = field.dataset['relatedBox'];
    const settings = readSliderSettings(field);
    // A negative data-throttle, such as -1, lets each slide through at once. Without the attribute
    // Number(undefined) is NaN, the test is false and slides are throttled.
    const throttle = Number(field.dataset['throttle']) < 0;
    const slide = () => {
      // A throttled call may arrive after the drag has ended or the control is destroyed, and is
      // then dropped.
      if (this.#isDragged && !this.#listeners.signal.aborted) this.#take('slided');
    };
    const slideLater = throttle ? slide : Services.codeService.throttleFunction(slide);
    this.#slider = new Slider(field, {
      ...settings,
      // In inches a limit is seldom a round number.
      origin: 0,
      values: [settings.min],
      started: () => {
        this.#slides = 0;
        this.#isDragged = true;
        this.#take('start');
      },
      slid: () => slideLater(),
      changed: () => this.#take('slided'),
      stopped: () => {
        this.#isDragged = false;
        // Makes up for a throttled slide that was held back: if 40 was the last value reported and
        // the handle is let go at 42, "slided" goes out with 42 before "stop".
        if (this.#slides === 0 || this.value !== this.getControlValue()) this.#take('slided');
        this.#take('stop');
      },
    });
    this.#listen();
  }

  get relatedBox(): HTMLElement | null {
    return this.relatedBoxSelector ? document.querySelector<HTMLElement>(this.relatedBoxSelector) : null;
  }

  getControlValue(): number {
    return this.#slider.getValues()[0];
  }

  setValue(value: number | string, silent = false, kind: SliderEvent = 'slided'): void {
    const next = Number(value);
    // The value is stored before publishing, so a routine that answers with the same number finds
    // nothing to change. An unchanged value is not published, but its event still fires unless
    // silent.
    if (next !== this.value) {
      this.value = next;
      if (!silent) this.#binding.publish(this.#binding.model, this.#binding.keypath, next);
    }
    if (next !== this.getControlValue()) this.#slider.setValues([next]);
    this.updateRelatedBox();
    if (!silent) this.broadcastSliderEvent(kind);
  }

  broadcastSliderEvent(kind: SliderEvent): void {
    fireControlEvent(this.#field, `slider:${kind}`, { value: this.value });
  }

  /** A plain input shows the slider's value; other boxes are bound themselves. */
  updateRelatedBox(): void {
    const box = this.relatedBox;
    if (box instanceof HTMLInputElement) box.value = String(this.value);
  }

  tryDestroy(): void {
    this.#boundLimits.disconnect();
    this.#listeners.abort();
    this.#slider.destroy();
  }

  #take(kind: SliderEvent): void {
    this.#slides += Number(kind === 'slided');
    this.setValue(this.getControlValue(), false, kind);
  }

  #listen(): void {
    const { signal } = this.#listeners;
    this.#boundLimits.observe(this.#field, BOUND_SETTINGS);
    this.#field.addEventListener('slider:limits-changed', (event) => this.#changeLimits(event), { signal });
    // The box may be bound, or come into the page, after the slider.
    for (const name of ['change', 'change-success', 'focusout', 'keydown']) {
      document.addEventListener(name, (event) => this.#hearBox(event), { signal });
    }
  }

  #hearBox(event: Event): void {
    const box = this.relatedBox;
    if (!box || event.target !== box) return;
    if (event instanceof KeyboardEvent) {
      if (event.key === 'Escape') this.updateRelatedBox();
      return;
    }
    const isEditable = box.matches('.editable, .corvane-x-editable, .use-change-success-event');
    // An editable box counts only on "change-success", any other box only on "change" and
    // "focusout".
    if (isEditable !== (event.type === 'change-success')) return;
    const value = readRelatedValue(box, event);
    // Leaving the box without a new number must not fire another "slided".
    if (value !== undefined && !(event.type === 'focusout' && value === this.value)) this.setValue(value);
  }

  #changeLimits(event: Event): void {
    const limits = readTold(event, 'newLimits') as (SliderLimits & { value?: number }) | undefined;
    if (!limits) return;
    // The attributes are written as well, because readSliderSettings takes the limits from them
    // when an attribute changes later.
    this.#field.dataset['sliderMin'] = String(limits.min);
    this.#field.dataset['sliderMax'] = String(limits.max);
    this.#slider.setLimits(limits.min, limits.max);
    // Set last, so that the value meets the new range and not the old one.
    if (limits.value !== undefined) this.setValue(limits.value);
  }
}

registerBinder<unknown>('bootstrap-slider', {
  priority: AFTER_ATTRIBUTES,
  bind(field: HTMLElement, binding: Binding) {
    keepState(field, STATE, new SliderControl(field, binding));
  },
  unbind(field) {
    findState<SliderControl>(field, STATE)?.tryDestroy();
    dropState(field, STATE);
  },
  routine(field, bound) {
    // The model may give a number or a record with a value. Undefined becomes NaN and leaves the
    // slider as it is, while null counts as 0.
    const value = Number(typeof bound === 'object' && bound !== null ? Reflect.get(bound, 'value') : bound);
    if (!Number.isNaN(value)) findState<SliderControl>(field, STATE)?.setValue(value, true);
  },
  getValue: (field) => findState<SliderControl>(field, STATE)?.getControlValue(),
});
