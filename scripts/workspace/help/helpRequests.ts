import type { AuthSource } from '../../core/network/HttpService';
import { Services } from '../../core/services';
import { reasonOf, text } from '../../core/texts';

/** An answer that comes sooner shows no progress. */
const SHORT_WAIT = 300;

/** A failure is told to the user, and answers nothing. */
export async function askHelpService(
  path: string,
  query: Readonly<Record<string, string | number>>,
  auth?: AuthSource,
): Promise<unknown> {
  const { HttpService, blockingService, notificationsManager, referencesManager } = Services;
  const parameters = Object.entries(query).map(([name, value]) => `${name}=${encodeURIComponent(value)}`);
  const address = [referencesManager.resolvePrefixedUrl(`~api/${path}`), parameters.join('&')]
    .filter(Boolean)
    .join('?');
  let isBlocking = false;
  const blocking = setTimeout(() => {
    isBlocking = true;
    void blockingService.block(text('helpCenter/asking'));
  }, SHORT_WAIT);
  try {
    return await HttpService.getJSON(address, auth && { auth });
  } catch (error) {
    notificationsManager.error(reasonOf(error));
    return undefined;
  } finally {
    clearTimeout(blocking);
    if (isBlocking) blockingService.unblock();
  }
}
