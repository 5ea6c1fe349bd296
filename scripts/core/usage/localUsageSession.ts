import { savedConsole, storeText } from '../localStore';
import { briefText, toBriefData } from '../reports/briefText';
import { readConsoleMessage } from '../reports/consoleMessages';
import { parameterKindOf, readStoredEvent, writeStoredEvent } from './eventFormat';
import type {
  ConsoleLevel,
  EventBundle,
  EventDetails,
  EventRecord,
  LocalUsageSession as LocalUsageSessionContract,
} from './localEventsLog';

export const EVENT_KEY = 'corvane_evt_';
const MAX_BUNDLE = 100;
/** Without a usage service nobody takes the events: the oldest then give way. */
const MAX_EVENTS = 10_000;
const STORED_TYPES = new Set(['warning', 'warn', 'error']);
const MINUTE = 60_000;

export interface SessionMetadata {
  userId?: string;
  startedAt?: number;
  closedAt?: number | null;
  resumedAt?: number | null;
  uuid?: string | null;
  deviceId?: string | null;
}

/** What all sessions of a page share; the log provides it. */
export interface SessionContext {
  isCurrent(session: LocalUsageSession): boolean;
  unregister(session: LocalUsageSession): void;
  takeApproach(): string;
  project: { id: string; name: string };
}

let eventCounter = 0;
let latestMillisecond = 0;
let countInMillisecond = 0;

function makeSequentialId(time: number): string {
  countInMillisecond = time === latestMillisecond ? countInMillisecond + 1 : 0;
  latestMillisecond = time;
  return `seq_${time.toString(36)}_${countInMillisecond.toString(36).padStart(4, '0')}`;
}

/** Two events in a row that say the same count as one that happened twice. */
function makeFoldingToken(event: EventRecord): string {
  const { category, type, projectId, projectName, message, target, parameter, results, approach, values } = event;
  const said = [category, type, projectId, projectName, message, target, briefText(parameter), results, approach];
  return JSON.stringify([...said, values]);
}

/** One page load and what happened in it. */
export class LocalUsageSession implements LocalUsageSessionContract {
  readonly #context: SessionContext;
  readonly _sessionId: string;
  readonly #metadata: SessionMetadata;
  _events: EventRecord[] = [];
  #latest: { event: EventRecord; token: string } | undefined;

  constructor(id: string, metadata: SessionMetadata, context: SessionContext) {
    this._sessionId = id;
    this.#metadata = metadata;
    this.#context = context;
  }

