import type { RequestRules } from '../platform/desktop/contracts';
import type { Configuration } from './configuration';
import { loggableUrl } from './loggableUrl';
import type { Logger } from './logger';
import { EDITOR_URL, serviceOrigins } from './outsideServices';
import type { SecurityRecord } from './securityRecord';
import type { ShellHost } from './shellHost';

/** How every request of the program names it. */
export function generateUserAgentString(host: ShellHost, browserVersion: string, { localDev }: Configuration): string {
  const runtimes = `${browserVersion};Node=${process.versions.node};`;
  const platform = `Platform=${host.platform}/${host.osVersion};Architecture=${host.architecture};`;
  return `Corvane-Desktop/${host.version} (${platform}${runtimes}${localDev ? 'Safe-For-Staging=true;' : ''})`;
}

const LOOPBACK = new Set(['localhost', '127.0.0.1', '[::1]']);

/** The headers that the windows' requests leave with; only our own hosts learn the session. */
export function createRequestRules(options: {
  configuration: Configuration;
  userAgent: string;
  log: Logger;
  findSecurity(): SecurityRecord | null | undefined;
}): RequestRules {
  const { configuration, userAgent, log, findSecurity } = options;
  const origins = serviceOrigins(configuration);

  function mayLearnSession(address: string): boolean {
    if (!URL.canParse(address)) return false;
    const { hostname, origin } = new URL(address);
    return LOOPBACK.has(hostname) || origins.includes(origin);
  }

  return {
    requestHeaders({ url, headers }) {
      const sent = new Map(Object.entries(headers).map(([name, value]) => [name.toLowerCase(), { name, value }]));
      const put = (name: string, value: string) => sent.set(name.toLowerCase(), { name, value });
      if (sent.get('x-request-purpose')?.value === 'sign-in') sent.delete('x-request-purpose');
      else if (!sent.has('x-session-id') && mayLearnSession(url))
        put('x-session-id', findSecurity()?.sessionID ?? 'no-session');
      put('User-Agent', userAgent);
      if (!sent.has('origin')) put('Origin', '*');
      return Object.fromEntries([...sent.values()].map(({ name, value }) => [name, value]));
    },
    replyPatterns: origins.map((origin) => `${origin}/*`),
    replyHeaders: () => ({ 'access-control-allow-origin': EDITOR_URL }),
    finished: ({ method, url, status, statusText }) =>
      log.info('webRequest', `${method} ${loggableUrl(url)} ${status} ${statusText}`),
    failed: ({ method, url, error }) => log.error('webRequest', `${method} ${loggableUrl(url)} ${error}`),
  };
}
