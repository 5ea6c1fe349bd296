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

/** Milliseconds that slices may fill before the page gets its turn: less than a frame. */
const turnLength = 12;
let turnEnd = 0;

/**
 * Runs a long pass over `count` elements in slices, with a turn of the event loop before the first and
 * whenever the slices since the last one have filled their time: a page that draws slowly would otherwise
 * draw a frame for each slice. False when the operation was aborted before the last slice.
 */
export async function runInSlices(
  count: number,
  sliceSize: number,
  run: (from: number, to: number) => void,
  operation?: LongOperation | null,
): Promise<boolean> {
  for (let from = 0; from < count; from += sliceSize) {
    if (operation?.aborting) return false;
    if (from === 0 || performance.now() >= turnEnd) {
      await nextTurn();
      turnEnd = performance.now() + turnLength;
    }
    run(from, Math.min(from + sliceSize, count));
    operation?.updateFiniteProgress?.(Math.min(from + sliceSize, count), count);
  }
  return true;
}
