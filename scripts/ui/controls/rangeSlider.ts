import { Services } from '../../core/services';
import { type Binding, registerBinder } from '../binding/registry';
import { fireControlEvent, readTold } from '../widgets/controlEvent';
import { Slider } from '../widgets/slider';
import { AFTER_ATTRIBUTES, dropState, findState, keepState } from './controlTemplate';
import { BOUND_SETTINGS, readRelatedValue, readSliderSettings, type SliderLimits } from './sliderSettings';

const STATE = 'rangeSliderAPI';

export interface Range {
  low: number;
  high: number;
}

function isRange(value: unknown): value is Range {
  return typeof value === 'object' && value !== null && 'low' in value && 'high' in value;
}

/** Reads a range from a record, a list, a number or a text such as "2;8" or "[2,8]"; an end left out is the limit. */
function normalizeRange(source: unknown, { min, max }: SliderLimits): Range {
  const toEnd = (end: unknown, limit: number) =>
    end === undefined || end === null || end === '' || Number.isNaN(Number(end)) ? limit : Number(end);
  if (isRange(source)) return { low: toEnd(source.low, min), high: toEnd(source.high, max) };
  if (typeof source === 'number') return { low: toEnd(source, min), high: toEnd(source, max) };
  const text = typeof source === 'string' ? source.trim().replace(/^\[|\]$/g, '') : '';
  const parts: readonly unknown[] = Array.isArray(source) ? source : text.split(/[;,[\]]/).map((part) => part.trim());
  return { low: toEnd(parts[0], min), high: toEnd(parts[1], max) };
}

/** A slider with two ends and a number box for each; other code finds it as the field's "rangeSliderAPI". */
class RangeSliderControl {
  value: Range;
  readonly eventsThrottleInternal: number;
  readonly #field: HTMLElement;
  readonly #binding: Binding;
  readonly #slider: Slider;
  readonly #listeners = new AbortController();
  readonly #boundLimits = new MutationObserver(() => {
    const { min, max, step } = readSliderSettings(this.#field);
    this.#limits = { min, max };
    this.#slider.setLimits(min, max, step);
  });
  #limits: SliderLimits;
  #inSetFlow = false;
  #told: ReturnType<typeof setTimeout> | undefined;

  constructor(field: HTMLElement, binding: Binding) {
    this.#field = field;
    this.#binding = binding;
    this.eventsThrottleInternal = Number(field.dataset['throttle'] ?? 50);
    const settings = readSliderSettings(field);
    this.#limits = settings;
    this.value = { low: settings.min, high: settings.max };
    const slide = () => {
      if (!this.#listeners.signal.aborted) this.setValue(this.getValueFromControl());
    };
    const isDebounced = Number(field.dataset['throttle']) > 0;
    const slideLater = isDebounced ? Services.codeService.throttleFunction(slide) : slide;
    this.#slider = new Slider(field, {
      ...settings,
      values: [settings.min, settings.max],
      started: () => this.#tellNow('start'),
      slid: () => slideLater(),
      changed: () => this.#tellNow('slided'),
      stopped: () => this.#tellNow('stop'),
    });
    this.#listen();
  }

  getValueFromControl(): Range {
    return normalizeRange(this.#slider.getValues(), this.#limits);
  }

  setValue(source: unknown, silent = false): void {
    if (this.#inSetFlow) return;
    this.#inSetFlow = true;
    try {
      const value = isRange(source) ? source : normalizeRange(readRecordValue(source), this.#limits);
      this.value = value;
      this.#slider.setValues([value.low, value.high]);
      if (!silent) this.#publish();
    } finally {
      this.#inSetFlow = false;
    }
    if (silent) return;
    clearTimeout(this.#told);
    this.#told = setTimeout(() => this.#tell('slided'), this.eventsThrottleInternal);
  }

  tryDestroy(): void {
    this.#boundLimits.disconnect();
    this.#listeners.abort();
    this.#slider.destroy();
  }

  #publish(): void {
    this.#binding.publish(this.#binding.model, this.#binding.keypath, this.value);
  }

  #tell(kind: 'start' | 'slided' | 'stop'): void {
    fireControlEvent(this.#field, `slider:${kind}`, { value: this.value });
  }

  #tellNow(kind: 'start' | 'slided' | 'stop'): void {
    this.value = this.getValueFromControl();
    this.#publish();
    this.#tell(kind);
  }

  #listen(): void {
    const { signal } = this.#listeners;
    this.#boundLimits.observe(this.#field, BOUND_SETTINGS);
    this.#field.addEventListener('slider:limits-changed', (event) => this.#changeLimits(event), { signal });
    for (const name of ['change', 'change-success', 'external-change']) {
      document.addEventListener(name, (event) => this.#hearBoxes(event), { signal });
    }
  }

  #hearBoxes(event: Event): void {
    const { target } = event;
    if (!(target instanceof HTMLElement)) return;
    for (const [end, selector] of [
      ['low', this.#field.dataset['lowBox']],
      ['high', this.#field.dataset['highBox']],
    ] as const) {
      if (!selector || !target.matches(selector)) continue;
      const value = readRelatedValue(target, event);
      if (value !== undefined) this.setValue({ ...this.value, [end]: value }, event.type === 'external-change');
    }
  }

  #changeLimits(event: Event): void {
    const limits = readTold(event, 'newLimits') as (SliderLimits & { step?: number }) | undefined;
    if (!limits) return;
    this.#limits = { min: limits.min, max: Math.floor(limits.max) };
    this.#field.dataset['sliderMin'] = String(this.#limits.min);
    this.#field.dataset['sliderMax'] = String(this.#limits.max);
    this.#slider.setLimits(this.#limits.min, this.#limits.max, limits.step);
  }
}

function readRecordValue(source: unknown): unknown {
  return typeof source === 'object' && source !== null && 'value' in source ? source.value : source;
}

registerBinder<unknown>('bootstrap-range-slider', {
  priority: AFTER_ATTRIBUTES,
  bind(field: HTMLElement, binding: Binding) {
    field.classList.add('slidefied');
    keepState(field, STATE, new RangeSliderControl(field, binding));
  },
  unbind(field) {
    findState<RangeSliderControl>(field, STATE)?.tryDestroy();
    field.classList.remove('slidefied');
    dropState(field, STATE);
  },
  routine: (field, value) => findState<RangeSliderControl>(field, STATE)?.setValue(readRecordValue(value), true),
  getValue: (field) => findState<RangeSliderControl>(field, STATE)?.getValueFromControl(),
});
