/*
 * Turns failures, warnings and feedback into JSON reports and posts them to the address in a page
 * meta. installBugReports puts the reporters on the global object and the root and listens for
 * uncaught failures; reportError and reportWarning log first, then go through report to
 * sendReport, which adds trace, user and context. They share isLocalRun, which keeps reports at
 * the console, and the map of context callbacks. contactUs posts its form by itself and, unlike
 * the reports, passes a failure on to its caller.
 */
import { hideTokens } from '../network/hideTokens';
import { Corvane } from '../root';
import { Services } from '../services';
import { createLocalLog } from './inPageLog';
import { describeFailure } from './reportedFailure';
import { flattenValues } from './reportedValues';

interface FeedbackRecord {
  message: string;
  severity?: string;
  type?: string;
  context?: string;
}

interface ContactUsForm {
  subject?: string;
  message?: string;
  firstName?: string;
  lastName?: string;
  email?: string;
}

export interface Feedback {
  sendFeedback(feedback: FeedbackRecord): void;
  reportAppError(...values: unknown[]): void;
  reportAppWarning(...values: unknown[]): void;
  /** Adds a text to the context of every automatic report. */
  addBugReportContextCallback(name: string, callback: () => string): void;
  removeBugReportContextCallback(name: string): void;
  contactUs(form: ContactUsForm): Promise<unknown>;
}

export interface LocalLogEntry {
  component: string;
  severity: string;
  message: string;
  args: unknown[];
  time: Date;
  codeLocation: string;
}

export interface ComponentLog {
  write(entry: Partial<LocalLogEntry>): LocalLog;
  info(message: string, ...values: unknown[]): LocalLog;
  warning(message: string, ...values: unknown[]): LocalLog;
  warn(message: string, ...values: unknown[]): LocalLog;
  error(message: string, ...values: unknown[]): LocalLog;
  begin(actionName: string): () => void;
  end(actionName: string): void;
}

/** Structured notes of the page's components, kept in memory. */
export interface LocalLog {
  write(entry: Partial<LocalLogEntry>): LocalLog;
  info(entry: Partial<LocalLogEntry>): LocalLog;
  warning(entry: Partial<LocalLogEntry>): LocalLog;
  error(entry: Partial<LocalLogEntry>): LocalLog;
  getMessages(count?: number | boolean | ''): readonly LocalLogEntry[];
  begin(entry: { component?: string; actionName: string }): () => void;
  end(entry: { component?: string; actionName: string }): void;
  forceDebugger(): void;
  forComponent(component: string): ComponentLog;
}

declare module '../root' {
  interface RootMembers {
    Feedback: Feedback;
    localLog: LocalLog;
    /** A development page: nothing is reported to the maker. */
    checkIsLocalRun(): boolean;
  }
}

declare global {
  var sendAppFeedback: Feedback['sendFeedback'];
  var sendContactUsRequest: Feedback['contactUs'];
}

type Severity = 'ERROR' | 'WARNING';
type Values = Record<string, unknown>;
/**
 * Parameters of type never let functions with any parameters fit; a reporter is passed along to be
 * found in the trace, not to be called.
 */
type Reporter = (...values: never[]) => void;

interface ReportHeader {
  severity?: string;
  type?: string;
  context?: string;
}

/**
 * By name, in the order of adding; adding a name again replaces its callback.
 */
const contextCallbacks = new Map<string, () => string>();
let isLocalRun = false;

/**
 * The first name with a content that is not empty wins, so an empty meta counts as a missing one.
 */
function readMeta(...names: string[]): string | undefined {
  for (const name of names) {
    const content = document.querySelector<HTMLMetaElement>(`meta[name="${name}"]`)?.content;
    if (content) return content;
  }
  return undefined;
}

/** The usage monitor comes with a later bundle. */
function findUsageId(): string | null {
  try {
    return Services.exists('usageMonitor') ? Services.usageMonitor.getUsageId() : null;
  } catch {
    return null;
  }
}

/**
 * Prefers the user the server wrote into the page, then asks the global function if there is one.
 * A failure here gives null, so that the report still goes out.
 */
function describeUser(): { id?: string; provider?: string; name?: string; email?: string } | null {
  try {
    const user = globalThis.pageContext?.security?.user;
    if (!user) return globalThis.getUserInfoForBugReports?.() ?? null;
    // The empty defaults keep the word "undefined" out of the joined name, and the trim removes
    // the space left by a missing half.
    const { id, name, firstName = '', lastName = '', _email } = user;
    return { id, name: name || `${firstName} ${lastName}`.trim(), email: _email };
  } catch {
    return null;
  }
}

/**
 * A callback named "scene" that returns "3" adds "scene:3;". One that throws adds nothing, and the
 * others still have their turn.
 */
function gatherContext(): string {
  let context = '';
  for (const [name, callback] of contextCallbacks) {
    try {
      context += `${name}:${callback()};`;
    } catch (error) {
      // Written to the console and not reported: a report would gather the context again and meet
      // the same failure.
      console.debug(`Unable to obtain context property ${name} due to error`, error);
    }
  }
  return context;
}

