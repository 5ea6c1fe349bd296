import type { Placement } from '@floating-ui/dom';
import { Services } from '../../core/services';
import { registerBinder } from '../binding/registry';
import type { HintInfo } from '../hintsManager';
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
    this.#tooltip = createTooltip(this.owner, () => this.message, this.placement);
  }

  updateText(text: string): void {
    this.ensureCreated();
    this.message = text;
    this.visible = text !== '';
    this.#tooltip?.refresh();
  }

  ensureDestroyed(): void {
    this.owner.classList.remove('need-tooltip');
    this.#tooltip?.destroy();
    this.tooltipCreated = false;
  }
}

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
  listeners: AbortController;
}

/** Tells about the element in the status bar while the pointer is on it. */
registerBinder<string | HintInfo>('hover-tip', {
  bind(element: HTMLElement) {
    const hint = keepState<HoverHint>(element, HINT, { text: '', listeners: new AbortController() });
    const { signal } = hint.listeners;
    element.addEventListener('pointerenter', () => Services.hintsManager.hoverIn(hint.text), { signal });
    element.addEventListener('pointerleave', () => Services.hintsManager.hoverOut(), { signal });
  },
  unbind(element) {
    findState<HoverHint>(element, HINT)?.listeners.abort();
    dropState(element, HINT);
  },
  routine(element, text) {
    const hint = findState<HoverHint>(element, HINT);
    if (hint) hint.text = text ?? '';
  },
});
