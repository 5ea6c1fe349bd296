import { Services } from '../core/services';
import { reasonOf, text } from '../core/texts';

function describe(error: unknown): string {
  if (error instanceof RangeError) return text('import/tooLarge');
  if (error instanceof DOMException && error.name === 'NotFoundError') return text('import/folder');
  return reasonOf(error);
}

/** Names the file, or the object in it, that could not be brought in. */
export function tellFailedFile(name: string, error: unknown): void {
  globalThis.reportAppWarning(`Import of "${name}" failed`, error);
  const message = text('import/fileFailed', { name, reason: describe(error) });
  Services.notificationsManager.error(message, undefined, true);
}