/** Where it happened: the trace of the first value that has one, else of the report's own caller. */
function findCodeLocation(values: readonly unknown[], reporter: Reporter): string {
  for (const value of values) {
    const stack = typeof value === 'object' && value !== null ? Reflect.get(value, 'stack') : undefined;
    if (stack) return String(stack);
  }
  // An error event without a trace still tells its place, as in "main.js:12:5".
  const event = values.find((value) => value instanceof ErrorEvent);
  if (event) return [event.filename, event.lineno, event.colno].join(':');
  const trace = { stack: '' };
  // Leaves out the reporter itself and what it calls.
  Error.captureStackTrace(trace, reporter);
  // The first line of the trace is its heading; the calls start at the second.
  return trace.stack.split('\n').slice(1).join('\r\n');
}

function sendReport(
  { severity = 'ERROR', type = 'AUTO', context }: ReportHeader,
  values: readonly unknown[],
  reporter: Reporter,
): void {
  // Comes before the address is read, so a local run sends nothing even when the page names one.
  if (isLocalRun) {
    console.log(
      'Skipped sending of automatic bug report on error to cloud for local environment',
      { severity },
      values,
    );
    return;
  }
  const address = readMeta('BUG-REPORTING-URL');
  if (!address) return;
  // The message and the error values are taken out to stand at the top of the body; the details
  // repeat them beside the other values.
  const { message, errorValues, ...flattened } = flattenValues(values);
  const contextName = 'context' in flattened ? '@context' : 'context';
  const body = {
    product: readMeta('BUG-REPORTING-PRODUCT-ID', 'API-PRODUCT-ID') ?? 'UNKNOWN',
    version: readMeta('BUG-REPORTING-VERSION-ID', 'API-VERSION-ID') ?? 'UNKNOWN',
    instance: readMeta('BUG-REPORTING-INSTANCE-ID', 'API-INSTANCE-ID', 'INSTANCE-ID') ?? 'UNKNOWN',
    instanceDomain: location.hostname,
    severity,
    codeLocation: findCodeLocation(values, reporter),
    message,
    errorValues,
    details: { message, errorValues, ...flattened, [contextName]: context ?? gatherContext() },
    type,
    usageId: findUsageId(),
    user: describeUser(),
    source: 'app',
  };
  // A report that cannot be sent must not become a failure of its own.
  fetch(address, {
    method: 'POST',
    headers: { 'Content-Type': 'application/json' },
    // Lists of projects hold the addresses of pictures, with the token in them.
    body: hideTokens(JSON.stringify(body)),
  }).catch(() => {});
}

/**
 * The console stands in for as long as the root has no log.
 */
function log(level: 'warn' | 'error', values: unknown[]): void {
  if (Corvane.Log) Corvane.Log[level](...values);
  else console[level](...values);
}

function reportError(...values: unknown[]): void {
  const first = values[0];
  // The mark lowers the level in the log alone; the report still goes out as an ERROR.
  const isMild = typeof first === 'object' && first !== null && Reflect.get(first, '__CONSOLESEVERITY') === 'warning';
  log(isMild ? 'warn' : 'error', values);
  // Passes itself as the reporter, so that a captured trace begins with its caller.
  report('ERROR', values, reportError);
}

function reportWarning(...values: unknown[]): void {
  log('warn', values);
  report('WARNING', values, reportWarning);
}

function report(severity: Severity, values: unknown[], reporter: Reporter): void {
  try {
    sendReport({ severity, type: 'AUTO' }, values, reporter);
  } catch (error) {
    // Logged without a new report, which could fail in the same way and go round in a circle.
    log('warn', ['A report could not be made', error]);
  }
}

/** An uncaught failure leaves the work it broke half done: let it end instead of hanging. */
function stopBlockingOperation(): void {
  if (!Services.exists('blockingService')) return;
  const { blockingService } = Services;
  // A running operation is asked to abort; a block without one is lifted directly. With neither,
  // nothing was held up and no message is due.
  const operation = blockingService.tryGetCurrentBlockingOperation();
  if (operation) operation.requestForOperationAbort();
  else if (blockingService.getBlockState()) blockingService.unblock();
  else return;
  if (Corvane.Deployment?.environment === 'production') return;
  const message = 'A fatal error happened and current operation can not be completed';
  // The last argument turns reporting off, as the listener that called this reports the failure
  // itself.
  Services.notificationsManager.error(message, undefined, true);
}

