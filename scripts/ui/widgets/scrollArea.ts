export interface ScrollArea {
  /** After its content has changed. */
  update(): void;
  destroy(): void;
}

/** Scrolls an element's content up and down, with a shade at the edge behind which there is more. */
export function createScrollArea(element: HTMLElement): ScrollArea {
  const update = () => {
    const { scrollTop, clientHeight, scrollHeight } = element;
    element.classList.toggle('more-above', scrollTop > 0);
    element.classList.toggle('more-below', scrollHeight - clientHeight - scrollTop > 1);
  };
  const resized = new ResizeObserver(update);
  resized.observe(element);
  element.classList.add('scroll-area');
  element.addEventListener('scroll', update, { passive: true });
  return {
    update,
    destroy() {
      resized.disconnect();
      element.removeEventListener('scroll', update);
      element.classList.remove('scroll-area', 'more-above', 'more-below');
    },
  };
}
