import { countUp } from './sorting';

/** The progress dialog as long kernel passes see it: they stop at the next slice once `aborting` is true. */
export interface LongOperation {
  readonly aborting?: boolean;
  updateFiniteProgress?(done: number, total?: number): void;
  updateInfiniteProgress?(name?: string): void;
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

async function beginTurn(): Promise<void> {
  await nextTurn();
  turnEnd = performance.now() + turnLength;
}

/** Between the steps of long work: a turn of the event loop when the steps since the last one have filled theirs. */
export async function yieldWhenDue(): Promise<void> {
  if (performance.now() >= turnEnd) await beginTurn();
}

/**
 * Runs a pass over `count` elements in slices. A long one begins with a turn of the event loop; further ones come
 * whenever the slices since the last one have filled their time: a page that draws slowly would otherwise draw a frame
 * for each slice, and a thousand small objects would take longer for their turns than for their work. False when the
 * operation was aborted before the last slice.
 */
export async function runInSlices(
  count: number,
  sliceSize: number,
  run: (from: number, to: number) => void,
  operation?: LongOperation | null,
): Promise<boolean> {
  for (let from = 0; from < count; from += sliceSize) {
    if (operation?.aborting) return false;
    if (from === 0 && count > sliceSize) await beginTurn();
    else await yieldWhenDue();
    run(from, Math.min(from + sliceSize, count));
    operation?.updateFiniteProgress?.(Math.min(from + sliceSize, count), count);
  }
  return true;
}

/** For a pass that is only a part of an operation: it can be cancelled, and leaves the progress to the whole. */
export const cancelOnly = (operation?: LongOperation | null): LongOperation => ({
  get aborting() {
    return operation?.aborting;
  },
});

/** A pass that is long on large objects only: a short one runs at once. */
export async function runPass(
  count: number,
  sliceSize: number,
  run: (from: number, to: number) => void,
): Promise<void> {
  if (count <= sliceSize) run(0, count);
  else await runInSlices(count, sliceSize, run);
}

/** The same for functions that take the ids to work on. */
export function runOverIds(count: number, sliceSize: number, run: (ids: Uint32Array) => void): Promise<void> {
  const ids = countUp(count);
  return runPass(count, sliceSize, (from, to) => run(ids.subarray(from, to)));
}

/** Long work that names, by yielding, the places where it may pause: workers run it through, the page in slices. */
export type Steps<Result = void> = Generator<void, Result, void>;

export function runAtOnce<Result>(steps: Steps<Result>): Result {
  for (let step = steps.next(); ; step = steps.next()) if (step.done) return step.value;
}

/** Nothing when the operation was aborted. */
export async function runSteps<Result>(steps: Steps<Result>, operation: LongOperation): Promise<Result | undefined> {
  await beginTurn();
  while (!operation.aborting) {
    const step = steps.next();
    if (step.done) return step.value;
    if (performance.now() >= turnEnd) await beginTurn();
  }
  return undefined;
}
