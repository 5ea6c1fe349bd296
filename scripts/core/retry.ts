import { delay } from './delay';

export interface RetryOptions {
  maxRetries?: number;
  backOffInterval?: number;
  /** Called before each new attempt. */
  onRetry?: () => void;
}

const fatal = new WeakSet<Error>();

/** Marks a failure that trying again cannot mend. */
export function markFatal(failure: unknown): Error {
  const message = (failure as { message?: string } | null)?.message;
  const error = failure instanceof Error ? failure : new Error(message || 'Fatal retry failure', { cause: failure });
  fatal.add(error);
  return error;
}

const isFatal = (failure: unknown) => failure instanceof Error && fatal.has(failure);

const FULL_DISK = new Set(['QuotaExceededError', 'NS_ERROR_FILE_NO_DEVICE_SPACE']);

export const isDiskFull = (failure: unknown) => failure instanceof Error && FULL_DISK.has(failure.name);

/** Repeats an operation until it succeeds, fails for good, or was tried too often. */
export async function retry<Result>(
  operation: () => Promise<Result>,
  { maxRetries = 1000, backOffInterval = 375, onRetry }: RetryOptions = {},
): Promise<Result> {
  for (let retries = 0; ; retries++) {
    try {
      return await operation();
    } catch (failure) {
      if (isFatal(failure)) throw failure;
      if (retries >= maxRetries || isDiskFull(failure)) throw markFatal(failure);
    }
    await delay(backOffInterval);
    onRetry?.();
  }
}
