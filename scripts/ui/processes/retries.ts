import { delay } from '../../core/delay';
import type { RetryOptions } from './processes';

/** Failures that another try can't mend: forbidden and not found. */
const FINAL_STATUS_CODES = new Set<unknown>([403, 404]);

type Failure = Partial<Error> & { codeLocation?: string; statusCode?: unknown; status?: unknown };

export function createRandomOperationId(prefix = ''): string {
  const numbers = crypto.getRandomValues(new Uint32Array(4));
  return prefix + Array.from(numbers, (number) => number.toString(36)).join('');
}

function describeFailure(error: unknown): object {
  const failure = Object(error) as Failure;
  return {
    ...failure,
    name: failure.name,
    message: failure.message,
    stack: failure.stack ?? failure.codeLocation,
    statusCode: failure.statusCode ?? failure.status,
  };
}

export async function runWithRetry<Result>(
  operation: () => Result | PromiseLike<Result>,
  options: RetryOptions = {},
): Promise<Result> {
  const { maxRetries = 5, interval = 50, intervalIncrement = 30, intervalRandomizer = 50 } = options;
  const operationId = options.operationId ?? createRandomOperationId(options.idPrefix);
  const operationName = options.operationName ?? `Operation ${operationId}`;
  const errors: unknown[] = [];
  let wait = 0;
  for (;;) {
    try {
      return await operation();
    } catch (error) {
      globalThis.reportAppError(error);
      if (FINAL_STATUS_CODES.has((error as Failure | undefined)?.statusCode)) throw error;
      errors.push(error);
      if (errors.length >= maxRetries) {
        const reason = (error as Failure | undefined)?.message ?? String(error);
        const message = `Operation ${operationName} (${operationId} failed after ${errors.length} tries: ${reason}`;
        throw Object.assign(new Error(message), {
          failures: errors.map(describeFailure),
          operationId,
          operationName,
        });
      }
    }
    wait += interval + intervalIncrement * errors.length + Math.ceil(Math.random() * intervalRandomizer);
    await delay(wait);
  }
}
