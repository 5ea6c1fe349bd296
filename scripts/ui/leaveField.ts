/**
 * Takes the keys from the field that has them, so that what was typed there counts. A press whose default is prevented
 * does not do that by itself.
 */
export function leaveField(stays?: Element): void {
  const { activeElement } = document;
  if (activeElement instanceof HTMLElement && activeElement !== stays) activeElement.blur();
}
