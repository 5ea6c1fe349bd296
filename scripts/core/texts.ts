import type { HttpRequestError } from './network/HttpService';
import { Services } from './services';

/** The dictionary's text of a whole key such as "buttons/yes", with the values filled in. */
export function text(key: string, values?: object): string {
  return Services.localizationService.tryResolveTemplateString(key, values);
}

/** Shows that text to the user as a warning. */
export function warn(key: string, values?: object): void {
  Services.notificationsManager.warning(text(key, values));
}

/** What stands before the path of a template that could not be fetched: no words for the user. */
export const TEMPLATE_LOST = 'Template not found: ';

/** Why something failed, in words for the user; a request that failed without a word of the service's gets ours. */
export function reasonOf(error: unknown): string {
  if (!(error instanceof Error)) {
    const reason = String(error ?? '');
    return reason.startsWith(TEMPLATE_LOST) ? text('messages/service/noAnswer') : reason;
  }
  const { isExplained = true, statusCode } = error as Partial<HttpRequestError>;
  if (isExplained) return error.message;
  return statusCode ? text('messages/service/failed', { status: statusCode }) : text('messages/service/noAnswer');
}
