import type { DesktopRuntime } from '../platform/desktop/contracts';
import type { LoadedConfiguration } from './configuration';
import type { HttpRequests } from './httpRequests';
import type { Logger } from './logger';
import type { LogWriter } from './logWriter';
import type { RuntimeValues } from './runtimeValues';
import type { Settings } from './settings';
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
