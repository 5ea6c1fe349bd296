/** One report made before the real reporters exist; they replay the list once they do. */
interface StartupNotice {
  severity: 'error' | 'warning';
  values: unknown[];
  message: string;
}

export type Report = (...values: unknown[]) => void;

declare global {
  var ___startupNotices: StartupNotice[];
  /** Reports a failure to the maker; a queue until the reporter is there. */
  var reportAppError: Report;
  var reportAppWarning: Report;
  /** Diagnostic traces; does nothing unless a developer replaces it. */
  var skipAppLog: Report;
}

function messageOf(values: readonly unknown[]): string {
  if (typeof values[0] === 'string') return values[0];
  for (const value of values) {
    if (typeof value === 'object' && value !== null && 'message' in value && value.message)
      return String(value.message);
  }
  return '';
}

function queueNotice(severity: StartupNotice['severity']): Report {
  return (...values) => globalThis.___startupNotices.push({ severity, values, message: messageOf(values) });
}

/** Defines the early reporters, each only where the page has none yet. */
export function installEarlyNotices(): void {
  globalThis.___startupNotices ??= [];
  globalThis.reportAppError ??= queueNotice('error');
  globalThis.reportAppWarning ??= queueNotice('warning');
  globalThis.skipAppLog ??= () => {};
}
