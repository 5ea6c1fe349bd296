import { Services } from '../core/services';

const readText = (key: string, scope?: object) =>
  Services.localizationService.tryResolveTemplateString(`import/${key}`, scope);

function describe(error: unknown): string {
  if (error instanceof RangeError) return readText('tooLarge');
  if (error instanceof DOMException && error.name === 'NotFoundError') return readText('folder');
  return error instanceof Error ? error.message : String(error);
}

/** Names the file, or the object in it, that could not be brought in. */
export function tellFailedFile(name: string, error: unknown): void {
  globalThis.skipAppLog(`Import of "${name}" failed`, error);
  const message = readText('fileFailed', { name, reason: describe(error) });
  Services.notificationsManager.error(message, undefined, true);
}
