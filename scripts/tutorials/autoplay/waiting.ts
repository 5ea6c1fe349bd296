import { delay } from '../../core/delay';

const POLL = 25;

/** Answers whether the condition came true within the time, which is in milliseconds. */
export async function waitUntil(isTrue: () => unknown, patience: number): Promise<boolean> {
  for (let waited = 0; waited < patience && !isTrue(); waited += POLL) await delay(POLL);
  return Boolean(isTrue());
}
