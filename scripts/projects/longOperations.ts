import { Services } from '../core/services';
import type { LongOperationState } from '../ui/dialogs/longOperationState';

export function waitForStart(): Promise<void> {
  const operation = Services.dialogsHelper.getApplicationStartupOperation();
  if (!operation.alive) return Promise.resolve();
  return new Promise((resolve) => operation.callbacks.settled.add(() => resolve()));
}

/** A long operation whose progress dialog is on the screen. */
export function startLongOperation(name: string, cancellable = false): Promise<LongOperationState> {
  const operation = Services.blockingService.blockForLongOperation(name, cancellable, 0, 0) as LongOperationState;
  return new Promise((resolve) => operation.callbacks.waitUIReady.add(() => resolve(operation)));
}
