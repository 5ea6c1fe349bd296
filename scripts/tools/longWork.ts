import type { LongOperationState } from '../ui/longOperationState';

/** Work that keeps the user waiting. */
export interface LongWork<Result> {
  /** What the progress dialog says: a dictionary key, or the text itself. */
  text: string;
  /** True unless told otherwise: the work reads `aborting` of its progress and returns early. */
  cancellable?: boolean;
  /** Above 0, the dialog counts. */
  totalItems?: number;
  run(progress: LongOperationState): Result | Promise<Result>;
  /** Puts back whatever the work may have changed; runs first after a failure or a cancel. */
  restore?(): unknown;
  /** Drops the history step that was opened for the work. */
  dropUndoUsage?(): unknown;
  /** What the user reads when the work failed: a dictionary key or text, with `message` filled in. */
  failureText?: string;
}

/**
 * Runs the work behind a progress dialog and settles the dialog whatever happens. A failure rejects with its error after
 * the user was told, a cancel with false; both leave everything as it was before.
 */
export type RunLongWork = <Result>(work: LongWork<Result>) => Promise<Result>;
