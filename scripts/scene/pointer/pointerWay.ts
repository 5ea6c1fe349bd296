import type { PointerLike } from './interactionService';

/** The browser's other event of the same move, which knows more of it. */
const twins = new WeakMap<PointerLike, PointerEvent>();

/** Answers what is to be called with each move on the canvas, before it is handled. */
export function watchWay(canvas: HTMLCanvasElement): (move: PointerLike) => void {
  let latest: PointerEvent | undefined;
  canvas.addEventListener('pointermove', (event) => {
    latest = event;
  });
  return (move) => {
    if (latest) twins.set(move, latest);
    latest = undefined;
  };
}

/**
 * The places that the pointer has passed, up to this one. Browsers tell a frame's moves as one, and with a large model
 * the whole way of a quick hand fits into a frame.
 */
export const wayOf = (move: PointerLike): PointerLike[] => [
  ...(twins.get(move)?.getCoalescedEvents().slice(0, -1) ?? []),
  move,
];
