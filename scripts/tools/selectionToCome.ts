import { Services } from '../core/services';
import { isAnythingAhead, whenAtRest } from '../core/turns';

/**
 * An undo selects nothing for a moment. What is typed then waits for its end, so fields keep what they show until then: the
 * function that this makes answers whether they do, and has them refreshed in time.
 */
export function makeSelectionWait(refresh: () => void): () => boolean {
  let isAwaited = false;
  const refreshAtRest = async () => {
    isAwaited = true;
    await whenAtRest();
    isAwaited = false;
    refresh();
  };
  return () => {
    if (Services.threejsService.isObjectSelected() || !isAnythingAhead()) return false;
    if (!isAwaited) void refreshAtRest();
    return true;
  };
}
