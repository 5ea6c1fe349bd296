import { loggableUrl } from '../logs/loggableUrl';
import { isTakenByStranger, strangerMessage, takenMessage } from '../requests/strangers';
import { isOurPort } from '../servers/localServer';
import type { Shell } from '../shell';

async function findObstacle(host: Shell['host'], { href, hostname, origin, port }: URL): Promise<string | undefined> {
  // The browser is signed in, and would tell a stranger so.
  if (await isTakenByStranger(host, href)) return strangerMessage(href);
  if (hostname !== 'localhost' || !isOurPort(Number(port))) return undefined;
  // Our services run as long as this program, unless they could not have their port.
  return host.fetch(origin).then(
    () => undefined,
    () => takenMessage(port),
  );
}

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
    const obstacle = await findObstacle(host, url);
    if (obstacle) {
      log.error(obstacle);
      await runtime.dialogs.error('Corvane', obstacle);
      return false;
    }
    await runtime.links.open(url.href);
    return true;
  } catch (error) {
    log.error(`Failed to open ${loggableUrl(url.href)} in the browser:`, error);
    return false;
  }
}
