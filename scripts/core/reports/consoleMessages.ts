/*
 * Reads the arguments of a console call into one message text and a typed description of each
 * value that can be described. readConsoleMessage finds or makes a template, formatText fills it,
 * and describeValue sorts the values by type. Long or deep values are shortened by the brief
 * texts, so that logging a large object stays cheap.
 */
import { isPlainRecord } from '../plainData';
import { briefText, MAX_MEMBERS, toBriefData } from './briefText';

interface ValueDescription {
  valueText: string;
  argType: string;
  [detail: string]: unknown;
}

interface ConsoleMessage {
  /** The caller's own, or one placeholder for each value. */
  template: string;
  message: string;
  values: unknown[];
  descriptions: ValueDescription[];
}

const PLACEHOLDER = /%([sdifoOjc%])/g;

/** Fills "%s", "%d", "%o" and their like; values without a place follow at the end. */
function formatText(template: string, values: readonly unknown[]): string {
  // Counts the values used so far. "%s has %d" with "a", 2.7 and "x" gives "a has 2", and the
  // unused "x" follows: "a has 2 x".
  let next = 0;
  const text = template.replace(PLACEHOLDER, (placeholder, kind: string) => {
    if (kind === '%') return '%';
    // A placeholder without a value stays in the text as written.
    if (next >= values.length) return placeholder;
    const value = values[next++];
    // A style uses up its value but leaves no text; otherwise the later values would move to the
    // wrong places.
    if (kind === 'c') return '';
    if (kind === 'd' || kind === 'i') return String(Math.trunc(Number(value)));
    return kind === 'f' ? String(Number(value)) : briefText(value);
  });
  return [text, ...values.slice(next).map(briefText)].join(' ');
}

function describeError(error: Error): ValueDescription {
  const details = Object.entries(error).filter(([, value]) => value !== undefined && value !== null && value !== '');
  return {
    valueText: error.stack ?? error.message,
    argType: 'error',
    errorType: error.constructor.name,
    errorName: error.name,
    errorMessage: error.message,
    errorDetails: Object.fromEntries(details.map(([name, value]) => [name, briefText(value)])),
  };
}

function describeMembers(members: Iterable<[unknown, unknown]>): string {
  const texts: Record<string, string> = {};
  let count = 0;
  for (const [name, value] of members) {
    // Stops at the member after the fiftieth.
    if (count++ === MAX_MEMBERS) break;
    // Members are written as texts, so { a: 1 } becomes {"a":"1"}. Map keys that read the same,
    // such as 1 and "1", share one entry, and the later wins.
    texts[String(name)] = briefText(value);
  }
  return JSON.stringify(texts);
}

/** Undefined for objects that only their own code could describe. */
function describeValue(value: unknown): ValueDescription | undefined {
  if (value === undefined) return { valueText: 'undefined', argType: 'undefined' };
  if (value === null) return { valueText: 'null', argType: 'null' };
  if (typeof value === 'function') return { valueText: value.name || 'anonymous function', argType: 'function' };
  if (typeof value === 'bigint') return { valueText: String(value), argType: 'bigint' };
  if (typeof value === 'boolean') return { valueText: String(value), boolValue: value, argType: 'boolean' };
  if (typeof value === 'number') {
    // 3 goes under intValue; 2.5 and NaN go under floatValue.
    const number = Number.isInteger(value) ? { intValue: value } : { floatValue: value };
    return { valueText: String(value), ...number, argType: 'number' };
  }
  if (typeof value === 'string') return { valueText: briefText(value), argType: 'string' };
  if (typeof value === 'symbol') {
    return { valueText: `Symbol: ${String(value)} / ${value.description}`, argType: 'symbol' };
  }
  if (value instanceof Date) {
    return { valueText: briefText(value), valueTimestamp: value.getTime(), argType: 'timestamp' };
  }
  if (value instanceof Error) return describeError(value);
  if (Array.isArray(value)) return { valueText: JSON.stringify(toBriefData(value)), argType: 'json', isArray: true };
  if (value instanceof Map) return { valueText: describeMembers(value), argType: 'json', isMap: true };
  if (!isPlainRecord(value)) return undefined;
  // Left out here because readConsoleMessage adds it to the message text.
  const members = Object.entries(value).filter(([name]) => name !== 'message');
  return { valueText: describeMembers(members), argType: 'json', isRawObject: true };
}

/** Reads the arguments of a console call the way the console does. */
export function readConsoleMessage(args: readonly unknown[]): ConsoleMessage {
  // A percent sign directly before a letter makes the first text a template; "100% sure" is an
  // ordinary value.
  const hasTemplate = typeof args[0] === 'string' && /%[a-z]/i.test(args[0]);
  const values = hasTemplate ? args.slice(1) : [...args];
  const template = hasTemplate
    ? String(args[0])
    : values.map((value) => (typeof value === 'string' ? '%s' : '%o')).join(' ');
  // A record's own message is repeated as plain words at the end: { message: 'x' } reads
  // {"message":"x"} x.
  const ownMessages = values.flatMap((value) =>
    isPlainRecord(value) && value['message'] ? [briefText(value['message'])] : [],
  );
  // Values without a description are dropped from the descriptions, so positions there need not
  // match those in the values.
  return {
    template,
    values,
    message: [formatText(template, values), ...ownMessages].join(' '),
    descriptions: values.flatMap((value) => describeValue(value) ?? []),
  };
}
