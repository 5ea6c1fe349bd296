/**
 * Turns whatever was thrown, rejected or reported into one StartupFailureRecord that can be
 * listed, logged or sent. parseStartupFailure lets parseContent choose a branch by the kind of
 * value, then adds whether the start was still running. Events take the longest path: their error
 * or rejection reason is described first, then facts about a script element are laid over it, and
 * the headline message is chosen last from what was found.
 */
type Details = Record<string, unknown>;

/** One failure of the start, as reports carry it. */
export interface StartupFailureRecord {
  /**
   * Always filled by the parser, if only with a general sentence; the other details depend on the
   * kind of failure.
   */
  message: string;
  errorReportedBy: 'startup-failure' | 'post-startup-failure';
  failureTime?: string;
  errorDetails?: Details;
  [detail: string]: unknown;
}

/**
 * An object made with Object.create(null) has no constructor and an anonymous class has an empty
 * name; both get the fallback.
 */
const classOf = (value: object, instead: string) => value.constructor?.name || instead;

function describeThrown(thrown: unknown, unknownType: string): Details {
  const error = thrown as { message?: string; stack?: string };
  const errorType = classOf(thrown as object, unknownType);
  // The spread copies only own enumerable properties. An Error's message and stack are normally
  // not among them, so they are taken by name, while extras such as a failuresList assigned to the
  // error arrive through properties.
  return { message: error.message ?? '', stack: error.stack, errorType, properties: { ...(thrown as object) } };
}

function describeScriptFailure({ type }: Event, errorType: unknown): Details {
  // Tested first, since a script that can't be compiled did arrive and must not be counted as a
  // loading failure.
  if (errorType === 'SyntaxError')
    return { isScriptCompilationError: true, scriptErrorCode: 'script_compilation_error' };
  if (type === 'unhandledrejection') {
    return { isScriptExecutionError: true, scriptErrorCode: 'script_execution_failed', isAsyncError: true };
  }
  return { isScriptLoadingError: true, scriptErrorCode: 'script_loading_failed' };
}

function describeEventDetails(error: unknown, reason: unknown): Details {
  if (error) {
    const details = describeThrown(error, 'Unknown error type');
    // An error with an empty message ends up as "Error Event: no message available".
    details['message'] ||= `Error Event: ${(error as Error).message || 'no message available'}`;
    const isSyntaxError = details['errorType'] === 'SyntaxError';
    return isSyntaxError ? { ...details, scriptErrorCode: 'syntax_error', isScriptCompilationError: true } : details;
  }
  if (typeof reason === 'object' && reason !== null) return describeThrown(reason, 'Unknown error type');
  return { message: 'no error details provided' };
}

function describeElement(element: Element): Details {
  // Attributes without a value, such as a bare async, are left out.
  const attributes = [...element.attributes].filter(({ value }) => value !== '');
  return {
    tagName: element.tagName,
    attributes: Object.fromEntries(attributes.map(({ name, value }) => [name, value])),
  };
}

function parseEvent(event: Event): Omit<StartupFailureRecord, 'errorReportedBy'> {
  // The cast only lets the fields be read: an event that lacks one gives undefined.
  const { error, reason, message, filename, lineno, colno } = event as Partial<ErrorEvent & PromiseRejectionEvent>;
  const errorDetails = describeEventDetails(error, reason);
  const target = event.target instanceof Element ? event.target : undefined;
  // A plain error event on a script element carries no error, so its details start as "no error
  // details provided" and gain script_loading_failed here.
  if (target?.tagName === 'SCRIPT')
    Object.assign(errorDetails, describeScriptFailure(event, errorDetails['errorType']));
  return {
    failureTime: new Date().toISOString(),
    eventType: event.type,
    message: error?.message || reason?.message || message || String(errorDetails['message'] ?? ''),
    errorDescription: message,
    fileName: filename,
    lineno,
    colno,
    errorDetails,
    ...(target && { target: describeElement(target) }),
  };
}

function parseContent(failure: unknown): Omit<StartupFailureRecord, 'errorReportedBy'> {
  if (failure instanceof Event) return parseEvent(failure);
  if (failure instanceof Error) {
    return {
      failureTime: new Date().toISOString(),
      message: failure.message,
      stack: failure.stack,
      errorClass: failure.constructor?.name ?? '',
      errorDetails: describeThrown(failure, 'Error of unknown type'),
    };
  }
  if (typeof failure === 'string' && failure) {
    return { message: failure, errorDetails: { errorType: 'string', message: failure } };
  }
  // Only these three count as no details; 0 and false go on to the branch below.
  if (failure === undefined || failure === null || failure === '') {
    return { message: 'No technical details available' };
  }
  // Object() wraps primitives so that they can be described like objects: 42 gives the objectType
  // Number, an empty message and no properties.
  const objectType = classOf(Object(failure), 'Object');
  const { message, stack, properties } = describeThrown(Object(failure), objectType);
  return {
    message: 'Non-standard error report',
    errorDetails: { errorType: 'object', objectType, message, stack, properties },
  };
}

export function parseStartupFailure(failure: unknown): StartupFailureRecord {
  // Read when the failure is parsed, so a record must be made at once to be sorted correctly.
  const errorReportedBy = globalThis.__startupInProgress ? 'startup-failure' : 'post-startup-failure';
  return { ...parseContent(failure), errorReportedBy } as StartupFailureRecord;
}
