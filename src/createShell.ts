/*
 * Assembles the shell, the one object through which the rest of the program reaches settings,
 * requests and logs. The order matters: fetch is wrapped first, and the settings and the user
 * agent exist before the requests that use them.
 */
import type { DesktopRuntime } from '../platform/desktop/contracts';
import type { LoadedConfiguration } from './configuration';
import type { Logger } from './logs/logger';
import { LogWriter } from './logs/logWriter';
import { createHttpRequests } from './requests/httpRequests';
import { watchCertificates } from './requests/refusedCertificates';
import { generateUserAgentString } from './requests/requestRules';
import { refuseStrangers } from './requests/strangers';
import { createRuntimeValues } from './runtimeValues';
import { createSealer, type SecretStore } from './settings/secretKey';
import { openSettings } from './settings/settings';
import type { Shell } from './shell';
import type { ShellHost } from './shellHost';

interface ShellParts extends LoadedConfiguration {
  host: ShellHost;
  runtime: DesktopRuntime;
  log: Logger;
  secrets: SecretStore;
}

/**
 * `secrets` is split off so that it serves the sealer alone and does not become part of the
 * returned shell.
 */
export function createShell({ secrets, ...parts }: ShellParts): Shell {
  const { configuration, log, runtime } = parts;
  const console = new LogWriter({ isEnabled: configuration.localDev, now: parts.host.now });
  const ownFetch = refuseStrangers(parts.host);
  const host = { ...parts.host, fetch: configuration.localDev ? watchCertificates(ownFetch, console) : ownFetch };
  const settings = openSettings(host.userDataFolder, createSealer(secrets, host.userDataFolder), log);
  const userAgent = generateUserAgentString(host, runtime.application.browserVersion, configuration);
  // A function rather than a value, because the stored record is replaced after `http` has been
  // created.
  const findSecurity = () => settings('pageContextSecurity').get();
  const http = createHttpRequests({ fetch: host.fetch, userAgent, console, findSecurity });
  // `host` must follow the spread, or the unwrapped fetch from `parts` would take its place.
  return { ...parts, host, console, settings, userAgent, http, runtimeValues: createRuntimeValues() };
}
