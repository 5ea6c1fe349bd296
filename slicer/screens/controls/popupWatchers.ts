/** Ends a watch: removes its listeners and undoes what it changed. */
export type Unwatch = () => void;

/** The pointer counts as inside up to one pixel beyond the edges. */
export function isMouseWithinClientRect(
  { clientX: x, clientY: y }: MouseEvent,
  { top, left, width, height }: DOMRect,
): boolean {
  return !(top >= y + 1 || top + height <= y - 1 || left >= x + 1 || left + width <= x - 1);
}

function listenFirst(type: 'click' | 'mousemove', listener: (event: MouseEvent) => void): Unwatch {
  document.addEventListener(type, listener, true);
  return () => document.removeEventListener(type, listener, true);
}

function scrollingAncestors(element: HTMLElement): HTMLElement[] {
  const parent = element.parentElement;
  if (!parent) return [];
  const { overflowX, overflowY } = getComputedStyle(parent);
  return [...(/scroll|auto/.test(overflowX + overflowY) ? [parent] : []), ...scrollingAncestors(parent)];
}

/** What the latest press began on. */
let pressed: readonly EventTarget[] = [];
document.addEventListener(
  'pointerdown',
  (event) => {
    pressed = event.composedPath();
  },
  true,
);

export function HideOnOutsideClick(box: HTMLElement, hide: () => void): Unwatch {
  const area = box.getBoundingClientRect();
  return listenFirst('click', (event) => {
    // Whoever selects a text in the box may let go beside it. Keys click without a press.
    const hasBegunInside = event.detail > 0 && pressed.includes(box);
    if (!hasBegunInside && !isMouseWithinClientRect(event, area) && !event.composedPath().includes(box)) hide();
  });
}

export function HideOnMouseOut(element: HTMLElement, hide: () => void): Unwatch {
  const area = element.getBoundingClientRect();
  return listenFirst('mousemove', (event) => {
    if (!isMouseWithinClientRect(event, area)) hide();
  });
}

export function HideOnScroll(anchor: HTMLElement, hide: () => void): Unwatch {
  const watch = new AbortController();
  for (const scrolled of [document, ...scrollingAncestors(anchor)])
    scrolled.addEventListener('scroll', hide, { signal: watch.signal });
  return () => watch.abort();
}

export function HideOnEscape(hide: () => void): Unwatch {
  const watch = new AbortController();
  document.addEventListener('keydown', ({ key }) => key === 'Escape' && hide(), { signal: watch.signal });
  return () => watch.abort();
}

export function DisableScroll(anchor: HTMLElement): Unwatch {
  const blocked = [...new Set([document.body, ...scrollingAncestors(anchor)])].map(({ style }) => {
    const { overflowX, overflowY } = style;
    Object.assign(style, { overflowX: 'hidden', overflowY: 'hidden' });
    return () => Object.assign(style, { overflowX, overflowY });
  });
  return () => {
    for (const restore of blocked) restore();
  };
}

/** Changes of the box itself are its placement, and would loop. */
export function PopupContentMutationObserver(box: HTMLElement, onChange: () => void): Unwatch {
  const observer = new MutationObserver((changes) => {
    if (changes.some(({ target, type }) => target !== box || type === 'childList')) onChange();
  });
  observer.observe(box, { attributes: true, childList: true, subtree: true });
  return () => observer.disconnect();
}
