/** Fires a control's event; what it tells are members of the event. */
export function fireControlEvent(element: Element, type: string, told: object = {}): void {
  element.dispatchEvent(Object.assign(new Event(type, { bubbles: true }), told));
}

/** The same for a control of a page that may have closed. */
export function tellControl(id: string, type: string, told: object): void {
  const element = document.getElementById(id);
  if (element) fireControlEvent(element, type, told);
}

/** A member of a control's event, or nothing when the event came from elsewhere. */
export function readTold(event: Event, name: string): unknown {
  return Reflect.get(event, name);
}