function catchUncaughtFailures(): void {
  // The last event and the last reason are kept to pass over repeats in a row: rejections with
  // reasons A, A, B, A make three reports.
  let latestEvent: unknown;
  let latestReason: unknown;

  addEventListener('error', (event) => {
    // Other events of this name carry no message or place to report.
    if (!(event instanceof ErrorEvent)) return;
    // Comes before the check for repeats, so blocked work is ended even when the event is not
    // reported again.
    stopBlockingOperation();
    if (event === latestEvent) return;
    latestEvent = event;
    const failure = describeFailure(event);
    const { message, fileUrl, lineno, colno } = failure;
    reportError({
      message: `${message} in ${fileUrl} at ${lineno}:${colno}`,
      fileUrl,
      line: lineno,
      column: colno,
      reason: failure,
      reportSource: 'eventListeners/error',
      __CONSOLESEVERITY: 'warning',
    } satisfies Values);
  });

  addEventListener('unhandledrejection', (event) => {
    stopBlockingOperation();
    const reason: unknown = event.reason;
    // Rejections without a reason cannot be told apart, so each of them is reported.
    if (reason === latestReason && reason !== undefined) return;
    latestReason = reason;
    const failure = describeFailure(reason);
    reportError({
      message: `Unhandled rejection with an error: ${failure.message}`,
      reason: failure,
      __CONSOLESEVERITY: 'warning',
    } satisfies Values);
  });
}

function sendFeedback({ message, severity = 'ERROR', type = 'MANUAL-FEEDBACK', context = '' }: FeedbackRecord): void {
  // The context is a text even when left out, and sendReport gathers the callbacks' context just
  // for a missing one, so feedback goes without it.
  sendReport({ severity, type, context }, [message], sendFeedback);
}

async function contactUs(form: ContactUsForm): Promise<unknown> {
  const user = describeUser();
  // The first word is taken as the first name and the rest as the last: "A B C" gives "A" and "B
  // C".
  const [firstName, ...otherNames] = (user?.name ?? '').split(' ');
  // A field of nothing but spaces counts as empty and gives way to what is known of the user.
  const text = (value: string | undefined, instead = '') => value?.trim() || instead;
  const body = {
    sourcePage: location.href,
    appInstance: Corvane.Deployment?.environment ?? document.head.dataset['environment'],
    usageId: findUsageId() ?? '',
    localUsageId: Corvane.Log?.getCurrentSessionId() ?? '',
    subject: text(form.subject),
    message: text(form.message),
    firstName: text(form.firstName, firstName),
    lastName: text(form.lastName, otherNames.join(' ')),
    email: text(form.email, user?.email),
    user: user && { id: user.id, provider: user.provider },
  };
  const address = isLocalRun ? 'http://localhost:8080/feedback/contact-us' : (readMeta('CONTACT-US-URL') ?? '');
  try {
    const response = await fetch(address, {
      method: 'POST',
      headers: { 'Content-Type': 'application/json' },
      body: JSON.stringify(body),
    });
    // Read before the status is checked, so that the error for a refused message can carry the
    // answer.
    const answer = await response.text();
    if (response.ok) return answer;
    // Caught just below, so a refusal and a broken connection are both reported and then thrown to
    // the caller.
    throw Object.assign(new Error(`The message could not be sent: the answer was ${response.status}.`), { answer });
  } catch (error) {
    reportError(error);
    throw error;
  }
}

function replayEarlyNotices(): void {
  // Taking the notices out of the list as they are read keeps a second replay from sending them
  // again.
  for (const { severity, values } of globalThis.___startupNotices.splice(0)) {
    if (severity === 'warning') reportWarning(...values);
    else reportError(...values);
  }
}

/** Puts the real reporters in place of the early ones and sends what those have gathered. */
export function installBugReports(): void {
  // A first guess until the page's environment can be read: a deployment without gitInfo counts as
  // a local run, a missing deployment does not.
  isLocalRun = Corvane.Deployment !== undefined && !Corvane.Deployment.gitInfo;
  const readEnvironment = () => {
    isLocalRun = document.body.dataset['environment'] === 'local';
  };
  // Once the page is complete its load event has passed, and a listener added now would not be
  // called.
  if (document.readyState === 'complete') readEnvironment();
  else addEventListener('load', readEnvironment, { once: true });

  catchUncaughtFailures();
  globalThis.reportAppError = reportError;
  globalThis.reportAppWarning = reportWarning;
  globalThis.skipAppLog = () => {};
  Corvane.checkIsLocalRun = () => isLocalRun;
  Corvane.Feedback = {
    sendFeedback,
    reportAppError: reportError,
    reportAppWarning: reportWarning,
    // A callback without a name gets one from the size of the map, such as "Debug_info2" when two
    // are there.
    addBugReportContextCallback: (name, callback) =>
      void contextCallbacks.set(name || `Debug_info${contextCallbacks.size}`, callback),
    removeBugReportContextCallback: (name) => void contextCallbacks.delete(name),
    contactUs,
  };
  Corvane.localLog = createLocalLog();
  globalThis.sendAppFeedback = Corvane.Feedback.sendFeedback;
  globalThis.sendContactUsRequest = contactUs;
  // Last, because the replay uses the reporters and the first value of isLocalRun set above.
  replayEarlyNotices();
}
