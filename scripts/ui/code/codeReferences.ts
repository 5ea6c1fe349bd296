/*
 * Turns references to code, given as text, records, lists or functions, into callables.
 * resolveFunction picks the case; texts and records go through a cache, so services are looked up
 * and expressions compiled once per reference and default service. Texts joined by semicolons and
 * lists lead back into resolveFunction for their pieces and run as a sequence. What cannot be
 * resolved throws at this point, before anything is called.
 */
import { isCallable } from '../../core/namespace';
import { type ServiceName, Services } from '../../core/services';
import type { CodeReference, CodeReferenceRecord, ResolvedReference } from './codeService';

const EXPLANATION =
  '. A string of forms "serviceName/methodName", "for service1, serviceN do service1.useNValue(serviceN.getValue(), 1, true, "some string")", "with service do method1(1, true, "some string")" is expected or object with properties like service and method or handler and action. Object form support supplying scalar arguments to method: ';

export class InvalidCodeReferenceError extends Error {
  readonly definition: string;

  constructor(reference: unknown) {
    const definition = describe(reference);
    super(`Invalid text generation method reference ${definition}${EXPLANATION}`);
    this.name = 'InvalidCodeReferenceError';
    this.definition = definition;
  }
}

function describe(reference: unknown): string {
  // Objects are written as JSON, as String would show a record only as "[object Object]".
  return typeof reference === 'object' && reference !== null ? JSON.stringify(reference) : String(reference);
}

type Run = (...args: unknown[]) => unknown;

/**
 * Three keys share one answer: true, "true" and "always" lead to the same function, and likewise
 * false, "false" and "never".
 */
const CONSTANT_WORDS = new Map<unknown, () => boolean>(
  [true, false].flatMap((value) => {
    const answer = () => value;
    return [value, String(value), value ? 'always' : 'never'].map((word) => [word, answer] as const);
  }),
);

/** "true", "always", "false", "never" and the booleans, which are the same wherever code is named. */
export function findConstant(reference: unknown): (() => boolean) | undefined {
  // The match is exact, so surrounding blanks must be trimmed by the caller.
  return CONSTANT_WORDS.get(reference);
}

/** The same text means another call on another default service. */
const resolved = new Map<string, Map<string, ResolvedReference>>();

/**
 * make runs only when the key is not known yet. If it throws, nothing is stored and the next call
 * tries again. The definition is set on the function itself, so make has to answer a new function,
 * not a shared one.
 */
function remember(defaultService: string, key: string, definition: string, make: () => Run): ResolvedReference {
  let known = resolved.get(defaultService);
  if (!known) {
    known = new Map();
    resolved.set(defaultService, known);
  }
  let callable = known.get(key);
  if (!callable) {
    callable = Object.assign(make(), { definition });
    known.set(key, callable);
  }
  return callable;
}

export function resolveFunction(reference: CodeReference, defaultService = 'uiContext'): ResolvedReference {
  // Constants come before the test for empty references, because false is a valid reference while
  // "" and null are refused.
  const constant = findConstant(typeof reference === 'string' ? reference.trim() : reference);
  if (constant) return constant;
  if (!reference) throw new InvalidCodeReferenceError(reference);
  // A function is handed back as it is, without a definition and without a place in the cache.
  if (isCallable(reference)) return reference as unknown as ResolvedReference;
  if (typeof reference === 'string') {
    const text = reference.trim();
    return remember(defaultService, text, text, () => resolveText(text, defaultService));
  }
  if (Array.isArray(reference)) return resolveList(reference, defaultService);
  if (typeof reference !== 'object') throw new InvalidCodeReferenceError(reference);
  // The JSON text is the key, so equal records share a callable if their properties stand in the
  // same order. A record names its own service, hence the empty default service.
  const definition = JSON.stringify(reference);
  return remember('', definition, definition, () => resolveRecord(reference as CodeReferenceRecord, reference));
}

/** A list with functions in it has no text of its own, so it is resolved each time. */
function resolveList(items: readonly CodeReference[], defaultService: string): ResolvedReference {
  const make = () => sequence(items.map((item) => resolveFunction(item, defaultService)));
  const definition = items.map(describe).join(',');
  if (items.some(holdsFunction)) return Object.assign(make(), { definition });
  return remember(defaultService, JSON.stringify(items), definition, make);
}

