import { Services } from '../core/services';
import type { LongOperationState } from '../ui/longOperationState';

/** What running work tells and reads of its progress dialog; it may be that none is open. */
export interface WorkProgress {
  /** The user has cancelled: the work is to return as soon as it can. */
  readonly aborting: boolean;
  /** Begins a stage; with a total, the dialog counts. */
  beginStage(name: string, total?: number): void;
  report(processed: number, total?: number): void;
}

/** Work that keeps the user waiting. */
export interface LongWork<Result> {
  /** What the progress dialog says: a dictionary key, or the text itself. */
  text: string;
  /** True unless told otherwise: the work reads `aborting` of its progress and returns early. */
  cancellable?: boolean;
  /** Above 0, the dialog counts. */
  totalItems?: number;
  /** Milliseconds before the dialog opens, for work that is mostly done by then. It must give way to other events. */
  quietTime?: number;
  run(progress: WorkProgress): Result | Promise<Result>;
  /** Puts back whatever the work may have changed; runs first after a failure or a cancel. */
  restore?(): unknown;
  /** Drops the history step that was opened for the work. */
  dropUndoUsage?(): unknown;
  /** What the user reads when the work failed: a dictionary key or text, with `message` filled in. */
  failureText?: string;
}

/** The dialog gets its first picture before work that may hold the page begins, but is not waited for in vain. */
const PATIENCE_WITH_DIALOG = 500;

const text = (keyOrText: string, scope?: object): string =>
  Services.localizationService.tryResolveTemplateString(keyOrText, scope) || keyOrText;

/** The dialog of one piece of work, open or still to come. */
class WorkDialog implements WorkProgress {
  readonly #work: LongWork<unknown>;
  #operation: LongOperationState | undefined;
  #timer: ReturnType<typeof setTimeout> | undefined;

  constructor(work: LongWork<unknown>) {
    this.#work = work;
  }

  get aborting(): boolean {
    return this.#operation?.aborting ?? false;
  }

  async open(): Promise<void> {
    const { quietTime } = this.#work;
    if (quietTime) {
      this.#timer = setTimeout(() => this.#show(), quietTime);
      return;
    }
    const { callbacks } = this.#show();
    await new Promise<void>((resolve) => {
      callbacks.waitUIReady.add(() => resolve());
      setTimeout(resolve, PATIENCE_WITH_DIALOG);
    });
  }

  beginStage(name: string, total?: number): void {
    if (total) this.#operation?.startFiniteOperation(name, total, this.#operation.cancellable);
    else this.#operation?.updateInfiniteProgress(name);
  }

  report(processed: number, total?: number): void {
    this.#operation?.updateFiniteProgress(processed, total);
  }

  close(isCompleted: boolean): void {
    clearTimeout(this.#timer);
    if (isCompleted) this.#operation?.markAsCompleted();
    else this.#operation?.markAsCanceled();
  }

  #show(): LongOperationState {
    const { cancellable = true, totalItems } = this.#work;
    const blocking = Services.blockingService;
    this.#operation = blocking.blockForLongOperation(
      text(this.#work.text),
      cancellable,
      totalItems,
    ) as LongOperationState;
    return this.#operation;
  }
}

async function putBack({ restore, dropUndoUsage }: LongWork<unknown>): Promise<void> {
  for (const step of [restore, dropUndoUsage]) {
    try {
      await step?.();
    } catch (error) {
      globalThis.reportAppError('Work that failed could not be taken back', error);
    }
  }
}

/**
 * Runs the work behind a progress dialog and settles the dialog whatever happens. A failure rejects with its error after
 * the user was told, a cancel with false; both leave everything as it was before. Inside, `block` of the blocking service
 * does not run its function.
 */
export async function longWork<Result>(work: LongWork<Result>): Promise<Result> {
  const dialog = new WorkDialog(work);
  const notifications = Services.notificationsManager;
  try {
    await dialog.open();
    const result = await work.run(dialog);
    if (dialog.aborting) throw false;
    dialog.close(true);
    return result;
  } catch (error) {
    const isCancel = dialog.aborting || error === false;
    await putBack(work);
    if (!isCancel) globalThis.reportAppError(error);
    dialog.close(false);
    if (isCancel) {
      notifications.info(text('messages/longWork/cancelled'));
      throw false;
    }
    const message = error instanceof Error ? error.message : String(error);
    notifications.error(text(work.failureText ?? 'messages/longWork/failed', { message }), undefined, true);
    throw error;
  }
}
