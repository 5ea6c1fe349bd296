import { openSite } from '../core/desktop';
import { Services } from '../core/services';
import { reasonOf, text } from '../core/texts';
import { changeScene, leaveOutWaiting } from '../core/turns';
import type { LongOperationState } from '../ui/dialogs/longOperationState';
import { showToast } from '../ui/widgets/toasts';
import { estimateTimeLeft } from './timeLeft';

/** What running work tells and reads of its progress dialog; it may be that none is open. */
export interface WorkProgress {
  /** The work was cancelled or stopped: it is to return as soon as it can. */
  readonly aborting: boolean;
  /** The same as an event, for work that waits for a worker and has to end that. */
  readonly signal: AbortSignal;
  /** Begins a stage; with a total, the dialog counts. */
  beginStage(name: string, total?: number): void;
  report(processed: number, total?: number): void;
}

/** Work that keeps the user waiting. Its texts are dictionary keys, or the texts themselves. */
export interface LongWork<Result> {
  /** What the progress dialog says. */
  text: string;
  /** True unless told otherwise: the work reads `aborting` of its progress and returns early. */
  cancellable?: boolean;
  /** A cancel ends the work early, and what was done by then stays. */
  keepsCancelledWork?: boolean;
  /** Stops the work like a cancel, but without a notice: something newer has taken its place. */
  signal?: AbortSignal;
  /** Above 0, the dialog counts. */
  totalItems?: number;
  /** The dialog also says how long the rest will take, for work that may last minutes. */
  showsTimeLeft?: boolean;
  /** Milliseconds before the dialog opens, for work that is mostly done by then. It must give way to other events. */
  quietTime?: number;
  run(progress: WorkProgress): Result | Promise<Result>;
  /** Puts back whatever the work may have changed; runs first after a failure or a cancel. */
  restore?(): unknown;
  /** What the dialog says meanwhile. */
  restoreText?: string;
  /** Drops the history step that was opened for the work. */
  dropUndoUsage?(): unknown;
  /** What the user reads when the work failed, with `message` filled in. */
  failureText?: string;
  cancelText?: string;
  /** Without it, work that went well ends silently. */
  completionText?: string;
  /** Filled into all the texts. */
  values?: object;
}

/** The dialog gets its first picture before work that may hold the page begins, but is not waited for in vain. */
const PATIENCE_WITH_DIALOG = 500;
/** The dialog only raises a flag when the user cancels. */
const CANCEL_WATCH_INTERVAL = 100;
const TYPING_WATCH_INTERVAL = 50;
const TIME_TO_FIND_HELP = 10_000;

const readText = (keyOrText: string, values?: object): string => text(keyOrText, values) || keyOrText;

/** The dialog of one piece of work, open or still to come. */
class WorkDialog implements WorkProgress {
  readonly signal: AbortSignal;
  readonly #work: LongWork<unknown>;
  readonly #cancel = new AbortController();
  #operation: LongOperationState | undefined;
  #shownAt = 0;
  #timer: ReturnType<typeof setTimeout> | undefined;
  #cancelWatch: ReturnType<typeof setInterval> | undefined;

  constructor(work: LongWork<unknown>) {
    this.#work = work;
    this.signal = work.signal ? AbortSignal.any([work.signal, this.#cancel.signal]) : this.#cancel.signal;
  }

  get aborting(): boolean {
    return this.signal.aborted || !!this.#operation?.aborting;
  }

  async open(): Promise<void> {
    const { quietTime } = this.#work;
    if (quietTime) {
      this.#timer = setTimeout(this.#showWhenTyped, quietTime);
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
    const { showsTimeLeft, totalItems = 0 } = this.#work;
    const isKnown = showsTimeLeft && processed > 0;
    const elapsed = performance.now() - this.#shownAt;
    const timeLeft = isKnown ? estimateTimeLeft(elapsed, processed, total ?? totalItems) : undefined;
    this.#operation?.updateFiniteProgress(processed, total, timeLeft);
  }

  close(isCompleted: boolean): void {
    clearTimeout(this.#timer);
    clearInterval(this.#cancelWatch);
    if (isCompleted) {
      this.#operation?.markAsCompleted();
      return;
    }
    this.#cancel.abort();
    this.#operation?.markAsCanceled();
  }

  /** The dialog takes the keys: half a number would count, and the rest of it would be lost. */
  readonly #showWhenTyped = (): void => {
    if (Services.hotKeysService.isTyping()) this.#timer = setTimeout(this.#showWhenTyped, TYPING_WATCH_INTERVAL);
    else this.#show();
  };

  #show(): LongOperationState {
    const { cancellable = true, totalItems, showsTimeLeft, values } = this.#work;
    const name = readText(this.#work.text, values);
    const { blockingService } = Services;
    const operation = blockingService.blockForLongOperation(name, cancellable, totalItems, 0, false, showsTimeLeft);
    this.#operation = operation;
    this.#shownAt = performance.now();
    this.#cancelWatch = setInterval(() => operation.aborting && this.#cancel.abort(), CANCEL_WATCH_INTERVAL);
    return operation;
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

/** A failure that the user can mend: its message stands alone, beside a link to the page that tells how. */
export class MendableFailure extends Error {
  /** Of the web site, such as "~website/help/name". */
  readonly helpPage: string;

  constructor(message: string, helpPage: string, cause: unknown) {
    super(message, { cause });
    this.helpPage = helpPage;
  }
}

export function tellFailure(error: unknown, work: Pick<LongWork<unknown>, 'failureText' | 'values'> = {}): void {
  const { failureText = 'messages/longWork/failed', values } = work;
  if (!(error instanceof MendableFailure)) {
    const message = readText(failureText, { ...values, message: reasonOf(error) });
    Services.notificationsManager.error(message, undefined, true);
    return;
  }
  const open = () => openSite(Services.referencesManager.resolvePrefixedUrl(error.helpPage));
  const help = { label: text('buttons/openHelp'), open };
  showToast({
    kind: 'error',
    title: text('messages/notifications/titles/error'),
    message: error.message,
    timeout: TIME_TO_FIND_HELP,
    help,
  });
}

async function runWork<Result>(work: LongWork<Result>): Promise<Result> {
  const { values, completionText, cancelText = 'messages/longWork/cancelled' } = work;
  const { notificationsManager: notifications } = Services;
  const dialog = new WorkDialog(work);
  try {
    await dialog.open();
    if (dialog.aborting) throw false;
    const result = await work.run(dialog);
    const isKept = work.keepsCancelledWork && !work.signal?.aborted;
    if (dialog.aborting && !isKept) throw false;
    if (dialog.aborting) notifications.error(readText(cancelText, values));
    dialog.close(!dialog.aborting);
    if (completionText) notifications.success(readText(completionText, values));
    return result;
  } catch (error) {
    const isCancel = dialog.aborting || error === false;
    if (work.restoreText) dialog.beginStage(readText(work.restoreText, values));
    await putBack(work);
    if (!isCancel) globalThis.reportAppError(error);
    dialog.close(false);
    // Something newer has taken its place.
    if (isCancel && work.signal?.aborted) throw false;
    if (isCancel) notifications.info(readText(cancelText, values));
    else tellFailure(error, work);
    leaveOutWaiting();
    throw isCancel ? false : error;
  }
}

/**
 * Runs the work behind a progress dialog and settles the dialog whatever happens. A failure rejects with its error after
 * the user was told, a cancel with false; both leave everything as it was before. Inside, `block` of the blocking service
 * does not run its function.
 */
export const longWork = <Result>(work: LongWork<Result>): Promise<Result> => changeScene(() => runWork(work));
