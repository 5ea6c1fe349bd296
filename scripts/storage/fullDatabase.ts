import { Services } from '../core/services';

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
