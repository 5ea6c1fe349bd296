import type { PointerLike } from './interactionService';

/** The places that the browser has joined into one move. */
const ways = new WeakMap<PointerLike, readonly PointerLike[]>();

/** Answers what is to be called with each move on the canvas, before it is handled. */
export function watchWay(canvas: HTMLCanvasElement): (move: PointerLike) => void {
  let way: readonly PointerLike[] = [];
  // Comes just before the browser's other event of the same move. Asked for later, Firefox has lost the places.
  canvas.addEventListener('pointermove', (event) => {
    // Safari has had it since 18.2.
    way = event.getCoalescedEvents?.() ?? [];
  });
  return (move) => {
    ways.set(move, way);
    way = [];
  };
}

/**
 * The places that the pointer has passed, up to this one. Browsers tell a frame's moves as one, and with a large model
 * the whole way of a quick hand fits into a frame.
 */
export const wayOf = (move: PointerLike): PointerLike[] => [...(ways.get(move)?.slice(0, -1) ?? []), move];
