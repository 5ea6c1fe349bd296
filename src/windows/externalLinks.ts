import { loggableUrl } from '../logs/loggableUrl';
import { isTakenByStranger, strangerMessage } from '../requests/strangers';
import type { Shell } from '../shell';

/** Hands a web address to the system's browser; true when it was taken. Never rejects. */
export async function safeOpenExternal(
  { host, log, runtime }: Pick<Shell, 'host' | 'log' | 'runtime'>,
  address: string,
): Promise<boolean> {
  const url = URL.canParse(address) ? new URL(address) : undefined;
  if (url?.protocol !== 'http:' && url?.protocol !== 'https:') {
    log.error(`Only web addresses open in the browser, not ${loggableUrl(address)}`);
    return false;
  }
  try {
    // The browser is signed in, and would tell a stranger so.
    if (await isTakenByStranger(host, url.href)) {
      log.error(`Another account of this computer answers at ${loggableUrl(url.href)}`);
      await runtime.dialogs.error('Corvane', strangerMessage(url.href));
      return false;
    }
    await runtime.links.open(url.href);
    return true;
  } catch (error) {
    log.error(`Failed to open ${loggableUrl(url.href)} in the browser:`, error);
    return false;
  }
}
