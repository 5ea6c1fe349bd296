import { delay } from '../delay';
import { makeRandomId, savedConsole, storeText } from '../localStore';
import { Services } from '../services';
import {
  EVENT_KEY,
  LocalUsageSession as Session,
  type SessionContext,
  type SessionMetadata,
} from './localUsageSession';

/** Absent, null, number, boolean, text, time, structured value. */
export type ParameterKind = 'U' | 'N' | 'n' | 'b' | 's' | 't' | 'j';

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
  /** Missing for what cannot be stored, such as a function. */
  parameterType?: ParameterKind;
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

interface EventsPage {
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

declare module '../services' {
  interface ServiceMap {
    localEventsLog: LocalEventsLog;
  }
}

declare module '../root' {
  interface RootMembers {
    Log: LocalEventsLog;
  }
}

const DEVICE_KEY = 'corvane_device';
const REPOSITORY_KEY = 'corvane_evt_repo';
const COUNT_KEY = 'corvane_evt_sessions_count';
const IDS_KEY = 'corvane_evt_sessions_ids';
const MAX_OLD_SESSIONS = 5;
const PAGE_SIZE = 100;
/** The keys of a session's description and of its events. */
const SESSION_KEY = /^corvane_evt_(?:usage_([^_]+)|([^_]+)__.+)$/;
const LEVELS = ['log', 'info', 'debug', 'warn', 'error'] as const;

function readMetadata(id: string): SessionMetadata {
  try {
    const metadata: unknown = JSON.parse(localStorage.getItem(`${EVENT_KEY}usage_${id}`) ?? '{}');
    return typeof metadata === 'object' && metadata !== null ? metadata : {};
  } catch {
    return {};
  }
}

function ensureStored(key: string, make: () => string, what: string): string {
  const known = localStorage.getItem(key);
  if (known) return known;
  const made = make();
  storeText(key, made, what);
  return made;
}

/** The first event of a session: where and for whom the editor opened. */
function describePage(): Record<string, unknown> {
  const user = globalThis.pageContext?.security?.user;
  const { width, height, colorDepth } = globalThis.screen;
  return {
    ua: navigator.userAgent,
    screen: { width, height, colorDepth },
    window: { width: innerWidth, height: innerHeight },
    page: { url: location.href, pathName: location.pathname, title: document.title },
    user: {
      id: user?.id,
      email: user?._email,
      name: user?.name || `${user?.firstName ?? ''} ${user?.lastName ?? ''}`.trim(),
      avatarUrl: user?.imageUrl,
    },
  };
}

/** Creating the log begins a session and takes the console over. */
export class EventsLog implements LocalEventsLog {
  readonly #sessions = new Map<string, Session>();
  readonly #deviceId = ensureStored(DEVICE_KEY, () => `corvane_dev_${makeRandomId(32)}`, 'device id');
  readonly #project = { id: '', name: '' };
  #approach = '';
  #current!: Session;

  readonly #context: SessionContext = {
    isCurrent: (session) => session === this.#current,
    unregister: (session) => this.#unregister(session),
    takeApproach: () => {
      const approach = this.#approach;
      this.#approach = '';
      return approach;
    },
    project: this.#project,
  };

