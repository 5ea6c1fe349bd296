import { pipelines } from './simpleEvent';
import { warn } from './texts';

interface Waiting {
  begin(): void;
  /** Of what a person has asked for. */
  leaveOut?(): void;
}

let running = 0;
/** Changes that are made, but not yet known to all who work with the scene. */
let settling = 0;
const waiting: Waiting[] = [];
let nextTurn: ReturnType<typeof setTimeout> | undefined;
let isPassing = false;

export const isSceneChanging = (): boolean => running > 0;
/** Whether anybody has asked for something that has not begun. */
export const isAnythingWaiting = (): boolean => waiting.some(({ leaveOut }) => leaveOut);

const isSceneUnsettled = (): boolean => isSceneChanging() || settling > 0;

/** Whatever is asked for now means what earlier requests are still bringing in. */
export const isAnythingAhead = (): boolean => isSceneUnsettled() || isAnythingWaiting();

/** One at a time, as they came: it may change the scene too, and the next is meant for what it leaves. */
function beginNext(): void {
  clearTimeout(nextTurn);
  if (isSceneUnsettled()) return;
  waiting.shift()?.begin();
  if (waiting.length > 0) nextTurn = setTimeout(beginNext);
}

/** Marks work that changes the scene over several turns of the page. It never waits. */
export async function changeScene<Result>(work: () => Promise<Result>): Promise<Result> {
  running++;
  try {
    return await work();
  } finally {
    running--;
    settling++;
    // A turn later the caller has finished too: selected its results, written its history step, told of it.
    setTimeout(() =>
      pipelines.frontend.afterDelivery(() => {
        settling--;
        beginNext();
      }),
    );
  }
}

function pass<Result>(work: () => Result): Result {
  const wasPassing = isPassing;
  isPassing = true;
  try {
    return work();
  } finally {
    isPassing = wasPassing;
  }
}

/**
 * The door for whatever a person asks for: it is meant for the scene as earlier requests leave it. With nothing ahead
 * the work runs in this very call, else in its turn; it answers undefined when it was left out. What the work calls
 * before its first `await` passes, too. Later it must not come here again: what it is part of may be waited for.
 */
export function inTurn<Result>(work: () => Result): Result | Promise<Awaited<Result> | undefined> {
  if (isPassing || !isAnythingAhead()) return pass(work);
  const begin = async (): Promise<Awaited<Result>> => await pass(work);
  return new Promise((resolve) => {
    waiting.push({ begin: () => resolve(begin()), leaveOut: () => resolve(undefined) });
  });
}

/** Ends when everything has been made that was asked for before. It is never left out. */
export async function whenAtRest(): Promise<void> {
  if (isSceneUnsettled() || (isAnythingWaiting() && !isPassing)) {
    await new Promise<void>((resolve) => waiting.push({ begin: resolve }));
  }
}

/** After a change that was not made, or before a question: what waits was meant for something else. */
export function leaveOutWaiting(): void {
  const leftOut = waiting.filter((one) => one.leaveOut);
  if (leftOut.length === 0) return;
  waiting.splice(0, Number.POSITIVE_INFINITY, ...waiting.filter((one) => !one.leaveOut));
  for (const one of leftOut) one.leaveOut?.();
  warn('messages/longWork/restLeftOut');
}

export interface Line {
  /** Begins when nothing of the line runs or waits any more: in this call, or a turn after the one before. */
  run<Result>(work: () => Promise<Result>): Promise<Result>;
  /** Begins at once, and holds up the next ones as well. */
  join<Result>(work: () => Promise<Result>): Promise<Result>;
  isBusy(): boolean;
  whenFree(): Promise<void>;
}

/**
 * Lets work of one kind go one after the other, however that before it ends. It is for what runs inside of a change, which
 * would wait for itself at the door. What runs in the line must not wait for its end.
 */
export function makeLine(): Line {
  let running = 0;
  const waiting: (() => void)[] = [];
  const isBusy = () => running > 0 || waiting.length > 0;
  const beginNext = () => {
    if (running === 0) waiting.shift()?.();
  };
  const join: Line['join'] = async (work) => {
    running++;
    try {
      return await work();
    } finally {
      running--;
      // A turn later the caller has finished too.
      setTimeout(beginNext);
    }
  };
  const run: Line['run'] = (work) =>
    isBusy() ? new Promise((resolve) => waiting.push(() => resolve(join(work)))) : join(work);
  return { run, join, isBusy, whenFree: () => run(async () => {}) };
}
