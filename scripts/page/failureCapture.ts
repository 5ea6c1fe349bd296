/*
 * Records failures from the moment it runs. While the start is in progress they are parsed into a
 * shared list, which the failure screen reads when it takes over startupFailed; later ones go to
 * the log.
 */
import { installEarlyNotices } from '../core/loading/earlyNotices';
import { parseStartupFailure } from './failure/parseFailure';

globalThis.__startupFailures = [];
globalThis.__startupInProgress = true;
globalThis.__parseStartupFailure = parseStartupFailure;
globalThis.startupFailed = (_source, failure) => {
  globalThis.__startupFailures.push(parseStartupFailure(failure));
};

for (const type of ['error', 'unhandledrejection'] as const) {
  addEventListener(type, (event) => {
    if (globalThis.__startupInProgress) {
      // Called through globalThis, so a replaced handler takes effect.
      globalThis.startupFailed(event.target, event);
      return;
    }
    try {
      globalThis.Corvane.Log.error(parseStartupFailure(event));
    } catch {
      // The log is only a help here; the failure itself goes to the reporters.
    }
  });
}

installEarlyNotices();
