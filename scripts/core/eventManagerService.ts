/*
 * Builds the events object through which signals are broadcast and subscribed to. growTree loops
 * over SIGNAL_PATHS, hangs one SimpleEvent at each path and puts broadcasting wrappers on the
 * root; createEvents then lays the operations over that same object and publishes it as
 * Corvane.Events. SignalTree and Wrappers derive the matching types from EventMap, so the cast in
 * createEvents holds only while types and loop follow the same naming rules. Broadcasts wait in
 * the pipelines until activateEventPipelines has been called.
 */
import { Delegate } from './delegate';
import { type EventMap, SIGNAL_PATHS, type SignalPath } from './events';
import { Corvane } from './root';
import { SceneUpdateReason, SceneUpdateReasons } from './sceneUpdateReasons';
import { Services } from './services';
import { type EventSubscriber, getSubscriber, pipelines, SimpleEvent } from './simpleEvent';

/** The member names that follow a prefix in the signal paths: "Central." gives "Application", "Error" and so on. */
type NamesBelow<Prefix extends string> = SignalPath extends infer Path
  ? Path extends `${Prefix}${infer Rest}`
    ? Rest extends `${infer Name}.${string}`
      ? Name
      : Rest
    : never
  : never;

/**
 * Recurses one dotted segment at a time. "Central.Error" is a SignalPath and becomes a
 * SimpleEvent; "Central.Application" is none, so it becomes a subtree with the prefix
 * "Central.Application.", which ends at Loaded. A path that was also the prefix of another would
 * be typed as a signal only.
 */
type SignalTree<Prefix extends string = ''> = {
  readonly [Name in NamesBelow<Prefix>]: `${Prefix}${Name}` extends infer Path extends SignalPath
    ? SimpleEvent<EventMap[Path]>
    : SignalTree<`${Prefix}${Name}.`>;
};

/** Signals whose own name says too little, or the same as another's. */
const WITHOUT_WRAPPER = [
  'ApplicationTools.StateChanged',
  'ApplicationTools.ParametersChanged',
  'Central.Application.Loaded',
  'Central.DictionariesLoaded',
  'Central.DictionarySelected',
  'Central.Error',
  'Central.Window.Close',
  'Localization.DictionariesLoaded',
  'Localization.DictionarySelected',
] as const satisfies SignalPath[];

type WrappedPath = Exclude<SignalPath, (typeof WITHOUT_WRAPPER)[number]>;
/**
 * Drops segments up to the first dot until none is left: "File.Scene.RefreshSceneGraph",
 * "Scene.RefreshSceneGraph", "RefreshSceneGraph".
 */
type LastName<Path extends string> = Path extends `${string}.${infer Rest}` ? LastName<Rest> : Path;
/**
 * The last segment alone forms the key, so two wrapped paths ending alike would meet in one
 * member. That is why both DictionariesLoaded paths stand in WITHOUT_WRAPPER.
 */
type Wrappers = {
  readonly [Path in WrappedPath as Uncapitalize<LastName<Path>>]: (...args: EventMap[Path]) => void;
};

/** Broadcast by their wrappers alone. */
const STANDALONE_SIGNALS = [
  'animationRecordingStatusChanged',
  'changeDrawingMode',
  'complexTransformActivated',
  'complexTransformResumed',
  'deactivateTips',
  'drawingSelectionChanged',
  'drawingSelectionTransforming',
  'drawingStrokeAdded',
  'gridColorChanged',
  'hideSplashScreen',
  'referenceImageUpdated',
  'refreshSaveObjectBrowser',
  'refreshSaveScenesBrowser',
  'setCameraButtonsVisibility',
  'transformationModeChanged',
  'updateTextureEditableValues',
  'updateTextureLabelPosition',
] as const;

/**
 * These names have no entry in EventMap, so their arguments stay unchecked.
 */
type StandaloneWrappers = { readonly [Name in (typeof STANDALONE_SIGNALS)[number]]: (...args: unknown[]) => void };

interface PipelinePerformance {
  longest: number;
  latest: number;
  eventsCount: number;
}

interface EventOperations {
  /** The identity under which callbacks of that name are added and removed. */
  getSubscriber(name: string): EventSubscriber;
  /** Starts delivery; what was broadcast before waits for it. */
  activateEventPipelines(): void;
  /** Runs the function once the broadcasts made so far have been delivered. */
  runInFrontendPipeline(code: () => void): void;
  getEventsPerformance(): Record<keyof typeof pipelines, PipelinePerformance>;
  applyEventsEmitterGene<Target extends object>(target: Target): Target & EventsEmitter;
  applicationToolsStateChanged(...args: EventMap['ApplicationTools.StateChanged']): void;
  manualStatisticUpdateHappened(statistics?: unknown): void;
  /** While true, changes of the selection are not told: for commands that change it many times over. */
  setNoSelectedObjectsLengthChangedEvent: boolean;
  readonly Delegate: typeof Delegate;
  readonly SimpleEvent: typeof SimpleEvent;
  readonly SceneUpdateReason: typeof SceneUpdateReason;
  readonly SceneUpdateReasons: typeof SceneUpdateReasons;
}

export type EventManagerService = EventOperations & SignalTree & Wrappers & StandaloneWrappers;

declare module './services' {
  interface ServiceMap {
    eventManagerService: EventManagerService;
  }
}

declare module './root' {
  interface RootMembers {
    Events: EventManagerService;
  }
}

type Handler = (...args: unknown[]) => unknown;

