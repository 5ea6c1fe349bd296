import { test } from 'vitest';

/** A line of the table that a run ends with. */
export interface Figure {
  name: string;
  milliseconds: number;
  /** What it should stay under, in milliseconds. */
  aim?: number;
  note?: string;
}

declare module 'vitest' {
  interface TaskMeta {
    figures?: Figure[];
  }
}

interface Conditions {
  aim?: number;
  /** Brings about what the work starts from, each time. */
  prepare?: () => unknown;
  /** Can't be done a second time. */
  once?: boolean;
  /** The work does so many steps in one go, and the figure is for one of them. */
  steps?: number;
}

const LONGEST = 1000;
const MOST_TIMES = 100;

/** For what finds its milliseconds itself. */
export function figure(name: string, find: () => number | Promise<number>, aim?: number): void {
  test(name, async ({ task }) => {
    task.meta.figures = [{ name, milliseconds: await find(), aim }];
  });
}

/** How long the work takes, done again and again for about a second. */
export function bench(
  name: string,
  work: () => unknown,
  { aim, prepare, once = false, steps = 1 }: Conditions = {},
): void {
  const measure = async () => {
    const times: number[] = [];
    const end = performance.now() + LONGEST;
    do {
      await prepare?.();
      const start = performance.now();
      await work();
      times.push((performance.now() - start) / steps);
    } while (!once && performance.now() < end && times.length < MOST_TIMES);
    return findMedian(times);
  };
  figure(name, measure, aim);
}

export function findMedian(values: readonly number[]): number {
  return values.toSorted((one, other) => one - other)[values.length >> 1];
}
