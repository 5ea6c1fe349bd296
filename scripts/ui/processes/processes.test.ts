/*
 * Checks the stepped processes, the list helpers, retrying and throttling by their visible
 * results: outcomes, order, number of items in flight and number of calls. The global reporting
 * functions are replaced by mocks before every test, and only the throttling test uses fake
 * timers; the others wait for real turns and timeouts.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { beginCancelableProcess, objectProcessingStarted } from './cancelableProcess';
import { cloneDataInChunks, processListInChunks, processListInThreads } from './listProcessing';
import { throttleFunction } from './promises';
import { runWithRetry } from './retries';

beforeEach(() => {
  // The code under test calls these as global functions, also on its normal paths, and would throw
  // if they weren't defined.
  for (const name of ['reportAppError', 'reportAppWarning', 'skipAppLog']) vi.stubGlobal(name, vi.fn());
});
afterEach(() => {
  // Done here and not at the end of the throttling test, so that real timers come back even if
  // that test fails.
  vi.useRealTimers();
});

test('a process works in steps and gives its result', async () => {
  let done = 0;
  const process = beginCancelableProcess<string>((next, complete) => {
    done += 10;
    // Steps one to four reach 10, 20, 30 and 40 and ask for another; the fifth reaches 50 and
    // completes.
    if (done < 50) next();
    else complete('coloured');
  });
  // Still 0, because the first step waits for the initializer and then a turn, even though the
  // process has already been started.
  expect(done).toBe(0);
  expect(await process.getResultPromise()).toBe('coloured');
  expect(done).toBe(50);
  expect(() => process.run()).toThrow('already was run');
});

// Cancelling, throwing and a failed initializer all end in a rejection. The cancelled one is
// recognised by the `reason` of its token, the others by the message of the original error.
test.each([
  ['cancels itself', () => beginCancelableProcess((_, __, cancel) => cancel('enough')), { reason: 'enough' }],
  [
    'throws in a step',
    () =>
      beginCancelableProcess(() => {
        throw new Error('broken step');
      }),
    { message: 'broken step' },
  ],
  [
    'fails before its first step',
    () =>
      beginCancelableProcess(
        () => {},
        () => Promise.reject(new Error('no start')),
      ),
    { message: 'no start' },
  ],
])('a process that %s rejects', async (_, begin, expected) => {
  await expect(begin().getResultPromise()).rejects.toMatchObject(expected);
});

test('new work on an object ends the old one', () => {
  // Neither step ever calls back, so these processes can't settle by themselves and a cancellation
  // must come from the registration.
  const first = beginCancelableProcess<never>(() => {});
  const second = beginCancelableProcess<never>(() => {});
  objectProcessingStarted('box', 'colours', first);
  objectProcessingStarted('box', 'colours', second);
  expect([first.wasCanceled(), second.wasCanceled()]).toEqual([true, false]);
});

test('threads keep the order of the list and hold as many items as they are', async () => {
  let running = 0;
  let most = 0;
  const handle = async (item: number) => {
    most = Math.max(most, ++running);
    // Later items wait less, 9 ms for item 1 but 5 ms for item 5, so results in list order can't
    // come from the order of finishing alone.
    await new Promise((resolve) => setTimeout(resolve, 10 - item));
    running--;
    return item * 2;
  };
  expect(await processListInThreads([1, 2, 3, 4, 5], handle, 2, 'doubling')).toEqual([2, 4, 6, 8, 10]);
  // Exactly 2 shows both that the limit holds and that the threads really overlap.
  expect(most).toBe(2);
  // Reset so that the peak of the threads isn't counted for the groups.
  most = 0;
  expect(await processListInChunks([1, 2, 3, 4, 5], handle, 3)).toEqual([2, 4, 6, 8, 10]);
  expect(most).toBe(3);
  const failing = () => Promise.reject(new Error('no file'));
  await expect(processListInThreads([1], failing, 1, 'loading')).rejects.toThrow('no file');
});

test('a mapping that throws rejects the copy', async () => {
  // More than two default chunks of 9,000, so the copy has to continue correctly over two
  // boundaries; the last item, 19,999, becomes 20,000.
  const items = Array.from({ length: 20_000 }, (_, index) => index);
  expect((await cloneDataInChunks(items, (item) => item + 1)).at(-1)).toBe(20_000);
  const broken = cloneDataInChunks(items, () => {
    throw new Error('no copy');
  });
  await expect(broken).rejects.toThrow('no copy');
});

test('an operation is tried again, but not when that is pointless', async () => {
  // Fails once and then succeeds, so 'ready' can only come from a second call.
  const wanted = vi.fn().mockRejectedValueOnce(new Error('busy')).mockResolvedValue('ready');
  expect(await runWithRetry(wanted, { interval: 1, intervalIncrement: 0, intervalRandomizer: 1 })).toBe('ready');
  // Would reject on every call; the single call counted below shows that a 404 isn't tried again.
  const missing = vi.fn().mockRejectedValue(Object.assign(new Error('gone'), { statusCode: 404 }));
  await expect(runWithRetry(missing)).rejects.toThrow('gone');
  expect(missing).toHaveBeenCalledOnce();
  const failing = runWithRetry(() => Promise.reject(new Error('down')), { maxRetries: 1, operationName: 'save' });
  // The pattern leaves the operation id open, as the test passes none, but fixes the name, the
  // number of tries and the original message.
  await expect(failing).rejects.toThrow(/^Operation save \(\w+ failed after 1 tries: down$/);
});

test('of a burst of calls only the last one runs', () => {
  // Must come before the throttled calls, so that the timers they set are the fake ones.
  vi.useFakeTimers();
  const call = vi.fn();
  const throttled = throttleFunction(call);
  for (const value of [1, 2, 3]) throttled(value);
  // No interval is passed, so this pins the default at 100 ms: nothing has run after 99, and one
  // more millisecond brings a single call with the last value, 3.
  vi.advanceTimersByTime(99);
  expect(call).not.toHaveBeenCalled();
  vi.advanceTimersByTime(1);
  expect(call).toHaveBeenCalledExactlyOnceWith(3);
});
