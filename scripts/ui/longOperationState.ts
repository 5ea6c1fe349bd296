import type { Delegate } from '../core/delegate';

export type OperationNotification =
  'processStarted' | 'newStage' | 'progressUpdate' | 'processCompleted' | 'processCanceled' | 'settingsUpdate';

export type OperationRefresh = (state: LongOperationState, type: OperationNotification) => void;

/**
 * Long work as its progress dialog sees it. The user's cancel only raises `aborting`: the working code reads it and
 * then marks the operation cancelled, which closes the dialog.
 */
export interface LongOperationState {
  operationName: string;
  cancellable: boolean;
  aborting: boolean;
  canceled: boolean;
  completed: boolean;
  isFinite: boolean;
  alive: boolean;
  readonly progress: { totalItems: number; processedCount: number; timeLeft: string };
  readonly callbacks: {
    readonly completed: Delegate<[state: LongOperationState]>;
    readonly canceled: Delegate<[reason: unknown]>;
    readonly settled: Delegate<[stateOrReason: unknown]>;
    readonly waitUIReady: Delegate<[]>;
  };
  readonly skipOptions: {
    enabled: boolean;
    callback: (() => void) | undefined;
    skippingNow: boolean;
    buttonText: string;
  };
  /** Begins a counted stage. */
  startFiniteOperation(name?: string, total?: number, cancellable?: boolean): this;
  updateFiniteProgress(processed?: number, total?: number, timeLeft?: string | null): this;
  addFiniteProgress(step?: number): this;
  /** Begins or renames a stage of unknown length. */
  updateInfiniteProgress(name?: string): this;
  allowCancelling(silent?: boolean): this;
  preventCancelling(silent?: boolean): this;
  enableSkip(callback: () => void, buttonText?: string): this;
  disableSkip(): this;
  tryInitiateSkip(): void;
  requestForOperationAbort(): void;
  /** The message is shown as a note for a moment. */
  markAsCompleted(message?: string): this;
  /** A text is shown as an error. */
  markAsCanceled(reason?: unknown): this;
  attachCallbackForUIRefresh(callback: OperationRefresh): void;
  refreshUI(type: OperationNotification): this;
  /** True for completed, false for cancelled. */
  asBooleanPromise(): Promise<boolean>;
  /** Rejects with the reason of a cancellation, or with false. */
  asPromise(): Promise<true>;
}