  constructor() {
    ensureStored(REPOSITORY_KEY, () => makeRandomId(), 'local events repo id');
    this.#reloadSessions();
    this.#removeUnlisted();
    this.discardOldSessions();
    this.beginLocalUsageSession();
    this.writeEvent({ category: 'app', type: 'open', values: describePage() });
    this.#takeConsoleOver();
    document.addEventListener('visibilitychange', () => {
      if (!document.hidden) this.#current.resume();
      else if (!this.#current.hasBeenClosedSafely()) this.#current.close();
    });
  }

  error = (...values: unknown[]) => this.#current.error(...values);
  warn = (...values: unknown[]) => this.#current.warning(...values);
  warning = (...values: unknown[]) => this.#current.warning(...values);
  info = (...values: unknown[]) => this.#current.info(...values);
  debug = (...values: unknown[]) => this.#current.debug(...values);
  writeEvent = (details: EventDetails) => this.#current.writeEvent(details);
  bindUUID = (uuid: string) => this.#current.bindUUID(uuid);
  getCurrentSessionId = () => this.#current.getId();
  getCurrentProjectId = () => this.#project.id;
  getCurrentProjectName = () => this.#project.name;
  haveSessions = () => this.#sessions.size > 0;
  getSessionsIds = () => [...this.#sessions.keys()];
  tryGetSession = (id: string) => this.#sessions.get(id);
  enumerateOldUsageSessions = () => [...this.#sessions.values()].filter((session) => session !== this.#current);
  isCurrentLogEmpty = () => this.#current.checkIsEmpty();
  tryCloseCurrentSession = () => this.#current.close();

  useApproach(approach: string): void {
    this.#approach = approach;
  }

  currentProjectChanged(type: string, projectId: string, projectName: string, approach = ''): void {
    Object.assign(this.#project, { id: projectId, name: projectName });
    this.writeEvent({ category: 'projects', type, approach, projectName, projectId, target: projectId });
  }

  peekOldestEventsOfCurrentSession(maximum = PAGE_SIZE): [LocalUsageSession, EventBundle] {
    return [this.#current, this.#current.takeOldestEventsBundle(maximum)];
  }

  peekForCurrentEvents(page: number | 'latest' = 0): EventsPage {
    const events = this.#current.peekEvents();
    const lastPage = Math.floor(events.length / PAGE_SIZE);
    const pageIndex = page === 'latest' ? lastPage : page;
    const start = pageIndex * PAGE_SIZE;
    return { events: events.slice(start, start + PAGE_SIZE), pageIndex, totalEvents: events.length, lastPage };
  }

  beginLocalUsageSession(): void {
    const userId = globalThis.pageContext?.security?.user?.id;
    const metadata = { userId, startedAt: Date.now(), deviceId: this.#deviceId };
    this.#current = new Session(makeRandomId(32), metadata, this.#context);
    this.#sessions.set(this.#current.getId(), this.#current);
    this.#current.persistMetadata();
    this.#storeRegistry();
  }

  discardOldSessions(): void {
    for (const session of [...this.#sessions.values()].slice(0, -MAX_OLD_SESSIONS)) {
      session.discard();
      this.#unregister(session);
    }
  }

  /** The browser's list of keys shrinks while it is read, so every removal starts over. */
  async clearAllData(): Promise<void> {
    for (let index = 0; index < localStorage.length; index++) {
      if (index % 100 === 0) await delay(50);
      const key = localStorage.key(index);
      if (!key?.startsWith(EVENT_KEY)) continue;
      localStorage.removeItem(key);
      index = -1;
    }
  }

  #reloadSessions(): void {
    const count = Number.parseInt(localStorage.getItem(COUNT_KEY) ?? '0', 10);
    if (Number.isNaN(count)) storeText(COUNT_KEY, '0', 'sessions counter');
    if (!(count > 0)) return;
    for (const id of (localStorage.getItem(IDS_KEY) ?? '').split(',').filter(Boolean)) {
      const session = new Session(id, { deviceId: this.#deviceId, ...readMetadata(id) }, this.#context);
      session.reloadEvents();
      this.#sessions.set(id, session);
    }
  }

  /** Windows that are open together overwrite each other's list: what it lacks then would fill the storage for good. */
  #removeUnlisted(): void {
    for (const key of Object.keys(localStorage)) {
      const [, described, owner = described] = SESSION_KEY.exec(key) ?? [];
      if (owner && !this.#sessions.has(owner)) localStorage.removeItem(key);
    }
  }

  #unregister(session: Session): void {
    this.#sessions.delete(session.getId());
    savedConsole.log(`Discarded ${session.getId()}`);
    this.#storeRegistry();
  }

  #storeRegistry(): void {
    storeText(COUNT_KEY, String(this.#sessions.size), 'sessions counter');
    storeText(IDS_KEY, this.getSessionsIds().join(','), 'sessions IDs list');
  }

  #takeConsoleOver(): void {
    for (const level of LEVELS) {
      try {
        console[level] = (...values: unknown[]) => this.#current.writeConsoleEvent(level, values);
      } catch (error) {
        savedConsole.error(`Unable to replace console method ${level}: ${(error as Error).stack}`);
      }
    }
  }
}

Services.addService('localEventsLog', [EventsLog]);
