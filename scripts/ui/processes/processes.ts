/** Long work done in steps that leave the page responsive, and which can be cancelled between two steps. */
export interface CancelableProcess<Result = unknown> {
  wasCanceled(): boolean;
  tryCancel(reason?: unknown): this;
  wasCompleted(): boolean;
  markCompleted(result?: Result): this;
  wasFailed(): boolean;
  markFailed(error: unknown): this;
  tryGetResult(): unknown;
  getResultPromise(): Promise<Result>;
  run(): this;
  addSettlementCallback(callback: (outcome: unknown) => void): this;
  then<Next>(done: (result: Result) => Next, failed?: (error: unknown) => Next): Promise<Next>;
  catch<Next>(failed: (error: unknown) => Next): Promise<Result | Next>;
}

/** Does a bounded piece of work, then calls exactly one of `next`, `complete` and `cancel`. */
export type ProcessStep<Result = unknown> = (
  next: () => void,
  complete: (result?: Result) => void,
  cancel: (reason?: unknown) => void,
  process: CancelableProcess<Result>,
) => void;

export interface CancelableProcessCancelToken extends Error {
  readonly reason: unknown;
}

export interface ListOptions {
  /** Milliseconds of rest after each item or chunk. */
  pauseDelay?: number;
}

export interface ThreadOptions extends ListOptions {
  /** Items may take as long as they like without a warning. */
  noTimeout?: boolean;
}

export interface CloneOptions {
  preallocate?: boolean;
  chunkSize?: number;
  /** The mapping function is called on each item as its object, without arguments. */
  methodMode?: boolean;
}

export interface RetryOptions {
  maxRetries?: number;
  interval?: number;
  intervalIncrement?: number;
  intervalRandomizer?: number;
  operationId?: string;
  idPrefix?: string;
  operationName?: string;
}

/** A call that is still to come. Cancelling it rejects the promise. */
export interface DelayedCall extends Promise<void> {
  cancel(): void;
  readonly canceled: boolean;
}

export interface ActionTimer {
  readonly id: number;
  readonly isActive: boolean;
  done(): void;
}

export type ChunkCopier<Item, Target> = (
  source: ArrayLike<Item>,
  target: Target[],
  position: number,
  length: number,
  advance: () => void,
  preallocate: boolean,
) => void;

export type LoopBody<Data, Result> = (
  data: Data,
  start: number,
  end: number,
  next: (result?: Result) => void,
  fail: (error: unknown) => void,
) => unknown;

/** The asynchronous half of the code service. */
export interface ProcessOperations {
  readonly CancelableProcess: new <Result = unknown>(
    initializer: (() => unknown) | null | undefined,
    step: ProcessStep<Result>,
  ) => CancelableProcess<Result>;
  readonly CancelableProcessCancelToken: {
    new (reason?: unknown, ...values: unknown[]): CancelableProcessCancelToken;
    (reason?: unknown, ...values: unknown[]): CancelableProcessCancelToken;
  };
  beginCancelableProcess<Result = unknown>(
    step: ProcessStep<Result>,
    initializer?: () => unknown,
  ): CancelableProcess<Result>;
  /** Cancels the work of that kind that still runs for the object. */
  ensureNoActiveProcessOnObject(objectKey?: string, kind?: string): void;
  objectProcessingStarted(
    objectKey: string | undefined,
    kind: string | undefined,
    process: CancelableProcess<never>,
  ): void;
  startAction(name: string): ActionTimer;
  promisifyResult<Value>(value: Value | PromiseLike<Value>): Promise<Value>;
  promisifyApply<Args extends unknown[], Value>(
    call: (...args: Args) => Value,
    receiver: unknown,
    args: Args,
  ): Promise<Awaited<Value>>;
  promisifyCall<Args extends unknown[], Value>(
    call: (...args: Args) => Value,
    receiver: unknown,
    ...args: Args
  ): Promise<Awaited<Value>>;
  promisifyCallAsync<Args extends unknown[], Value>(
    call: (...args: Args) => Value,
    receiver: unknown,
    ...args: Args
  ): Promise<Awaited<Value>>;
  promisifyError(error: unknown): Promise<never>;
  promisifyDelay(milliseconds: number): Promise<void>;
  delay(milliseconds: number): Promise<void>;
  /** A text is a code reference. */
  runLater(target: string | (() => unknown), delay?: number): DelayedCall;
  cancel(handle: DelayedCall | { cancel(): void } | number | null | undefined): void;
  /** Only the last call of a burst runs, once the calls have stopped for the interval. */
  throttleFunction<Args extends unknown[]>(
    call: (...args: Args) => unknown,
    interval?: number,
  ): (...args: Args) => void;
  /** The same, but the call gets its arguments as one list. */
  makeThrottledFunction<Args extends unknown[]>(
    call: (args: Args) => unknown,
    timeout?: number,
  ): (...args: Args) => void;
  processObjectsAsync<Item>(items: readonly Item[], handle: (item: Item) => unknown): Promise<void>;
  performLoopInChunks<Data, Result>(
    data: Data,
    count: number,
    step: number,
    body: LoopBody<Data, Result>,
  ): Promise<Data | Result>;
  cloneDataInChunks<Item, Mapped>(
    items: ArrayLike<Item>,
    map: (item: Item) => Mapped,
    options?: CloneOptions,
  ): Promise<Mapped[]>;
  copyDataInChunks<Item, Target>(
    source: ArrayLike<Item>,
    copier: ChunkCopier<Item, Target>,
    options?: CloneOptions,
  ): Promise<Target[]>;
  /** For files and textures: a fixed number of items is in flight. Never for faces. */
  processListInThreads<Item, Result>(
    items: readonly Item[],
    handle: (item: Item) => Result | PromiseLike<Result>,
    threads: number,
    name: string,
    options?: ThreadOptions,
  ): Promise<Result[]>;
  processListInChunks<Item, Result>(
    items: readonly Item[],
    handle: (item: Item) => Result | PromiseLike<Result>,
    chunkSize?: number,
    name?: string,
    options?: ListOptions,
  ): Promise<Result[]>;
  createRandomOperationId(prefix?: string): string;
  runWithRetry<Result>(operation: () => Result | PromiseLike<Result>, options?: RetryOptions): Promise<Result>;
}
