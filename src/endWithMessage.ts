import type { Shell } from './shell';

/** Says why the program cannot go on, and ends it. */
export async function endWithMessage({ log, runtime }: Pick<Shell, 'log' | 'runtime'>, error: unknown): Promise<void> {
  log.error('Corvane could not start:', error);
  const message = error instanceof Error ? error.message : String(error);
  await runtime.dialogs
    .error('Corvane could not start', message)
    .catch((failure: unknown) => log.error('The message could not be shown:', failure));
  await runtime.application.quit();
}
