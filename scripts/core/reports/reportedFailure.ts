import { briefText, toBriefData } from './briefText';

/** What is known of one caught failure, as plain data. */
interface ReportedFailure {
  message: string;
  nullOrUndefined?: true;
  colno?: number;
  lineno?: number;
  fileUrl?: string;
  error?: string;
  codeLocation?: string;
  reason?: Record<string, unknown>;
  [detail: string]: unknown;
}

function describeEvent(event: ErrorEvent): ReportedFailure {
  const { message, colno = 0, lineno = 0, filename } = event;
  const inner: unknown = event.error;
  const innerMessage = inner instanceof Error ? inner.message : inner;
  const error = inner ? JSON.stringify({ message: briefText(innerMessage) }) : '{}';
  const codeLocation = inner instanceof Error ? inner.stack : undefined;
  return { message, colno, lineno, fileUrl: filename, error, codeLocation, reason: {} };
}

export function describeFailure(failure: unknown): ReportedFailure {
  if (failure === undefined || failure === null || failure === '') return { message: '', nullOrUndefined: true };
  if (failure instanceof ErrorEvent) return describeEvent(failure);
  if (typeof failure !== 'object') return { message: String(failure) };
  const { message, stack, codeLocation } = failure as { message?: unknown; stack?: string; codeLocation?: string };
  const described: ReportedFailure = {
    message: message ? String(message) : briefText(failure),
    codeLocation: stack ?? codeLocation,
  };
  for (const [name, value] of Object.entries(failure)) {
    const brief = toBriefData(value);
    if (!Object.hasOwn(described, name)) described[name] = brief;
    else described.reason = { ...described.reason, [name]: brief };
  }
  return described;
}
