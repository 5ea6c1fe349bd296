import { resolveFunction } from '../code/codeReferences';
import type { DelayedCall } from './processes';

export function promisifyResult<Value>(value: Value | PromiseLike<Value>): Promise<Value> {
  return value instanceof Error ? Promise.reject(value) : Promise.resolve(value);
}

export async function promisifyApply<Args extends unknown[], Value>(
  call: (...args: Args) => Value,
  receiver: unknown,
  args: Args,
): Promise<Awaited<Value>> {
  const answer = Reflect.apply(call, receiver, args) as Value;
  return (await promisifyResult(answer)) as Awaited<Value>;
}

export function promisifyCall<Args extends unknown[], Value>(
  call: (...args: Args) => Value,
  receiver: unknown,
  ...args: Args
): Promise<Awaited<Value>> {
  return promisifyApply(call, receiver, args);
}

export function promisifyError(error: unknown): Promise<never> {
  globalThis.reportAppError(error);
  return Promise.reject(error);
}

const CANCELED = { toString: () => 'CancelToken' };

export function runLater(target: string | (() => unknown), milliseconds = 0): DelayedCall {
  const call = resolveFunction(target);
  let canceled = false;
  let refuse: (reason: unknown) => void = () => {};
  const outcome = new Promise<void>((resolve, reject) => {
    refuse = reject;
    setTimeout(
      () => {
        if (canceled) return;
        try {
          call();
          resolve();
        } catch (error) {
          globalThis.reportAppError(error);
          reject(error);
        }
      },
      Math.max(0, milliseconds),
    );
  });
  // Most callers keep the handle only to cancel.
  outcome.catch(() => {});
  const cancel = () => {
    canceled = true;
    refuse(CANCELED);
  };
  return Object.defineProperty(Object.assign(outcome, { cancel }), 'canceled', { get: () => canceled }) as DelayedCall;
}

export function cancel(handle: { cancel(): void } | number | null | undefined): void {
  if (typeof handle === 'number') clearTimeout(handle);
  else handle?.cancel?.();
}

/** Only the last call of a burst runs, once the calls have stopped for the interval. */
export function throttleFunction<Args extends unknown[]>(
  call: (...args: Args) => unknown,
  interval = 100,
): (...args: Args) => void {
  let timer: ReturnType<typeof setTimeout> | undefined;
  return (...args) => {
    clearTimeout(timer);
    timer = setTimeout(() => call(...args), interval);
  };
}

export function makeThrottledFunction<Args extends unknown[]>(
  call: (args: Args) => unknown,
  timeout = 300,
): (...args: Args) => void {
  return throttleFunction((...args: Args) => call(args), timeout);
}
