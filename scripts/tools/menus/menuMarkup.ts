/*
 * Brings the rendered markup of one menu item in line with its current state: the element is found
 * by the item's path, its classes, title, label, tick and counter are overwritten, and parts that
 * the markup lacks are skipped.
 */
import DOMPurify from 'dompurify';
import type { MenuItem } from './menuItem';

/** Writes an item's state into the markup that carries its path; there may be none. */
export function updateItemMarkup(item: MenuItem, container: Element | null): void {
  if (!item.fullId) return;
  const element = container?.querySelector<HTMLElement>(`[data-menu-path="${CSS.escape(item.fullId)}"]`);
  if (!element) return;
  const link = element.querySelector('a');
  element.classList.toggle('disabled', !item.isEnabled);
  element.classList.toggle('head-menu-icon-tutorial-highlight', item.isTutorialHighlight);
  element.title = item.tooltipText;
  if (item.isEnabled) link?.removeAttribute('disabled');
  else link?.setAttribute('disabled', 'disabled');

  const text = link?.querySelector(':scope > .menu-text');
  if (text && item.htmlAsLabel) text.innerHTML = DOMPurify.sanitize(item.htmlAsLabel);
  else if (text) text.textContent = item.text;
  link?.querySelector(':scope > .menu-check')?.classList.toggle('hidden', !item.showTick);
  const counter = link?.querySelector(':scope > .counter-value');
  if (!counter) return;
  // An item without a counter is treated as 0, which hides the badge; a value of 3 shows as `3`.
  const value = item.counter?.value ?? 0;
  counter.textContent = String(value);
  counter.classList.toggle('hidden', value === 0);
}