interface EventsEmitter {
  on(name: string, handler: Handler): void;
  $on(name: string, handler: Handler): void;
  off(name: string, handler: Handler): void;
  $off(name: string, handler: Handler): void;
  emit(name: string, ...args: unknown[]): void;
  $emit(name: string, ...args: unknown[]): void;
  broadcast(name: string, ...args: unknown[]): void;
  $broadcast(name: string, ...args: unknown[]): void;
}

/**
 * Each call closes over its own map, so two targets never share handlers. The members are written
 * onto the target itself, replacing any of the same name, and the plain and "$" names are the same
 * functions.
 */
function applyEventsEmitterGene<Target extends object>(target: Target): Target & EventsEmitter {
  const delegates = new Map<string, Delegate>();
  const on = (name: string, handler: Handler) => {
    // The first subscription to a name creates its delegate; off and emit on a name without one do
    // nothing.
    const delegate = delegates.get(name) ?? new Delegate();
    delegates.set(name, delegate);
    delegate.add(handler);
  };
  const off = (name: string, handler: Handler) => delegates.get(name)?.remove(handler);
  const emit = (name: string, ...args: unknown[]) => void delegates.get(name)?.apply(undefined, args);
  return Object.assign(target, {
    on,
    $on: on,
    off,
    $off: off,
    emit,
    $emit: emit,
    broadcast: emit,
    $broadcast: emit,
  });
}

/** Hangs every signal and its wrapper into the events object. */
function growTree(events: Record<string, unknown>): void {
  const withoutWrapper = new Set<string>(WITHOUT_WRAPPER);
  for (const [category, names] of Object.entries(SIGNAL_PATHS)) {
    for (const name of names) {
      const segments = [category, ...name.split('.')];
      const signal = new SimpleEvent(segments.join('::'));
      // The full name has to be joined before this pop shortens the array:
      // "Central::Window::Close" first, then "Close" comes off and Central and Window remain as
      // branches to walk.
      const ownName = segments.pop() ?? name;
      let branch = events;
      for (const segment of segments) {
        // A branch is made once and then shared, so later signals of a category join the earlier
        // ones.
        branch[segment] ??= {};
        branch = branch[segment] as Record<string, unknown>;
      }
      branch[ownName] = signal;
      if (withoutWrapper.has(`${category}.${name}`)) continue;
      // "Central.SceneUpdated" is thus also reached as events.sceneUpdated. The small first letter
      // keeps wrappers apart from the categories, which start with a capital on the same object.
      events[ownName.charAt(0).toLowerCase() + ownName.slice(1)] = (...args: unknown[]) => signal.broadcast(...args);
    }
  }
  for (const name of STANDALONE_SIGNALS) {
    const signal = new SimpleEvent(name);
    events[name] = (...args: unknown[]) => signal.broadcast(...args);
  }
}

/**
 * Copies the numbers out, so a caller holds a snapshot that later events do not change.
 */
function performanceOf({ longestDuration, latestDuration, processedEventsCount }: (typeof pipelines)['frontend']) {
  return { longest: longestDuration, latest: latestDuration, eventsCount: processedEventsCount };
}

/** Callers set the flag as a plain member, so the member itself switches the signal. */
function holdBackSelectionChanges(events: EventManagerService): void {
  let heldBack = false;
  // Turns the plain false that createEvents assigned into an accessor. The flag remembers the last
  // value, not a depth: after true, true, false it reads false and the signal has been told to
  // enable.
  Object.defineProperty(events, 'setNoSelectedObjectsLengthChangedEvent', {
    get: () => heldBack,
    set(value: boolean) {
      heldBack = value;
      const signal = events.Central.SelectedObjectsLengthChanged;
      if (heldBack) signal.disable();
      else signal.enable();
    },
  });
}

function createEvents(): EventManagerService {
  const tree: Record<string, unknown> = {};
  growTree(tree);
  const events = tree as unknown as EventManagerService;
  const operations: EventOperations = {
    getSubscriber,
    activateEventPipelines() {
      pipelines.frontend.activate();
      pipelines.backend.activate();
    },
    runInFrontendPipeline: (code) => pipelines.frontend.schedule(code),
    getEventsPerformance: () => ({
      frontend: performanceOf(pipelines.frontend),
      backend: performanceOf(pipelines.backend),
      instant: performanceOf(pipelines.instant),
    }),
    applyEventsEmitterGene,
    applicationToolsStateChanged: (...args) => events.ApplicationTools.StateChanged.broadcast(...args),
    manualStatisticUpdateHappened: (statistics) =>
      events.ApplicationTools.ManualStatisticUpdateHappened.broadcast(statistics),
    setNoSelectedObjectsLengthChangedEvent: false,
    Delegate,
    SimpleEvent,
    SceneUpdateReason,
    SceneUpdateReasons,
  };
  // Comes after growTree, so the operations win over wrappers of the same name:
  // manualStatisticUpdateHappened replaces the generated one and passes on a single argument.
  Object.assign(tree, operations);
  holdBackSelectionChanges(events);
  // Notifies directly instead of broadcasting, since a page being hidden may not live to see a
  // queued delivery. Where the global object has no addEventListener, the optional call skips
  // this.
  globalThis.addEventListener?.('pagehide', () => events.Central.Window.Close.notifySubscribersInstantly());
  Corvane.Events = events;
  return events;
}

// Corvane.Events is filled by createEvents, so it is not set before this factory has run.
Services.addFactory('eventManagerService', createEvents);
