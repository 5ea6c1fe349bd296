import type { DesktopRuntime } from '../platform/desktop/contracts';
import type { LoadedConfiguration } from './configuration';
import type { Logger } from './logs/logger';
import type { LogWriter } from './logs/logWriter';
import type { HttpRequests } from './requests/httpRequests';
import type { RuntimeValues } from './runtimeValues';
import type { Settings } from './settings/settings';
import type { ShellHost } from './shellHost';

/** What the parts of the shell share. */
export interface Shell extends LoadedConfiguration {
  host: ShellHost;
  runtime: DesktopRuntime;
  settings: Settings;
  runtimeValues: RuntimeValues;
  log: Logger;
  console: LogWriter;
  http: HttpRequests;
  userAgent: string;
}
