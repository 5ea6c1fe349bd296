/*
 * Works through long lists without blocking the page, by giving up a turn between items or ranges.
 * Items with asynchronous handlers go either through a fixed number of threads that share one
 * position or through groups that are awaited as a whole; both keep the results in list order. The
 * remaining functions map, copy or loop over plain data in ranges that are processed
 * synchronously, with a turn between them. An error rejects the returned promise.
 */
import { nextTurn } from '../../../kernel/base/slices';
import { delay } from '../../core/delay';
import { ActionDurationTracker } from './actionTimers';
import type { ChunkCopier, CloneOptions, ListOptions, LoopBody, ThreadOptions } from './processes';

const ITEM_LIMIT = 5000;
const CHUNK_OF_ITEMS = 16;
const CHUNK_OF_DATA = 9000;

type Handler<Item, Result> = (item: Item) => Result | PromiseLike<Result>;

function checkList(items: unknown): void {
  if (Array.isArray(items)) return;
  throw new Error(`Array expected by processListInThreads but ${typeof items} was provided`);
}

function nameItem(item: unknown): unknown {
  // An id of 0 is kept, because `??` passes over only `null` and `undefined`.
  return (item as { id?: unknown } | null | undefined)?.id ?? item ?? 'N/A';
}

async function handleItem<Item, Result>(
  item: Item,
  handle: Handler<Item, Result>,
  name: string,
  noTimeout: boolean | undefined,
): Promise<Result> {
  // Even a handler that works synchronously lets the page have a turn before each item.
  await nextTurn();
  if (noTimeout) return handle(item);
  return new Promise((resolve, reject) => {
    const tracker = new ActionDurationTracker<Result>(name, resolve, reject);
    tracker.startAction(ITEM_LIMIT);
    // The async wrapper turns a synchronous throw into a rejection, so the tracker is told of the
    // end, and its timer cleared, in either case.
    (async () => handle(item))().then(
      (result) => tracker.actionDone(null, result),
      (error) => tracker.actionDone(error ?? new Error(`${name} failed`)),
    );
  });
}

/** A fixed number of items is in flight; a slow one holds up only its own thread. */
export async function processListInThreads<Item, Result>(
  items: readonly Item[],
  handle: Handler<Item, Result>,
  threads: number,
  name: string,
  { pauseDelay = 0, noTimeout }: ThreadOptions = {},
): Promise<Result[]> {
  checkList(items);
  const results = new Array<Result>(items.length);
  // Shared by all threads. Starts at -1 because it is raised before it is read, which makes the
  // first index 0.
  let position = -1;
  const runThread = async (number: number) => {
    globalThis.skipAppLog(`Starting thread ${number} of ${name}`);
    // No `await` lies between raising the position and using it, so two threads can't get the same
    // item. With two threads, items 0 and 1 start first, and whichever ends sooner takes item 2.
    for (let index = ++position; index < items.length; index = ++position) {
      const item = items[index] as Item;
      const itemName = `${name} for #${index} ${nameItem(item)}`;
      try {
        // Stored by index, not appended, since the items may finish in any order.
        results[index] = await handleItem(item, handle, itemName, noTimeout);
      } catch (error) {
        globalThis.reportAppError(error);
        // Ends this thread and rejects the whole call. The other threads aren't stopped by it and
        // go on taking items.
        throw error;
      }
      if (pauseDelay > 0) await delay(pauseDelay);
    }
    globalThis.skipAppLog(`Thread ${number} of ${name} completed - all items processed`);
    globalThis.skipAppLog(`Completed thread ${number} of ${name}`);
  };
  // No more threads than items; an empty list starts none and gives an empty result.
  const count = Math.min(threads, items.length);
  await Promise.all(Array.from({ length: count }, (_, number) => runThread(number)));
  globalThis.skipAppLog(`Completed all ${items.length} of ${name}`);
  return results;
}

