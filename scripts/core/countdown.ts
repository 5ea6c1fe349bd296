/*
 * Waits in quarter-second ticks, so that a press on the dialog's button is noticed soon, and
 * rewrites the dialog's text as it goes.
 */
import type { LongOperationState } from '../ui/dialogs/longOperationState';
import { delay } from './delay';

const STEPS = 10;
const STEP_INTERVAL = 1000;
const TICKS_PER_STEP = 4;

type SkippableOperation = Pick<LongOperationState, 'enableSkip' | 'disableSkip' | 'updateInfiniteProgress'>;

/** Counts ten seconds down on the progress dialog; false when the user pressed the button before the end. */
export async function countDown(operation: SkippableOperation, template: string, buttonText: string): Promise<boolean> {
  let stopped = false;
  let stepsLeft = STEPS;
  const showStep = () => operation.updateInfiniteProgress(template.replace('{count}', String(stepsLeft)));
  operation.enableSkip(() => {
    stopped = true;
  }, buttonText);
  try {
    for (let tick = 1; !stopped; tick++) {
      // Counted before the tick's own wait: tick 4 turns 10 into 9 after three waits, and tick 40
      // reaches 0 after 39.
      if (tick % TICKS_PER_STEP === 0) stepsLeft--;
      if (stepsLeft === 0) return true;
      showStep();
      await delay(STEP_INTERVAL / TICKS_PER_STEP);
    }
    return false;
  } finally {
    // Runs after a failure too, so the button does not outlive the countdown.
    operation.disableSkip();
  }
}
