/**
 * The browser's own sliders jump to a finger at once, also to one that then scrolls. What lies behind them hears of it
 * when the finger slides on, or is lifted.
 */
export function leaveScrolledSliders(page: Document): void {
  page.addEventListener('pointerdown', ({ target: slider, pointerType }) => {
    if (pointerType === 'mouse' || !(slider instanceof HTMLInputElement) || slider.type !== 'range') return;
    const before = slider.value;
    let hasMoved = false;
    const waiting = new AbortController();
    const { signal } = waiting;
    const listen = (name: string, act: (event: Event) => void) => slider.addEventListener(name, act, { signal });
    listen('touchmove', () => {
      hasMoved = true;
    });
    listen('input', (event) => (hasMoved ? waiting.abort() : event.stopPropagation()));
    listen('pointerup', () => {
      waiting.abort();
      slider.dispatchEvent(new InputEvent('input', { bubbles: true }));
    });
    listen('pointercancel', () => {
      waiting.abort();
      // Past React, which would take the value for its own.
      Reflect.set(HTMLInputElement.prototype, 'value', before, slider);
    });
  });
}
