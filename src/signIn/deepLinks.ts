import type { Logger } from '../logs/logger';

const SCHEME = 'corvane:';

/** Hosts of links that only carry start parameters; any other host is the session of a sign-in. */
interface SignInLink {
  desktopSession: string;
  userId: string;
}

/** The first deep link of a command line. One that does not parse is told to the log and passed over. */
export function findDeepLink(args: readonly string[], log: Logger): URL | undefined {
  const text = args.find((argument) => argument.startsWith(`${SCHEME}//`));
  if (text === undefined) return undefined;
  if (URL.canParse(text)) return new URL(text);
  log.error('This start came with a link that cannot be read.');
  return undefined;
}

/** The session and the user that a link carries, unless its host stands for this computer. */
export function readSignInLink(link: URL, localHosts: readonly string[]): SignInLink | undefined {
  if (link.protocol !== SCHEME || !link.host || localHosts.includes(link.host)) return undefined;
  return { desktopSession: link.host, userId: decodePath(link.pathname.replace(/^\//, '')) };
}

function decodePath(path: string): string {
  try {
    return decodeURIComponent(path);
  } catch {
    return path;
  }
}
