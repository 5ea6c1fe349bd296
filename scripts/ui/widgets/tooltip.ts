import type { Placement } from '@floating-ui/dom';
import { keepBeside } from './floating';

/** A tip shows after a moment of rest; the next one at once while the pointer goes on along a bar. */
const REST = 450;
const FOLLOW = 300;

export interface Tooltip {
  show(): void;
  hide(): void;
  /** Shows the present text if the tip is open. */
  refresh(): void;
  destroy(): void;
}

let element: HTMLElement | undefined;
let owner: Element | undefined;
let stopPlacing: (() => void) | undefined;
let hiddenAt = Number.NEGATIVE_INFINITY;

function getElement(): HTMLElement {
  if (!element) {
    element = document.createElement('div');
    element.id = 'open-tooltip';
    element.className = 'tooltip';
    element.setAttribute('role', 'tooltip');
  }
  return element;
}

function close(of: Element): void {
  if (owner !== of) return;
  stopPlacing?.();
  owner.removeAttribute('aria-describedby');
  getElement().remove();
  owner = undefined;
  hiddenAt = performance.now();
}

function open(of: Element, text: string, placement: Placement): void {
  if (owner) close(owner);
  if (!text || !of.isConnected) return;
  const tip = getElement();
  tip.textContent = text;
  (document.getElementById('tooltips') ?? document.body).append(tip);
  owner = of;
  owner.setAttribute('aria-describedby', tip.id);
  const stop = keepBeside(of, tip, { placement });
  // An element that is taken away can't send the pointer away.
  const gone = setInterval(() => of.isConnected || close(of), REST);
  stopPlacing = () => {
    stop();
    clearInterval(gone);
  };
}

/** Tells about an element while the pointer rests on it or the keyboard has reached it; the text is read each time. */
export function createTooltip(of: HTMLElement, readText: () => string, placement: Placement = 'top'): Tooltip {
  let timer: ReturnType<typeof setTimeout> | undefined;
  const listeners = new AbortController();
  const show = () => open(of, readText(), placement);
  const hide = () => {
    clearTimeout(timer);
    close(of);
  };
  const showSoon = () => {
    clearTimeout(timer);
    const follows = owner !== undefined || performance.now() - hiddenAt < FOLLOW;
    timer = setTimeout(show, follows ? 0 : REST);
  };
  const { signal } = listeners;
  of.addEventListener('pointerenter', showSoon, { signal });
  of.addEventListener('pointerleave', hide, { signal });
  of.addEventListener('pointerdown', hide, { signal });
  of.addEventListener('focusin', () => of.matches(':focus-visible') && show(), { signal });
  of.addEventListener('focusout', hide, { signal });
  return {
    show,
    hide,
    refresh: () => {
      if (owner === of) show();
    },
    destroy() {
      hide();
      listeners.abort();
    },
  };
}
