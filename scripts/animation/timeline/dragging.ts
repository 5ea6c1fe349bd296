import { leaveField } from '../../ui/leaveField';

export interface Drag {
  /** Since the press. */
  dx: number;
  dy: number;
  /** In the element. */
  x: number;
  y: number;
  moved: boolean;
}

interface DragHandlers {
  press?(drag: Drag): void;
  move?(drag: Drag): void;
  release?(drag: Drag): void;
}

/** Follows a press on the element until its release, wherever the pointer goes meanwhile. */
export function trackDrags(element: HTMLElement, handlers: DragHandlers, signal: AbortSignal): void {
  let start: { x: number; y: number; moved: boolean } | undefined;
  const read = ({ clientX, clientY }: PointerEvent): Drag => {
    const { left, top } = element.getBoundingClientRect();
    const [dx, dy] = [clientX - (start?.x ?? clientX), clientY - (start?.y ?? clientY)];
    if (start && (dx !== 0 || dy !== 0)) start.moved = true;
    return { dx, dy, x: clientX - left, y: clientY - top, moved: !!start?.moved };
  };
  element.addEventListener(
    'pointerdown',
    (event) => {
      if (event.button !== 0 || !event.isPrimary) return;
      event.preventDefault();
      leaveField(element);
      element.setPointerCapture(event.pointerId);
      start = { x: event.clientX, y: event.clientY, moved: false };
      handlers.press?.(read(event));
    },
    { signal },
  );
  element.addEventListener('pointermove', (event) => start && handlers.move?.(read(event)), { signal });
  const end = (event: PointerEvent) => {
    if (!start) return;
    const drag = read(event);
    start = undefined;
    handlers.release?.(drag);
  };
  element.addEventListener('pointerup', end, { signal });
  element.addEventListener('pointercancel', end, { signal });
}
