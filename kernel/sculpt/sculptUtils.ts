import { THREEkv } from '../base/namespace';

let memory = new ArrayBuffer(0);

/** Runs at most once per `wait` milliseconds; calls in between are answered later, with the latest arguments. */
function throttle<Arguments extends unknown[], Result>(run: (...values: Arguments) => Result, wait: number) {
  let lastRun = 0;
  let latest: Arguments;
  let result: Result | undefined;
  let timer: ReturnType<typeof setTimeout> | undefined;
  const runNow = () => {
    timer = undefined;
    lastRun = SculptUtils.now();
    result = run(...latest);
  };
  return (...values: Arguments): Result | undefined => {
    const remaining = wait - (SculptUtils.now() - lastRun);
    latest = values;
    if (remaining <= 0 || remaining > wait) {
      clearTimeout(timer);
      runNow();
    } else {
      timer ??= setTimeout(runNow, remaining);
    }
    return result;
  };
}

/** Marks and scratch memory that the sculpting brushes share with the geometry's queries. */
export const SculptUtils = {
  /** A vertex whose sculpt flag equals it lies in the current pick. */
  SCULPT_FLAG: 1,
  /** Marks what was touched or made in the current stroke. */
  STATE_FLAG: 1,
  /** Raised by every gathering query, so that no mark of an earlier one has to be cleared. */
  TAG_FLAG: 1,

  /** One buffer for everybody, of at least that many bytes: copy the result out before anybody else may ask. */
  getMemory(bytes: number): ArrayBuffer {
    if (memory.byteLength < bytes) memory = new ArrayBuffer(bytes * 2);
    return memory;
  },

  replaceElement(list: number[], old: number, replacement: number): void {
    const place = list.indexOf(old);
    if (place >= 0) list[place] = replacement;
  },

  now: (): number => Date.now(),

  tidy(list: unknown[]): void {
    const distinct = new Set(list);
    list.length = 0;
    for (const element of distinct) list.push(element);
  },

  throttle,
};

declare module '../base/namespace' {
  interface KernelMembers {
    SculptUtils: typeof SculptUtils;
  }
}

THREEkv.SculptUtils = SculptUtils;
