/*
 * Records how the editor is used and brings those records to the usage service. Events go into the
 * local log first; passes started by a timer take bundles from the front of the log, send them and
 * discard what was accepted. startUsageMonitor fixes the order: choose the route set, begin on the
 * leftovers of old sessions without waiting, then register the page view, which starts the timers.
 * The passes share one failure count and one queue, and an activity clock supplies the times
 * written when the page loses focus or closes.
 */
import { delay } from '../delay';
import { storeText } from '../localStore';
import type { AuthClient } from '../network/authClient';
import type { HttpService } from '../network/HttpService';
import type { ReferencesManager } from '../referencesManager';
import { Corvane } from '../root';
import { Services } from '../services';
import type { LocalEventsLog, LocalUsageSession } from './localEventsLog';
import { createUsageEvents } from './usageEvents';
import { makeEventsPackage } from './usagePackage';
import { UsageRoutes } from './usageRoutes';

/** The tool of an event, as the tool framework knows it. */
export interface ReportedTool {
  typeId: string;
  id: string;
  getName?(): string;
}

export interface ReportedObject {
  name: string;
  uuid: string;
}

export interface ReportedUseOptions {
  keepOriginalObjects?: boolean;
  byGizmo?: boolean;
  byToolUI?: boolean;
  viaHotKey?: boolean;
  viaMenu?: boolean;
  viaToolbar?: boolean;
  approach?: string;
}

export interface ReportedProject {
  securityScope: string;
  storage: string;
  id: string;
}

/**
 * Every field is optional, so a step that stems from no tool can be reported by its operation name
 * alone.
 */
export interface ReportedUndoStep {
  toolType?: string;
  toolId?: string;
  operationName?: string;
}

/**
 * A list may mix objects with plain strings, a single object needs no list, and null stands for no
 * results.
 */
export type ReportedResults = readonly (ReportedObject | string)[] | ReportedObject | null;

/** Tells the maker how the editor is used. No operation fails towards its caller. */
export interface UsageMonitor {
  /**
   * Writes the 'open' event to the log and sends nothing itself; the service hears of the page
   * through registerPageView.
   */
  beginUsage(): void;
  appUsageError(error: unknown): void;
  getUsageId(): string;
  setApproach(approach: string): void;
  setDragAndDropContext(type: string, target: string): void;
  projectCreated(project: ReportedProject, name: string, approach?: string): void;
  projectOpened(project: ReportedProject, name: string, approach?: string): void;
  projectSavedAs(project: ReportedProject, name: string, approach?: string): void;
  toolActivated(tool: ReportedTool, approach?: string): void;
  toolUsed(tool: ReportedTool, withTarget?: boolean, results?: ReportedResults, options?: ReportedUseOptions): void;
  toolUsedWithInput(tool: ReportedTool, inputs: unknown, results?: ReportedResults, options?: ReportedUseOptions): void;
  transformationToolUsed(tool: ReportedTool, options?: ReportedUseOptions): void;
  transformationRepeated(kind: string, value: unknown, options?: ReportedUseOptions): void;
  toolFinalized(tool: ReportedTool, approach?: string): void;
  toolFinalizedError(tool: ReportedTool, approach?: string, error?: unknown): void;
  toolCanceled(tool: ReportedTool, approach?: string): void;
  toolFeatureUsed(tool: ReportedTool, feature: string, approach?: string): void;
  toolConfigured(tool: ReportedTool, target: string, value: unknown, approach?: string): void;
  toolStrokeMade(tool: ReportedTool, approach?: string): void;
  toolStrokeReverted(tool: ReportedTool, approach?: string): void;
  toolStrokeRemade(tool: ReportedTool, approach?: string): void;
  activeToolUsed(withTarget?: boolean, results?: ReportedResults, options?: ReportedUseOptions): void;
  activeToolUsedWithInput(inputs: unknown, results?: ReportedResults, options?: ReportedUseOptions): void;
  activeTransformationToolUsed(options?: ReportedUseOptions): void;
  activeToolFinalized(approach?: string): void;
  activeToolCanceled(approach?: string): void;
  activeToolFeatureUsed(feature: string, approach?: string): void;
  activeToolConfigured(target: string, value: unknown, approach?: string): void;
  activeToolStrokeMade(approach?: string): void;
  activeToolStrokeReverted(approach?: string): void;
  activeToolStrokeRemade(approach?: string): void;
  undoPerformed(step: ReportedUndoStep, approach?: string): void;
  redoPerformed(step: ReportedUndoStep, approach?: string): void;
  panelOpened(panel: string): void;
  panelActivated(panel: string): void;
  panelHidden(panel: string): void;
  droppedObject(object: ReportedObject): void;
  menuUsed(item: string, context?: unknown, approach?: string): void;
  mmfNotificationUsed(): void;
  cameraSettingsChanged(type: string, value: unknown, approach?: string): void;
  rightPanelUsed(type: string, withTarget?: boolean, value?: unknown, approach?: string): void;
  rightPanelUsedOnObject(type: string, object: ReportedObject | null, value?: unknown, approach?: string): void;
  deletionMade(all: boolean, approach?: string, regionRemoved?: boolean): void;
  registerSelectionChange(type: string, objects: ReportedResults, approach?: string): void;
  registerSelectionUpdate(type: string, approach?: string): void;
  registerPickingModeChange(mode: string, approach?: string): void;
  appFeatureUsed(feature: string, withTarget?: boolean, approach?: string, value?: unknown): void;
  appFeatureUsedWithResult(feature: string, withTarget: boolean, result: ReportedResults, approach?: string): void;
  issueReported(report: unknown, approach?: string): void;
  unableReportIssue(report: unknown, failure: unknown, approach?: string): void;
  /**
   * Must settle before anything is sent, or messages go out under the default route names.
   */
  pickUsageAPILanguage(): Promise<void>;
  sendOldEvents(): Promise<void>;
  registerPageView(): Promise<void>;
  /**
   * True while at least one pass over the current log is running; the sending of old sessions does
   * not count.
   */
  isSendingEventsPulseNow(): boolean;
  currentEventBundlesCount(): number;
}