/** The next group starts when the slowest item of this one is done. */
export async function processListInChunks<Item, Result>(
  items: readonly Item[],
  handle: Handler<Item, Result>,
  chunkSize = CHUNK_OF_ITEMS,
  name = '',
  { pauseDelay = 0 }: ListOptions = {},
): Promise<Result[]> {
  checkList(items);
  // A size of 0 would never move `start` forward and the loop wouldn't end. Five items in groups
  // of 3 are cut into 0 to 3 and 3 to 5.
  const size = Math.max(1, chunkSize);
  const results: Result[] = [];
  for (let start = 0; start < items.length; start += size) {
    const chunk = items.slice(start, start + size);
    // One rejection ends the run: no further group starts, though the items already begun in this
    // one aren't stopped.
    results.push(...(await Promise.all(chunk.map((item) => handleItem(item, handle, name, true)))));
    if (pauseDelay > 0) await delay(pauseDelay);
  }
  globalThis.skipAppLog(`Completed all chunks of ${name}`);
  return results;
}

export async function processObjectsAsync<Item>(
  items: readonly Item[],
  handle: (item: Item) => unknown,
): Promise<void> {
  await processListInChunks(items, handle);
}

export async function cloneDataInChunks<Item, Mapped>(
  items: ArrayLike<Item>,
  map: (item: Item) => Mapped,
  { preallocate = false, chunkSize = CHUNK_OF_DATA, methodMode = false }: CloneOptions = {},
): Promise<Mapped[]> {
  const mapped = new Array<Mapped>(preallocate ? items.length : 0);
  let position = 0;
  // Tests at the end, so an empty list still waits one turn and then gives an empty result.
  do {
    await nextTurn();
    // With 20,000 items and the default size the ranges end at 9,000, 18,000 and 20,000. The chunk
    // size must be positive, or the position never advances.
    for (const end = Math.min(position + chunkSize, items.length); position < end; position++) {
      const item = items[position] as Item;
      // In method mode the item is the function's `this`, which lets an unbound method of the
      // items serve as the mapping.
      mapped[position] = methodMode ? (Reflect.apply(map, item, []) as Mapped) : map(item);
    }
  } while (position < items.length);
  return mapped;
}

export async function copyDataInChunks<Item, Target>(
  source: ArrayLike<Item>,
  copier: ChunkCopier<Item, Target>,
  { preallocate = false, chunkSize = CHUNK_OF_DATA }: CloneOptions = {},
): Promise<Target[]> {
  const target = new Array<Target>(preallocate ? source.length : 0);
  let position = 0;
  while (position < source.length) {
    await nextTurn();
    const start = position;
    await new Promise<void>((advanced, failed) => {
      const advance = () => {
        // Moves on by the chunk size, whatever the copier did. The copier is given the start and
        // the full length but not the chunk size, so it must copy a matching range itself and stop
        // at the end of the source.
        position = start + chunkSize;
        advanced();
      };
      try {
        // The copier must call `advance`, at once or later; until it does, the loop waits here.
        copier(source, target, start, source.length, advance, preallocate);
      } catch (error) {
        failed(error);
      }
    });
  }
  return target;
}

/** With nothing to do the body still runs once, for the empty range. */
export async function performLoopInChunks<Data, Result>(
  data: Data,
  count: number,
  step: number,
  body: LoopBody<Data, Result>,
): Promise<Data | Result> {
  let latest: Result | undefined;
  try {
    // Ten items in steps of 4 give the ranges 0 to 4, 4 to 8 and 8 to 10. The step must be
    // positive, since with 0 the start would stay at 0 forever.
    for (let start = 0; start === 0 || start < count; start += step) {
      if (start > 0) await nextTurn();
      const result = await runRange(data, start, Math.min(start + step, count), body);
      // A range without a result leaves the earlier one standing, but 0, `false` and an empty text
      // do replace it. If no range gives one, the caller gets `data` back.
      latest = result ?? latest;
    }
  } catch (error) {
    globalThis.reportAppError(error);
    throw error;
  }
  return latest ?? data;
}

function runRange<Data, Result>(
  data: Data,
  start: number,
  end: number,
  body: LoopBody<Data, Result>,
): Promise<Result | undefined> {
  return new Promise((next, fail) => {
    const answer = body(data, start, end, next, fail);
    // The body may return a promise instead of calling `next` or `fail`. Any other return value is
    // ignored, so a synchronous body has to call one of them or the loop stalls.
    if (answer instanceof Promise) answer.then(next as (result: unknown) => void, fail);
  });
}
