import type { Links } from '../../platform/desktop/contracts';
import { loggableUrl } from '../logs/loggableUrl';
import type { Logger } from '../logs/logger';

/** Hands a web address to the system's browser; true when it was taken. Never rejects. */
export async function safeOpenExternal(
  { links, log }: { links: Links; log: Logger },
  address: string,
): Promise<boolean> {
  const url = URL.canParse(address) ? new URL(address) : undefined;
  if (url?.protocol !== 'http:' && url?.protocol !== 'https:') {
    log.error(`Only web addresses open in the browser, not ${loggableUrl(address)}`);
    return false;
  }
  try {
    await links.open(url.href);
    return true;
  } catch (error) {
    log.error(`Failed to open ${loggableUrl(url.href)} in the browser:`, error);
    return false;
  }
}
