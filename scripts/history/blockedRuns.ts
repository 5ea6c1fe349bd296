import { Services } from '../core/services';
import { changeScene, leaveOutWaiting } from '../core/turns';

/** Most steps are done before a dialog could open; opening one for each would swallow the next key. */
const QUIET_TIME = 150;

let runs = 0;
let timer: ReturnType<typeof setTimeout> | undefined;
let isDialogOpen = false;

function openDialog(message: string): void {
  const blocking = Services.blockingService;
  blocking.setDisableNewMessages(false);
  isDialogOpen = true;
  blocking.block(message).catch(globalThis.reportAppError);
  blocking.setDisableNewMessages(true);
}

function finish(): void {
  if (--runs > 0) return;
  clearTimeout(timer);
  const blocking = Services.blockingService;
  blocking.setDisableNewMessages(false);
  if (isDialogOpen) blocking.unblock();
  else Services.viewportService.setPauseAnimationFrame(false);
  isDialogOpen = false;
}

/**
 * Runs steps of the history behind a progress dialog that opens when they take longer, and that nothing that happens
 * inside can close. Rejects as the run does; the user is told unless there was nothing to do.
 */
export async function runBlocked<Result>(
  message: string,
  failure: string,
  run: () => Promise<Result>,
): Promise<Result> {
  if (runs++ === 0) {
    Services.blockingService.setDisableNewMessages(true);
    // Half a step is not to be seen, and drawing would take the time from it.
    Services.viewportService.setPauseAnimationFrame(true);
    timer = setTimeout(() => openDialog(message), QUIET_TIME);
  }
  try {
    return await changeScene(run);
  } catch (error) {
    if (error !== null) {
      Services.notificationsManager.error(failure, undefined, true);
      leaveOutWaiting();
    }
    throw error;
  } finally {
    finish();
  }
}
