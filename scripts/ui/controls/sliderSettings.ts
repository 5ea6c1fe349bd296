import { readTold } from '../widgets/controlEvent';
import { findState } from './controlTemplate';
import type { NumericBox } from './numericBox';

export interface SliderLimits {
  min: number;
  max: number;
}

/** They may be bound to the model, and change while the panel is open. */
export const BOUND_SETTINGS = { attributeFilter: ['data-slider-min', 'data-slider-max', 'data-slider-step'] };

/** Limits, step and id of a slider's field; a hidden "slider-limits-cache" beside it gives the limits for both. */
export function readSliderSettings(field: HTMLElement): SliderLimits & { step: number; id: string | undefined } {
  const cache = [...(field.parentElement?.children ?? [])].find((one) => one.matches('.slider-limits-cache'));
  const readLimit = (name: 'sliderMin' | 'sliderMax', fallback: number) => {
    const shared = cache instanceof HTMLElement ? cache.dataset[name] : undefined;
    if (field.dataset[name] === undefined && shared !== undefined) field.dataset[name] = shared;
    const text = field.dataset[name];
    return text === undefined || text === '' ? fallback : Number(text);
  };
  const { sliderId, sliderStep } = field.dataset;
  return {
    min: readLimit('sliderMin', 0),
    max: readLimit('sliderMax', 100),
    step: Number(sliderStep ?? 1),
    id: sliderId,
  };
}

/** What a number beside a slider says now; nothing while it holds no valid number. */
export function readRelatedValue(box: HTMLElement, event: Event): number | undefined {
  const told = readTold(event, 'value');
  if (typeof told === 'number') return told;
  const numericBox = findState<NumericBox>(box, 'numericBoxAPI');
  if (numericBox) return numericBox.value;
  const text = box instanceof HTMLInputElement ? box.checkValidity() && box.value : box.textContent;
  return text ? Number(text) : undefined;
}
