import { isDiskFull } from '../../core/retry';
import { Services } from '../../core/services';
import { text } from '../../core/texts';
import { statusOf } from '../cloud/cloudStorageService';

let hasWarned = false;

/** Changes that no save takes may then be in this window only. */
export const wasDatabaseFull = (): boolean => hasWarned;

/** Unsaved changes and undo steps share the browser database, and the user hears only once that it takes no more. */
export function warnOfFullDatabase(): void {
  if (hasWarned) return;
  hasWarned = true;
  const text = Services.localizationService.tryResolveTemplateString('messages/storage/bufferIsFull', {});
  Services.notificationsManager.warning(text, 15_000);
}

const INSUFFICIENT_STORAGE = 507;

/** Of all that a failed operation may have had, this is the cause that the user can mend. */
export function tellIfDiskIsFull(error: unknown): void {
  if (!isDiskFull(error) && statusOf(error) !== INSUFFICIENT_STORAGE) return;
  Services.notificationsManager.error(text('messages/storage/noSpace'), 10_000, true);
}