/**
 * Looks into nested lists too, since one function at any depth is lost in the JSON text that would
 * be the key.
 */
function holdsFunction(item: CodeReference): boolean {
  return Array.isArray(item) ? item.some(holdsFunction) : isCallable(item);
}

/**
 * Each step gets the same arguments and the last answer counts. No steps give undefined, and a
 * step that throws stops the rest.
 */
function sequence(steps: readonly Run[]): Run {
  return (...args) => {
    let answer: unknown;
    for (const step of steps) answer = step(...args);
    return answer;
  };
}

function resolveText(text: string, defaultService: string): Run {
  if (text.includes(';')) {
    const pieces = text.split(/;+/).map((piece) => piece.trim());
    // Pieces are resolved like any reference, so each may have its own form or be a constant word.
    return sequence(pieces.filter(Boolean).map((piece) => resolveFunction(piece, defaultService)));
  }
  // "with " takes five characters, so " do " at 6 or later leaves at least one for the service: in
  // "with a do b" it stands at 6. The "for" form below counts the same way from four characters.
  if (text.startsWith('with ') && text.indexOf(' do ') >= 6) {
    const [service, expression] = splitInTwo(text.slice(5), ' do ', text);
    return evaluateOn(service, expression);
  }
  if (text.startsWith('for ') && text.indexOf(' do ') >= 5) {
    const [names, expression] = splitInTwo(text.slice(4), ' do ', text);
    return evaluateFor(names.split(/[\s,;]+/).filter(Boolean), expression);
  }
  // Without a slash, or with one at the very start, the text is an expression on the default
  // service.
  if (text.indexOf('/') <= 0) return evaluateOn(defaultService, text);
  const [service, method] = splitInTwo(text, '/', text);
  return resolveRecord({ service, method }, text);
}

function splitInTwo(text: string, separator: string, reference: string): [string, string] {
  const [first, second, ...more] = text.split(separator);
  // The separator must occur exactly once; "a do b do c" gives three pieces and is refused.
  if (first === undefined || second === undefined || more.length > 0) throw new InvalidCodeReferenceError(reference);
  return [first.trim(), second.trim()];
}

/** Names in configuration are only known at run time. */
const fetchService = (name: string): unknown => Services.getService(name as ServiceName);

function evaluateOn(serviceName: string, text: string): Run {
  const service = fetchService(serviceName);
  const evaluate = Services.Expressions.compile(text);
  // Only the first argument reaches the expression, as its second set of values.
  return (values) => {
    try {
      return evaluate(service, values);
    } catch (error) {
      globalThis.reportAppError(`Error happened during execution of ${text}`, error);
      return undefined;
    }
  };
}

function evaluateFor(names: readonly string[], text: string): Run {
  // Each service stands under its own name, so the expression writes "other.undoCount" and not
  // just "undoCount".
  const scope = Object.fromEntries(names.map((name) => [name, fetchService(name)]));
  const evaluate = Services.Expressions.compile(text);
  return (values) => evaluate(scope, values);
}

function resolveRecord(record: CodeReferenceRecord, reference: unknown): Run {
  // The first name that is present wins: service before handler, then method before action before
  // operation.
  const serviceName = record.service ?? record.handler;
  const methodName = record.method ?? record.action ?? record.operation;
  const leading = record.args ?? record.arguments ?? [];
  if (!serviceName || !methodName) throw new InvalidCodeReferenceError(reference);
  if (!Array.isArray(leading)) throw new Error('arguments list must be an array');
  if (!Services.exists(serviceName)) throw new Error(`Unknown service: ${serviceName}`);
  const service = fetchService(serviceName) as object;
  const method: unknown = Reflect.get(service, methodName);
  if (!isCallable(method)) throw new InvalidCodeReferenceError(reference);
  // The method is looked up once, so one put on the service later is not seen. It runs with the
  // service as this, and args [1, 2] called with 3 pass 1, 2, 3.
  return (...args) => Reflect.apply(method, service, [...leading, ...args]);
}
