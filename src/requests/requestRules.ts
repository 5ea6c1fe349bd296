import type { HeaderRule, RequestRules } from '../../platform/desktop/contracts';
import type { Configuration } from '../configuration';
import { loggableUrl } from '../logs/loggableUrl';
import type { Logger } from '../logs/logger';
import type { LogWriter } from '../logs/logWriter';
import type { ShellHost } from '../shellHost';
import type { SecurityRecord } from '../signIn/securityRecord';
import { EDITOR_URL, serviceOrigins } from './outsideServices';
import { reportRefusedCertificate } from './refusedCertificates';

/** How every request of the program names it. */
export function generateUserAgentString(host: ShellHost, browserVersion: string, { localDev }: Configuration): string {
  const runtimes = `${browserVersion};Node=${process.versions.node};`;
  const platform = `Platform=${host.platform}/${host.osVersion};Architecture=${host.architecture};`;
  return `Corvane-Desktop/${host.version} (${platform}${runtimes}${localDev ? 'Safe-For-Staging=true;' : ''})`;
}

const LOOPBACK = ['localhost', '127.0.0.1', '[::1]'];

/** The headers that the windows' requests leave with; only our own hosts learn the session. */
export function createRequestRules(options: {
  configuration: Configuration;
  userAgent: string;
  log: Logger;
  console: LogWriter;
  findSecurity(): SecurityRecord | null | undefined;
}): RequestRules {
  const { configuration, userAgent, log, console, findSecurity } = options;
  const services = serviceOrigins(configuration).map((origin) => new URL(origin).hostname);
  return {
    headers: (): HeaderRule[] => [
      { request: { 'User-Agent': userAgent } },
      { hosts: [...LOOPBACK, ...services], request: { 'x-session-id': findSecurity()?.sessionID ?? 'no-session' } },
      { hosts: services, reply: { 'access-control-allow-origin': EDITOR_URL } },
    ],
    missingOrigin: '*',
    finished: ({ method, url, status, statusText }) =>
      log.info('webRequest', `${method} ${loggableUrl(url)} ${status} ${statusText}`),
    failed({ method, url, error }) {
      log.error('webRequest', `${method} ${loggableUrl(url)} ${error}`);
      if (configuration.localDev) void reportRefusedCertificate(console, url, error);
    },
  };
}
