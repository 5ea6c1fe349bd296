const FIRST_CALCULATION_DELAY = 100;

interface DraggableNavOptions {
  /** Measures a strip against its place. */
  draggable_nav_calc(strip: HTMLElement): void;
  /** Brings it back into its place. */
  draggable_nav_check(strip: HTMLElement): void;
  /** Ends the watch. */
  signal: AbortSignal;
}

/** Keeps strips that can be wider than their place fitted to it; a burst of changes is answered once. */
export function draggable_nav(strips: Iterable<HTMLElement>, options: DraggableNavOptions): void {
  const { signal } = options;
  for (const strip of strips) {
    const first = setTimeout(() => options.draggable_nav_calc(strip), FIRST_CALCULATION_DELAY);
    let pending: ReturnType<typeof setTimeout> | undefined;
    const fitSoon = () => {
      clearTimeout(pending);
      pending = setTimeout(() => {
        options.draggable_nav_calc(strip);
        options.draggable_nav_check(strip);
      });
    };
    for (const name of ['resize', 'scroll']) window.addEventListener(name, fitSoon, { signal });
    // A plugin adds tools, or a neighbour takes room, without any change of the window.
    const resized = new ResizeObserver(fitSoon);
    for (const element of [strip, strip.parentElement]) if (element) resized.observe(element);
    signal.addEventListener('abort', () => {
      clearTimeout(first);
      clearTimeout(pending);
      resized.disconnect();
    });
  }
}
