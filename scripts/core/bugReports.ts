/**
 * Declares, as types alone, how the page sends feedback and how its components keep their log.
 * Both interfaces become members of the root object, and two global functions borrow their
 * signatures from the feedback interface. A component's log is had from the general one by naming
 * the component; after that a message is enough where the general log wants an entry.
 */
export interface FeedbackRecord {
  message: string;
  severity?: string;
  type?: string;
  context?: string;
}

export interface ContactUsForm {
  subject?: string;
  message?: string;
  firstName?: string;
  lastName?: string;
  email?: string;
}

export interface Feedback {
  sendFeedback(feedback: FeedbackRecord): void;
  /**
   * Takes loose values of any kind, as the console does, where `sendFeedback` wants a record with
   * a message.
   */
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
  /**
   * The answer is the general log, so a chained call takes an entry again and not a message
   * string.
   */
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
  /**
   * The list is read-only for callers; entries are added through the writing methods.
   */
  getMessages(count?: number | boolean | ''): readonly LocalLogEntry[];
  begin(entry: { component?: string; actionName: string }): () => void;
  end(entry: { component?: string; actionName: string }): void;
  forceDebugger(): void;
  forComponent(component: string): ComponentLog;
}

declare module './root' {
  interface RootMembers {
    Feedback: Feedback;
    localLog: LocalLog;
    /** A development page: nothing is reported to the maker. */
    checkIsLocalRun(): boolean;
  }
}

declare global {
  // Only `var` makes a declared global a property of `globalThis` as well; `let` or `const` would
  // not.
  var sendAppFeedback: Feedback['sendFeedback'];
  var sendContactUsRequest: Feedback['contactUs'];
}
