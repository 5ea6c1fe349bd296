import { toBriefData } from './briefText';

/** The values of one report, joined into one record. */
interface FlattenedValues {
  message: string;
  errorValues: unknown[];
  stack?: string;
  name?: string;
  _errorValues?: unknown;
  [member: string]: unknown;
}

function describeErrorEvent(event: ErrorEvent) {
  const inner: { message?: string; stack?: string; filename?: string } = event.error ?? {};
  return {
    message: event.message || inner.message || 'No message available',
    stack: inner.stack ?? 'No error location data',
    filename: event.filename || inner.filename,
    lineno: event.lineno,
    colno: event.colno,
  };
}

export function flattenValues(values: readonly unknown[]): FlattenedValues {
  const result: FlattenedValues = { message: '', errorValues: [] };
  const addMessage = (text: string) => {
    if (text) result.message = result.message ? `${result.message}\r\n${text}` : text;
  };

  for (const value of values) {
    if (value === undefined || value === null || value === '') continue;
    if (typeof value === 'string') {
      addMessage(value);
      result.errorValues.push(value);
    } else if (value instanceof Error) {
      result.stack = value.stack;
      result.name = value.name;
      addMessage(value.message);
    } else if (value instanceof ErrorEvent) {
      const described = describeErrorEvent(value);
      result.errorValues.push(described);
      addMessage(described.message);
    } else if (Array.isArray(value)) {
      const inner = flattenValues(value);
      addMessage(inner.message);
      result.errorValues.push(...inner.errorValues);
    } else if (typeof value === 'object') {
      takeMembers(value);
    } else {
      result.errorValues.push(toBriefData(value));
    }
  }
  return result;

  function takeMembers(record: object): void {
    const brief = toBriefData(record);
    if (typeof brief !== 'object' || brief === null) {
      result.errorValues.push(brief);
      return;
    }
    const { message, errorValues, ...members } = brief as Record<string, unknown>;
    if (message) addMessage(String(message));
    if (errorValues !== undefined) result._errorValues = errorValues;
    Object.assign(result, members);
  }
}