/**
 * Merges the service into the shared map, which gives Services.usageMonitor its type.
 */
declare module '../services' {
  interface ServiceMap {
    usageMonitor: UsageMonitor;
  }
}

declare module '../root' {
  interface RootMembers {
    UsageMonitor: UsageMonitor;
  }
}

/**
 * Milliseconds between two event passes, and also between two heartbeats.
 */
const PULSE = 60_000;
/**
 * A slow pass can outlast its pulse, so passes may overlap; a pulse that finds this many running
 * is skipped.
 */
const MAX_PASSES = 3;
/**
 * Failures in a row, counted across all passes together, after which a pass stops insisting.
 */
const MAX_FAILURES = 10;

/** So many milliseconds and up to `spread` more: pages that start together part ways. */
const waitAbout = (milliseconds: number, spread: number) =>
  delay(milliseconds + Math.floor(Math.random() * (spread + 1)));

const isDevelopment = () => {
  const context = globalThis.pageContext;
  return Boolean(context?.isLocalRun || context?.desktopContext?.localDev);
};

/**
 * The id is stored under a key that contains the user id, so two users of one browser get
 * different device ids, while the same user finds the old one again as long as the storage lasts.
 * User 'abc' has the key 'um.abc.device.id'.
 */
function ensureDeviceId(userId: string): string {
  const key = `um.${userId}.device.id`;
  const known = localStorage.getItem(key);
  if (known) return known;
  const made = crypto.randomUUID();
  storeText(key, made);
  return made;
}

/** How long the editor was in use, and how long it only stood open. */
class ActivityClock {
  activeTime = 0;
  passiveTime = 0;
  /**
   * The clock starts in an active period. At any moment exactly one kind of period is running, and
   * ending one begins the other.
   */
  #active = true;
  #since = Date.now();

