export type EventValues = Record<string, unknown>;

/** One thing that happened, as it is kept and sent. */
export interface EventRecord {
  v: number;
  seq: number;
  /** How many identical events were folded into this one. */
  rep: number;
  usageMinute?: number;
  sequentialId: string;
  time: number;
  category: string;
  type: string;
  parameter: unknown;
  parameterType: 'U' | 'N' | 'n' | 'b' | 's' | 't' | 'j';
  message: string;
  approach: string;
  projectId: string;
  projectName: string;
  target: string;
  results: string;
  values?: unknown;
}

export type EventDetails = Partial<
  Pick<
    EventRecord,
    | 'category'
    | 'type'
    | 'parameter'
    | 'message'
    | 'approach'
    | 'projectId'
    | 'projectName'
    | 'target'
    | 'results'
    | 'values'
  >
>;

/** Events on their way out: they stay in the log until `discard`. */
export interface EventBundle {
  readonly events: readonly EventRecord[];
  readonly discarded: boolean;
  discard(): void;
}

export interface LocalUsageSession {
  getId(): string;
  getUUID(): string | undefined;
  getStartTime(): number | undefined;
  tryGetCloseTime(): number | undefined;
  tryGetResumeTime(): number | undefined;
  hasBeenClosedSafely(): boolean;
  tryGetUserId(): string | undefined;
  tryGetDeviceId(): string | undefined;
  peekEvents(): readonly EventRecord[];
  checkIsEmpty(): boolean;
  writeEvent(details: EventDetails): void;
  writeConsoleEvent(level: ConsoleLevel, values: unknown[]): void;
  warning(...values: unknown[]): void;
  error(...values: unknown[]): void;
  info(...values: unknown[]): void;
  debug(...values: unknown[]): void;
  close(): void;
  pause(): void;
  resume(): void;
  persistMetadata(): void;
  bindUUID(uuid: string): void;
  reloadEvents(): void;
  discard(): void;
  takeOldestEventsBundle(maximum?: number): EventBundle;
}

export type ConsoleLevel = 'log' | 'info' | 'debug' | 'warn' | 'error';

export interface EventsPage {
  events: readonly EventRecord[];
  pageIndex: number;
  totalEvents: number;
  lastPage: number;
}

/** What happened in the editor, this time and the last few times. */
export interface LocalEventsLog {
  error(...values: unknown[]): void;
  warn(...values: unknown[]): void;
  warning(...values: unknown[]): void;
  info(...values: unknown[]): void;
  debug(...values: unknown[]): void;
  writeEvent(details: EventDetails): void;
  currentProjectChanged(type: string, projectId: string, projectName: string, approach?: string): void;
  /** How the user reached the next action; taken by the next event that names no approach. */
  useApproach(approach: string): void;
  bindUUID(uuid: string): void;
  getCurrentSessionId(): string;
  getCurrentProjectId(): string;
  getCurrentProjectName(): string;
  haveSessions(): boolean;
  getSessionsIds(): string[];
  tryGetSession(id: string): LocalUsageSession | undefined;
  enumerateOldUsageSessions(): LocalUsageSession[];
  isCurrentLogEmpty(): boolean;
  peekOldestEventsOfCurrentSession(maximum?: number): [LocalUsageSession, EventBundle];
  peekForCurrentEvents(page?: number | 'latest'): EventsPage;
  tryCloseCurrentSession(): void;
  beginLocalUsageSession(): void;
  discardOldSessions(): void;
  clearAllData(): Promise<void>;
}

declare module './services' {
  interface ServiceMap {
    localEventsLog: LocalEventsLog;
  }
}

declare module './root' {
  interface RootMembers {
    Log: LocalEventsLog;
  }
}
