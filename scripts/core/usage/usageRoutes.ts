/*
 * Finds out which of two sets of route names the usage service answers under, and posts messages
 * there. pick should finish before the first send; until then, or when no set answers, the default
 * set is used.
 */
import type { ReferencesManager } from '../referencesManager';
import type { LocalEventsLog } from './localEventsLog';

type Message = 'Begin' | 'SendEventsPackage' | 'Heartbeat' | 'Close' | 'Test';

/**
 * Each message name maps to the last part of its address; BaseRoute is the part before it.
 */
interface RouteSet extends Record<Message, string> {
  id: string;
  BaseRoute: string;
  CanBegin: string;
}

/** Some page filters block whatever is called "usage", so a second set of names is kept ready. */
const ROUTE_SETS: RouteSet[] = [
  {
    id: 'default',
    BaseRoute: 'usage',
    CanBegin: 'can-begin',
    Begin: 'begin',
    SendEventsPackage: 'ping',
    Heartbeat: 'beat',
    Close: 'end',
    Test: 'noop',
  },
  {
    id: 'fallback',
    BaseRoute: 'connection/session',
    CanBegin: 'can-connect',
    Begin: 'connect',
    SendEventsPackage: 'continue',
    Heartbeat: 'keep-active',
    Close: 'close',
    Test: 'check',
  },
];

/** Browsers refuse larger requests that are to outlive their page. */
const MAX_KEEPALIVE_SIZE = 60_000;

/** The way to the usage service: which names it answers under, and how a message is packed. */
export class UsageRoutes {
  readonly #references: Pick<ReferencesManager, 'buildFullUrl'>;
  readonly #log: Pick<LocalEventsLog, 'writeEvent'>;
  #active: RouteSet = ROUTE_SETS[0] as RouteSet;

  constructor(references: Pick<ReferencesManager, 'buildFullUrl'>, log: Pick<LocalEventsLog, 'writeEvent'>) {
    this.#references = references;
    this.#log = log;
  }

  /**
   * Tries the sets in order and keeps the first that answers. A failed attempt is written to the
   * log and never thrown.
   */
  async pick(): Promise<void> {
    for (const routes of ROUTE_SETS) {
      try {
        const response = await fetch(this.#addressOf('Test', routes), { credentials: 'omit' });
        // A good status is not enough: the body must be JSON with success set to true. A body that
        // is no JSON throws and counts as a failed attempt.
        const answer: { success?: unknown } | null = response.ok ? await response.json() : null;
        if (answer?.success === true) {
          this.#active = routes;
          return;
        }
        this.#log.writeEvent({ category: 'console', type: 'log', message: `Will use ${routes.id}` });
      } catch (error) {
        const { message = 'N/A', stack } = error as Partial<Error>;
        this.#log.writeEvent({
          category: 'console',
          type: 'error',
          message: `Unable to use ${routes.id} API routes. Error: ${message}`,
          approach: 'direct',
          values: { ...(error as object), stack },
        });
      }
    }
  }

  /** Answers whether the service took the message. */
  async send(message: Message, data: unknown, outlivesPage = true): Promise<boolean> {
    // Offline is reported as not taken, without a request, so the caller keeps its data.
    if (!navigator.onLine) return false;
    const envelope = JSON.stringify({ isProtectedPackage: false, authorization: '', data });
    // The body is declared as plain text, which a browser may post to another origin without
    // asking first; its first line names the real type. The size checked below is that of the
    // whole blob in bytes.
    const body = new Blob([`BEACON-TYPE: application/json\r\n${envelope}`], { type: 'text/plain' });
    const response = await fetch(this.#addressOf(message, this.#active), {
      method: 'POST',
      credentials: 'omit',
      keepalive: outlivesPage && body.size <= MAX_KEEPALIVE_SIZE,
      body,
    });
    // An error status gives false, but a broken connection rejects, so callers need a catch as
    // well.
    return response.ok;
  }

  #addressOf(message: Message, routes: RouteSet): string {
    // Used as a template tag, buildFullUrl receives the parts separately. 'Heartbeat' in the
    // default set fills in 'usage' and 'beat'.
    return this.#references.buildFullUrl`~api/${routes.BaseRoute}/${routes[message]}`;
  }
}