  /** Undefined when the period had ended before. */
  endActivePeriod(): number | undefined {
    // Made at 1000, ended at 5000: returns 4000 and turns passive. A second call returns undefined
    // and adds nothing. Ending the passive period at 7000 returns 2000 and turns active again.
    if (!this.#active) return undefined;
    this.#active = false;
    const length = this.#restart();
    this.activeTime += length;
    return length;
  }

  endPassivePeriod(): number | undefined {
    if (this.#active) return undefined;
    this.#active = true;
    const length = this.#restart();
    this.passiveTime += length;
    return length;
  }

  /**
   * A single reading of the time closes one period and opens the next, so no millisecond is lost
   * or counted twice between them.
   */
  #restart(): number {
    const now = Date.now();
    const length = now - this.#since;
    this.#since = now;
    return length;
  }
}

/**
 * Creating the monitor already makes a usage id, ensures the device id and binds the log, but
 * sends nothing. Requests begin with pickUsageAPILanguage, sendOldEvents or registerPageView.
 */
export function createUsageMonitor(
  references: Pick<ReferencesManager, 'buildFullUrl'>,
  http: Pick<HttpService, 'setAppUsageId'>,
  authClient: Pick<AuthClient, 'tryGetUserId' | 'tryGetUserData'>,
  globals: typeof globalThis,
  log: LocalEventsLog,
): UsageMonitor {
  const { siteLoader } = Services;
  const routes = new UsageRoutes(references, log);
  const usageId = crypto.randomUUID();
  const userId = authClient.tryGetUserId() ?? '';
  const deviceId = ensureDeviceId(userId);
  let started = false;
  let passesRunning = 0;
  // Shared by overlapping passes. An accepted bundle sets it back to 0.
  let failures = 0;
  let clock = new ActivityClock();
  /** Passes that overlap take turns at the front of the log, so that no event leaves twice. */
  let turn: Promise<unknown> = Promise.resolve();
  log.bindUUID(usageId);

  // Starts the work once the previous turn has settled and hands its result or failure to the
  // caller.
  function takeTurn<Result>(work: () => Promise<Result>): Promise<Result> {
    const mine = turn.then(work);
    // The queue keeps a copy whose failure is swallowed. Without that, one rejected turn would
    // make every later one reject without running its work.
    turn = mine.catch(() => {});
    return mine;
  }

  // The message and stack of an Error are not enumerable, so the spread alone would lose them;
  // they are read out and written separately.
  function logFailure(category: string, error: unknown): void {
    const { message = 'N/A', stack } = error as Partial<Error>;
    log.writeEvent({ category, type: 'error', message, values: { ...(error as object), codeLocation: stack } });
  }

  async function sendOldest(session: LocalUsageSession): Promise<boolean> {
    const bundle = session.takeOldestEventsBundle();
    // Nothing to send counts as success, so an empty bundle does not raise the failure count.
    if (bundle.events.length === 0) return true;
    const message = makeEventsPackage(session, bundle.events, siteLoader);
    // A lost connection counts as a refusal: the bundle waits for its next turn.
    const accepted = await routes.send('SendEventsPackage', message).catch(() => false);
    // Discarding comes strictly after acceptance. Doing it earlier would lose the events of a
    // refused bundle.
    if (accepted) bundle.discard();
    return accepted;
  }

  // Sends bundle after bundle until the log is empty or the failures end the pass. Events written
  // meanwhile are picked up by the same loop.
  async function sendCurrentEvents(): Promise<void> {
    while (!log.isCurrentLogEmpty()) {
      try {
        // The oldest session is looked up inside the turn, not when the turn is requested.
        // Otherwise two waiting passes could both hold a bundle that the first of them has already
        // sent.
        const accepted = await takeTurn(() => sendOldest(log.peekOldestEventsOfCurrentSession()[0]));
        failures = accepted ? 0 : failures + 1;
        await waitAbout(500, 500);
        // The count is not reset on giving up. After ten refusals in a row the pass ends; the next
        // pulse tries one bundle, and if that is refused too the count is 11 and the pass ends
        // again. One acceptance restores the full ten attempts.
        if (!accepted && failures >= MAX_FAILURES) return;
      } catch (error) {
        failures++;
        // Below the limit a thrown error leads to another attempt at once, without the pause that
        // follows a refusal.
        if (failures < MAX_FAILURES) continue;
        // From the tenth failure in a row a hidden page records the error and ends its pass, while
        // a visible one pauses and goes on trying.
        if (document.hidden) {
          logFailure('console', error);
          return;
        }
        await waitAbout(500, 500);
      }
    }
  }

  async function runEventsPass(): Promise<void> {
    if (!navigator.onLine || passesRunning >= MAX_PASSES) return;
    // No await lies between the check above and this line, so two pulses cannot both take the last
    // free place.
    passesRunning++;
    try {
      await sendCurrentEvents();
    } catch (error) {
      logFailure('error', error);
    } finally {
      // Has to run on failure too; a pass that stayed counted would block a place until the page
      // is reloaded.
      passesRunning--;
    }
  }

  async function sendHeartbeat(): Promise<void> {
    if (isDevelopment()) log.debug('sendUsageHeartbeat called');
    // A hidden page sends no heartbeat, so silence does not mean that the page was closed.
    if (document.hidden || globals.closed) return;
    try {
      // The last argument lets the request end with its page, unlike the other messages.
      await routes.send('Heartbeat', { usageId, timestamp: Date.now() }, false);
    } catch (error) {
      if (isDevelopment()) logFailure('console', error);
    }
  }

  // Called on each loss of focus and on closing. When the active period has already ended, the
  // clock answers undefined and no second event is written.
  function noteActiveTime(): void {
    const parameter = clock.endActivePeriod();
    if (parameter !== undefined) log.writeEvent({ category: 'app', type: 'active-time', parameter });
  }

  // The order matters: the running period is ended first so that the totals include it, and the
  // close event is written before the session is closed.
  function endUsage(eventsTimer: ReturnType<typeof setInterval>): void {
    const passive = clock.endPassivePeriod();
    // Compared with undefined because 0 is a valid length. Undefined means that the active period
    // is the one still running.
    if (passive === undefined) noteActiveTime();
    else log.writeEvent({ category: 'app', type: 'passive-time', parameter: passive });
    const totals = { totalActiveTime: clock.activeTime, totalPassiveTime: clock.passiveTime };
    log.writeEvent({ category: 'app', type: 'close', values: totals });
    log.tryCloseCurrentSession();
    clearInterval(eventsTimer);
    // Nothing can wait for the answer while the page unloads, so the request is left to outlive it
    // and a failure is merely logged.
    routes.send('Close', { usageId, closeTime: Date.now(), ...totals }).catch((error) => logFailure('console', error));
  }

  function makeBeginMessage(): object {
    // Without a screen object the sizes fall back to 0. A screen of 1920 by 1080 with depth 24
    // yields '1920x1080' and '24-bit' below.
    const { width = 0, height = 0, colorDepth = 0 } = globals.screen ?? {};
    const { date, gitInfo } = Corvane.Deployment;
    const { productId, productVersion } = siteLoader.getOSVersion();
    return {
      userId: authClient.tryGetUserData()?.id,
      deviceId,
      usageId,
      deploymentId: date,
      codeVersionId: gitInfo,
      userAgent: navigator.userAgent,
      browser: siteLoader.getBrowserVersion(),
      os: { productId, version: productVersion },
      screen: { width, height, depth: colorDepth },
      whenStarted: new Date(),
      pageProperties: {
        cid: deviceId,
        uid: userId,
        path: location.pathname,
        title: document.title,
        host: location.origin,
        ua: navigator.userAgent,
        sr: `${width}x${height}`,
        sd: `${colorDepth}-bit`,
      },
    };
  }

  return {
    ...createUsageEvents(log),
    // These members stand after the spread and so win over event functions of the same name.
    beginUsage: () => log.writeEvent({ category: 'app', type: 'open' }),
    getUsageId: () => usageId,
    isSendingEventsPulseNow: () => passesRunning > 0,
    currentEventBundlesCount: () => passesRunning,
    pickUsageAPILanguage: () => routes.pick(),

    async sendOldEvents() {
      for (const session of log.enumerateOldUsageSessions()) {
        // A refused bundle stays in its session and is tried again after the pause; the next
        // session has its turn once this one is empty.
        while (!session.checkIsEmpty()) {
          try {
            await sendOldest(session);
          } catch (error) {
            logFailure('error', error);
          }
          await waitAbout(700, 500);
        }
      }
    },

    async registerPageView() {
      // Timers and listeners may be installed just once, so a second call rejects before it
      // changes anything.
      if (started) throw new Error('beginUsage function called multiple times!');
      started = true;
      // The monitor may have been created well before this point; a fresh clock leaves that time
      // out of the totals.
      clock = new ActivityClock();
      http.setAppUsageId(usageId);
      // A failed 'Begin' is logged and does not keep the timers from starting.
      await routes.send('Begin', makeBeginMessage()).catch((error) => logFailure('console', error));
      await waitAbout(1000, 0);
      // The interval first fires after a full PULSE, so the first pass is started by hand.
      void runEventsPass();
      const eventsTimer = setInterval(runEventsPass, PULSE);
      const heartbeatTimer = setInterval(sendHeartbeat, PULSE);
      log.debug(`Set up the timer ${eventsTimer} to send events bundles every ${PULSE} `);
      log.debug(`Set up the timer ${heartbeatTimer} to send usage heartbeat every ${PULSE} `);
      globals.addEventListener('blur', (event) => {
        // Only the window itself losing focus ends the active period, not a field inside it.
        if (event.target === globals) noteActiveTime();
      });
      globals.addEventListener('beforeunload', () => endUsage(eventsTimer));
      if (isDevelopment()) {
        document.addEventListener('visibilitychange', () =>
          log.debug(`Window ${document.hidden ? 'hidden' : 'visible'}`),
        );
      }
    },
  };
}

// The names stand in the order of the parameters of createUsageMonitor; change both together.
Services.addFactory('usageMonitor', [
  'referencesManager',
  'HttpService',
  'authClient',
  'globals',
  'localEventsLog',
  createUsageMonitor,
]);

/** Begins to report by itself; nobody waits for it. */
export async function startUsageMonitor(): Promise<void> {
  try {
    const { usageMonitor } = Services;
    Corvane.UsageMonitor = usageMonitor;
    // Awaited first so that the old events and the page view already use the chosen routes.
    await usageMonitor.pickUsageAPILanguage();
    // Old sessions can take long, so the page view does not wait for them. The surrounding try
    // cannot see a promise that is not awaited, hence the catch of its own.
    usageMonitor.sendOldEvents().catch((error: unknown) => {
      const context = { operationName: 'sending old events', activityFunction: 'sendOldEvents' };
      globalThis.reportAppError(error, context);
    });
    await usageMonitor.registerPageView();
  } catch (error) {
    globalThis.reportAppError(error);
  }
}
