/** The blocking service needs of a long operation only what ends it; callers drive the rest. */
export interface BlockingOperation {
  aborting: boolean;
  requestForOperationAbort(): void;
  markAsCompleted(): void;
  markAsCanceled(reason?: unknown): void;
}

export type NotificationKind = 'info' | 'warning' | 'error' | 'success';
type Unblock = (message?: string, kind?: NotificationKind, after?: () => void) => false | undefined;

/** Keeps the user from the scene while something works on it. */
export interface BlockingService<Operation extends BlockingOperation = BlockingOperation> {
  /** Shows the text and runs the work, which receives `unblock`. Nothing unblocks by itself. */
  block<Result = void>(
    text: string,
    work?: (unblock: Unblock) => Result | Promise<Result>,
  ): Promise<Result | undefined>;
  unblock: Unblock;
  blockForLongOperation(
    text: string,
    cancellable?: boolean,
    totalItems?: number,
    processedCount?: number,
    asPromise?: false,
    showTimeLeft?: boolean,
  ): Operation;
  blockForLongOperation(
    text: string,
    cancellable: boolean | undefined,
    totalItems: number | undefined,
    processedCount: number | undefined,
    asPromise: true,
    showTimeLeft?: boolean,
  ): Promise<Operation>;
  setDisableNewMessages(disabled: boolean): void;
  getBlockState(): boolean;
  isLongOperationInProgress(): boolean;
  tryGetCurrentBlockingOperation(): Operation | undefined;
  blockPanel(panel: Element | string): void;
  unblockPanel(panel: Element | string): void;
}

declare module '../core/services' {
  interface ServiceMap {
    blockingService: BlockingService;
  }
}