  getId = () => this._sessionId;
  getUUID = () => this.#metadata.uuid ?? undefined;
  getStartTime = () => this.#metadata.startedAt;
  tryGetCloseTime = () => this.#metadata.closedAt ?? undefined;
  tryGetResumeTime = () => this.#metadata.resumedAt ?? undefined;
  hasBeenClosedSafely = () => Boolean(this.#metadata.closedAt);
  tryGetUserId = () => this.#metadata.userId;
  tryGetDeviceId = () => this.#metadata.deviceId ?? undefined;
  peekEvents = (): readonly EventRecord[] => this._events;
  checkIsEmpty = () => this._events.length === 0;

  warning = (...values: unknown[]) => this.writeConsoleEvent('warn', values);
  error = (...values: unknown[]) => this.writeConsoleEvent('error', values);
  info = (...values: unknown[]) => this.writeConsoleEvent('info', values);
  debug = (...values: unknown[]) => this.writeConsoleEvent('debug', values);

  writeEvent(details: EventDetails): void {
    const event = this.#makeEvent(details);
    const token = makeFoldingToken(event);
    if (this.#latest?.token === token) {
      this.#latest.event.rep++;
      this.#persist(this.#latest.event);
      return;
    }
    this._events.push(event);
    if (this._events.length > MAX_EVENTS) this.#remove(this._events.splice(0, this._events.length - MAX_EVENTS));
    this.#latest = { event, token };
    this.#persist(event);
  }

  writeConsoleEvent(level: ConsoleLevel, args: unknown[]): void {
    const { template, values, message, descriptions } = readConsoleMessage(args);
    this.writeEvent({
      category: 'console',
      type: level,
      approach: 'intercept',
      message,
      values: values.length > 0 ? { formatArgs: descriptions, formatTemplate: template } : {},
    });
    savedConsole[level](...args);
  }

  close(): void {
    this.#metadata.closedAt = Date.now();
    this.persistMetadata();
  }

  pause(): void {
    const { startedAt = 0, resumedAt, closedAt } = this.#metadata;
    if (closedAt) return;
    const now = Date.now();
    this.#metadata.closedAt = now;
    const values = { closedAt: now, resumedAt: null, startedAt };
    this.writeEvent({ category: 'app', type: 'pause', parameter: now - (resumedAt ?? startedAt), values });
    this.#metadata.resumedAt = null;
    this.persistMetadata();
  }

  resume(): void {
    const { startedAt, closedAt } = this.#metadata;
    if (!closedAt) return;
    const resumedAt = Date.now();
    this.#metadata.resumedAt = resumedAt;
    const values = { closedAt, resumedAt, startedAt };
    this.writeEvent({ category: 'app', type: 'resume', parameter: resumedAt - closedAt, values });
    this.#metadata.closedAt = null;
    this.persistMetadata();
  }

  persistMetadata(): void {
    const { userId, startedAt, closedAt = null, resumedAt = null, uuid = null, deviceId = null } = this.#metadata;
    const text = JSON.stringify({ userId, startedAt, closedAt, resumedAt, uuid, deviceId });
    storeText(`${EVENT_KEY}usage_${this._sessionId}`, text, `local usage session ${this._sessionId} metadata`);
  }

  bindUUID(uuid: string): void {
    this.#metadata.uuid = uuid;
    this.persistMetadata();
  }

  /** Brings back the warnings and errors that an earlier page left in storage. */
  reloadEvents(): void {
    this._events = [];
    this.#latest = undefined;
    const prefix = `${EVENT_KEY}${this._sessionId}_`;
    const keys = Array.from({ length: localStorage.length }, (_, index) => localStorage.key(index) ?? '');
    for (const key of keys.filter((key) => key.startsWith(prefix))) {
      const event = this.#readStored(key);
      if (event) this._events.push(event);
      else localStorage.removeItem(key);
    }
  }

  discard(): void {
    this.#remove(this._events);
    localStorage.removeItem(`${EVENT_KEY}usage_${this._sessionId}`);
    this.#latest = undefined;
  }

  takeOldestEventsBundle(maximum = MAX_BUNDLE): EventBundle {
    const size = maximum > 0 ? Math.min(maximum, MAX_BUNDLE) : MAX_BUNDLE;
    const events = this._events.slice(0, size);
    // What is on its way does not change any more: a repetition from now on is an event of its own.
    if (this.#latest && events.includes(this.#latest.event)) this.#latest = undefined;
    let discarded = false;
    return {
      events,
      get discarded() {
        return discarded;
      },
      discard: () => {
        if (discarded) return;
        discarded = true;
        this.#discardEvents(events);
      },
    };
  }

  #discardEvents(events: readonly EventRecord[]): void {
    const gone = new Set(events);
    this._events = this._events.filter((event) => !gone.has(event));
    this.#remove(events);
    if (this._events.length > 0 || this.#context.isCurrent(this)) return;
    this.discard();
    this.#context.unregister(this);
  }

  #makeEvent({ parameter, values, ...details }: EventDetails): EventRecord {
    const time = Date.now();
    return {
      v: 2,
      seq: eventCounter++,
      rep: 0,
      usageMinute: Math.ceil((time - (this.#metadata.startedAt ?? time)) / MINUTE),
      sequentialId: makeSequentialId(time),
      time,
      category: details.category || 'misc',
      type: details.type || 'other',
      parameter,
      parameterType: parameterKindOf(parameter),
      message: details.message ?? '',
      approach: details.approach || this.#context.takeApproach(),
      projectId: details.projectId || this.#context.project.id,
      projectName: details.projectName || this.#context.project.name,
      target: details.target ?? '',
      results: details.results ?? '',
      values: toBriefData(values ?? {}),
    };
  }

  #keyOf(event: EventRecord): string {
    return `${EVENT_KEY}${this._sessionId}__${event.sequentialId}`;
  }

  #persist(event: EventRecord): void {
    if (STORED_TYPES.has(event.type)) storeText(this.#keyOf(event), writeStoredEvent(event), 'usage event');
  }

  #remove(events: readonly EventRecord[]): void {
    for (const event of events) if (STORED_TYPES.has(event.type)) localStorage.removeItem(this.#keyOf(event));
  }

  #readStored(key: string): EventRecord | undefined {
    try {
      const event = readStoredEvent(localStorage.getItem(key) ?? '', key, savedConsole.warn);
      if (!event) savedConsole.warn(`Unable to deserialize event "${key}"`);
      return event;
    } catch (error) {
      savedConsole.error(`Failed to load the event ${key} for session ${this._sessionId}`, error);
      return undefined;
    }
  }
}
