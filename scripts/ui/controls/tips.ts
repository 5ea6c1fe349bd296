/*
 * Offers two kinds of help for an element under the pointer: a tooltip beside it and a hint passed
 * to the hints manager. Each binder keeps its own state on the element at bind, its routine puts
 * new text into that state, and unbind takes it away again. The tooltip widget is made only when
 * the first text arrives.
 */
import type { Placement } from '@floating-ui/dom';
import { Services } from '../../core/services';
import { registerBinder } from '../binding/registry';
import type { HintInfo } from '../hints/hintsManager';
import { createTooltip, type Tooltip } from '../widgets/tooltip';
import { dropState, findState, keepState } from './controlTemplate';

const STATE = 'tooltipInstance';

/** The tooltip of one element. */
class TooltipInstance {
  readonly owner: HTMLElement;
  readonly placement: Placement;
  message: string;
  visible = false;
  tooltipCreated = false;
  #tooltip: Tooltip | undefined;

  constructor(owner: HTMLElement) {
    this.owner = owner;
    this.message = owner.dataset['hint'] ?? '';
    this.placement = (owner.dataset['placement'] as Placement | undefined) ?? 'top';
    owner.classList.add('need-tooltip');
  }

  ensureCreated(): void {
    if (this.tooltipCreated) return;
    this.tooltipCreated = true;
    // The message is handed over as a function, so the widget can read the current text after
    // updateText replaces it.
    this.#tooltip = createTooltip(this.owner, () => this.message, this.placement);
  }

  updateText(text: string): void {
    this.ensureCreated();
    this.message = text;
    // Says that there is a text to show, not that the tooltip is on the screen.
    this.visible = text !== '';
    this.#tooltip?.refresh();
  }

  ensureDestroyed(): void {
    this.owner.classList.remove('need-tooltip');
    this.#tooltip?.destroy();
    // Clearing the flag lets ensureCreated build a new widget later.
    this.tooltipCreated = false;
  }
}

/**
 * A record gives its text and a missing value gives an empty one, but 0 stays '0'.
 */
function toText(value: unknown): string {
  if (typeof value === 'object' && value !== null && 'text' in value) return String(value.text);
  return value === undefined || value === null ? '' : String(value);
}

/** Shows the text beside the element while the pointer rests on it. */
registerBinder<unknown>('tooltip', {
  bind(element: HTMLElement) {
    keepState(element, STATE, new TooltipInstance(element));
  },
  unbind(element) {
    findState<TooltipInstance>(element, STATE)?.ensureDestroyed();
    dropState(element, STATE);
  },
  routine: (element, value) => findState<TooltipInstance>(element, STATE)?.updateText(toText(value)),
});

const HINT = 'hoverHint';

interface HoverHint {
  text: string | HintInfo;
  isShown: boolean;
  listeners: AbortController;
}

function showHint(hint: HoverHint): void {
  hint.isShown = true;
  Services.hintsManager.hoverIn(hint.text);
}

function hideHint(hint: HoverHint): void {
  // Both leaving and unbinding come here, so the flag lets one hoverOut follow each hoverIn.
  if (!hint.isShown) return;
  hint.isShown = false;
  Services.hintsManager.hoverOut();
}

/** Tells about the element in the status bar while the pointer is on it. */
registerBinder<string | HintInfo>('hover-tip', {
  bind(element: HTMLElement) {
    const hint = keepState<HoverHint>(element, HINT, { text: '', isShown: false, listeners: new AbortController() });
    const { signal } = hint.listeners;
    element.addEventListener('pointerenter', () => showHint(hint), { signal });
    element.addEventListener('pointerleave', () => hideHint(hint), { signal });
  },
  unbind(element) {
    const hint = findState<HoverHint>(element, HINT);
    hint?.listeners.abort();
    // An element that goes away below the pointer is never left.
    if (hint) hideHint(hint);
    dropState(element, HINT);
  },
  routine(element, text) {
    const hint = findState<HoverHint>(element, HINT);
    // The listeners share this object, so a new text counts from the next time the pointer enters;
    // a hint already shown stays as it is.
    if (hint) hint.text = text ?? '';
  },
});
