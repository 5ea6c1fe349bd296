/** The progress dialog as long kernel passes see it: they stop at the next slice once `aborting` is true. */
export interface LongOperation {
  readonly aborting?: boolean;
  updateFiniteProgress?(done: number, total?: number): void;
}

function makeYield(): () => Promise<void> {
  if (typeof setImmediate === 'function') return () => new Promise((resolve) => setImmediate(resolve));
  // A timer of 0 ms waits 4 ms; a message comes in the next turn.
  const { port1, port2 } = new MessageChannel();
  const waiting: (() => void)[] = [];
  port1.onmessage = () => waiting.shift()?.();
  return () =>
    new Promise((resolve) => {
      waiting.push(resolve);
      port2.postMessage(null);
    });
}

/** Lets rendering and input go on for one turn of the event loop. */
export const nextTurn = makeYield();

/**
 * Runs a long pass over `count` elements in slices with a turn of the event loop before each.
 * False when the operation was aborted before the last slice.
 */
export async function runInSlices(
  count: number,
  sliceSize: number,
  run: (from: number, to: number) => void,
  operation?: LongOperation | null,
): Promise<boolean> {
  for (let from = 0; from < count; from += sliceSize) {
    if (operation?.aborting) return false;
    await nextTurn();
    run(from, Math.min(from + sliceSize, count));
    operation?.updateFiniteProgress?.(Math.min(from + sliceSize, count), count);
  }
  return true;
}
