import type { PointerLike } from './interactionService';

/** In pixels. */
const MISSES = [1.5, 3];

/** The same event, so many pixels farther. */
export const moved = (event: PointerLike, { x, y }: { x: number; y: number }): PointerLike => ({
  type: event.type,
  target: event.target,
  clientX: event.clientX + x,
  clientY: event.clientY + y,
  screenX: event.screenX + x,
  screenY: event.screenY + y,
  which: event.which,
  detail: event.detail,
  altKey: event.altKey,
  ctrlKey: event.ctrlKey,
  shiftKey: event.shiftKey,
  metaKey: event.metaKey,
  defaultPrevented: true,
  preventDefault: () => {},
  stopPropagation: () => {},
});

/** Where the pointer would be had the hand not missed what it meant, the nearest first. */
export const placesBeside = (event: PointerLike, misses: readonly number[] = MISSES): PointerLike[] =>
  misses.flatMap((miss) =>
    Array.from({ length: 8 }, (_, part) => {
      const angle = (part * Math.PI) / 4;
      return moved(event, { x: miss * Math.cos(angle), y: miss * Math.sin(angle) });
    }),
  );
