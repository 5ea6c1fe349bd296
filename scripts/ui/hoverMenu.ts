const FORCE_CLOSE = 'force-close';

/**
 * Closes a menu that shows while it has the pointer or the focus, when one of its entries was used. It opens again
 * when the pointer comes back.
 */
export function closeMenuAfterUse({ target }: Event, entrySelector: string, menuSelector: string): void {
  const menu = target instanceof Element ? target.closest(entrySelector)?.closest(menuSelector) : null;
  if (!menu) return;
  if (menu.matches(':hover')) {
    menu.classList.add(FORCE_CLOSE);
    menu.addEventListener('pointerleave', () => menu.classList.remove(FORCE_CLOSE), { once: true });
  }
  if (document.activeElement instanceof HTMLElement) document.activeElement.blur();
}
