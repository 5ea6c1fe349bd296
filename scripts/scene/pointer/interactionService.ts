import { Services } from '../../core/services';
import { createGestureGate } from './heldGestures';
import {
  attachToolFilters,
  ExecutionContext,
  FilterContext,
  Handler,
  Layer,
  PointerDispatcher,
} from './pointerDispatcher';
import { offsetOf } from './pointerOffset';

/** A pointer event of the canvas; touches of one finger arrive in the same form. */
export interface PointerLike {
  readonly type: string;
  readonly target: EventTarget | null;
  readonly clientX: number;
  readonly clientY: number;
  readonly screenX: number;
  readonly screenY: number;
  /** 1 left, 2 middle, 3 right. */
  readonly which: number;
  readonly detail: number;
  readonly altKey: boolean;
  readonly ctrlKey: boolean;
  readonly shiftKey: boolean;
  readonly metaKey: boolean;
  readonly defaultPrevented: boolean;
  preventDefault(): void;
  stopPropagation(): void;
}

/** Every event name with what its filters and handlers receive. */
export interface InteractionEvents {
  mousedown: PointerLike;
  mouseenter: PointerLike;
  mousemove: PointerLike;
  mouseup: PointerLike;
  mouseout: PointerLike;
  dblclick: PointerLike;
  mousewheel: WheelEvent;
  DOMMouseScroll: WheelEvent;
  touchstart: TouchEvent;
  touchmove: TouchEvent;
  touchend: TouchEvent;
}

export type InteractionEventName = keyof InteractionEvents;

export type LayerIdentifier =
  | 'RULER'
  | 'RECTANGLE SELECTION'
  | 'LASSO SELECTION'
  | 'GIZMO'
  | 'TOOL HELPER'
  | 'OBJECTS PICKING'
  | 'REFERENCE IMAGE'
  | 'SCENE'
  | 'CAMERA';

/** A press followed by moves until a release. */
export interface Interaction {
  initialX: number;
  initialY: number;
  currentX: number;
  currentY: number;
  button: number;
  wheelValue: number;
  /** For the feature that runs the interaction. */
  target: unknown;
  gizmo: unknown;
  helper: unknown;
  targetPoint: unknown;
  effectDirection: unknown;
}

export type HandlerCallback<Name extends InteractionEventName = InteractionEventName> = (
  event: InteractionEvents[Name],
  context: InteractionExecutionContext,
) => void;
/** Who handles presses as well shares the pointer: other buttons reach the layers during the interaction. */
export type HandlerCallbacks = { [Name in InteractionEventName]?: HandlerCallback<Name> };

/** Receives the events of the interaction in progress before any layer does. */
export interface InteractionHandler {
  readonly name: string;
  canHandle(name: InteractionEventName): boolean;
  tryHandle<Name extends InteractionEventName>(
    name: Name,
    event: InteractionEvents[Name],
    context: InteractionExecutionContext,
  ): void;
  setCallback<Name extends InteractionEventName>(name: Name, callback: HandlerCallback<Name>): void;
  removeCallback(name: InteractionEventName): void;
}

export type LayerFilter<Name extends InteractionEventName = InteractionEventName> = (
  event: InteractionEvents[Name],
  context: InteractionFilterContext,
  /** What the layer that asked for this filter passed on; the camera takes true as "whatever the button". */
  extra?: unknown,
) => unknown;
export interface ToolFilterOptions {
  /** Presses of other buttons reach the tool too, instead of the camera. */
  takesAnyButton?: boolean;
}

export type LayerFilters = { [Name in InteractionEventName]?: LayerFilter<Name> };

export interface InteractionLayer {
  readonly id: LayerIdentifier;
  hasFilter(name: InteractionEventName): boolean;
  tryExecuteFilter<Name extends InteractionEventName>(
    name: Name,
    event: InteractionEvents[Name],
    context: InteractionFilterContext,
    extra?: unknown,
  ): unknown;
  setFilter<Name extends InteractionEventName>(name: Name, filter: LayerFilter<Name>): void;
  removeFilter(name: InteractionEventName): void;
  /** Sets each filter given and leaves the others. */
  setFilters(filters: LayerFilters): void;
}

export interface InteractionLayers {
  readonly ruler: InteractionLayer;
  readonly gizmo: InteractionLayer;
  readonly picking: InteractionLayer;
  readonly tool: InteractionLayer;
  readonly scene: InteractionLayer;
  readonly rectangleSelection: InteractionLayer;
  readonly lassoSelection: InteractionLayer;
  readonly camera: InteractionLayer;
  readonly referenceImage: InteractionLayer;
}

/** A layer, its identifier, or its name among the layers. The scan only remembers identifiers and layers. */
export type LayerReference = InteractionLayer | LayerIdentifier | keyof InteractionLayers;

/** What a filter can do with the event it was asked about. */
export interface InteractionFilterContext {
  readonly discarded: boolean;
  readonly completed: boolean;
  /** A filter that only wants to see the release takes it back, and lower layers get the event too. */
  accepted: boolean;
  readonly eventHandled: boolean;
  readonly selectedHandler: InteractionHandler | undefined;
  selectHandler(handler: InteractionHandler): void;
  prepareHandler(name: string, callbacks: HandlerCallbacks): void;
  startNewInteraction(interaction: Interaction): void;
  startInteractionUsingEvent(event: PointerLike | TouchEvent): void;
  startNewInteractionWithPreparedHandler(interaction: Interaction, name: string, callbacks: HandlerCallbacks): void;
  startInteractionWithPreparedHandlerUsingEvent(
    event: PointerLike | TouchEvent,
    name: string,
    callbacks: HandlerCallbacks,
  ): void;
  markEventHandled(): void;
  discard(): void;
  complete(): void;
  completeInteraction(): void;
  ensureForInteraction(event?: PointerLike): Interaction | undefined;
  getCurrentInteraction(): Interaction | undefined;
  hasCustomizedInteraction(): boolean;
  wasLayerFilterInvoked(layer: LayerReference): boolean;
  invokeLayerFilter<Name extends InteractionEventName>(
    layer: LayerReference,
    name: Name,
    event: InteractionEvents[Name],
    extra?: unknown,
  ): boolean;
  updateInteractionHandlerIfSet(update?: (handler: InteractionHandler) => void): boolean;
  getCurrentInteractionHandler(): InteractionHandler | undefined;
}

/** What the handler of an interaction can do while it handles an event. */
export interface InteractionExecutionContext {
  readonly completed: boolean;
  readonly layerScanSkipped: boolean;
  completeInteractionAndDetachHandler(): void;
  skipLayersFlow(): void;
  initiateLayersProcessing<Name extends InteractionEventName>(name: Name, event: InteractionEvents[Name]): void;
  getCurrentInteraction(): Interaction | undefined;
  getCurrentInteractionHandler(): InteractionHandler | undefined;
  callHandlerForEvent<Name extends InteractionEventName>(name: Name, event: InteractionEvents[Name]): boolean;
  invokeLayerFilter<Name extends InteractionEventName>(
    layer: LayerReference,
    name: Name,
    event: InteractionEvents[Name],
  ): InteractionFilterContext;
}

/** Decides who gets each pointer event of the canvas. Features install filters on layers and never listen themselves. */
export interface InteractionService {
  readonly KnownLayerIdentifiers: {
    readonly Ruler: 'RULER';
    readonly Gizmo: 'GIZMO';
    readonly Picking: 'OBJECTS PICKING';
    readonly ToolHelper: 'TOOL HELPER';
    readonly Scene: 'SCENE';
    readonly RectangleSelection: 'RECTANGLE SELECTION';
    readonly LassoSelection: 'LASSO SELECTION';
    readonly Camera: 'CAMERA';
    readonly ReferenceImage: 'REFERENCE IMAGE';
  };
  readonly layers: InteractionLayers;
  /** An interaction that starts where the event happened. */
  readonly Interaction: new (
    event?: PointerLike,
  ) => Interaction;
  readonly InteractionHandler: new (name: string, callbacks: HandlerCallbacks) => InteractionHandler;
  readonly InteractionLayer: new (id: LayerIdentifier) => InteractionLayer;
  readonly InteractionFilterContext: new () => InteractionFilterContext;
  readonly InteractionExecutionContext: new () => InteractionExecutionContext;
  isInteractionInProgress(): boolean;
  callMouseDownFunctions(event: PointerLike): void;
  callMouseEnterFunctions(event: PointerLike): void;
  callMouseMoveFunctions(event: PointerLike): void;
  callMouseUpFunctions(event: PointerLike): void;
  callMouseOutFunctions(event: PointerLike): void;
  callDblClickFunctions(event: PointerLike): void;
  callMouseWheelFunctions(event: WheelEvent): void;
  callDOMMouseScrollFunctions(event: WheelEvent): void;
  callTouchStartFunctions(event: TouchEvent): void;
  callTouchMoveFunctions(event: TouchEvent): void;
  callTouchEndFunctions(event: TouchEvent): void;
  /**
   * Installs a tool's filters on the layer "tool". Presses of other buttons go to the camera, as users expect
   * while a tool runs. Answers the function that takes the filters away again; call it on every way out.
   */
  attachToolFilters(filters: LayerFilters, options?: ToolFilterOptions): () => void;
  /** The same in the gizmo layer, for handles that a tool shows in the view. */
  attachGizmoFilters(filters: LayerFilters): () => void;
  /**
   * Tells when the left button or a finger is released, which may happen anywhere, or never within this window: then
   * there is no event. It comes after the press also when that had to wait. Answers the way back.
   */
  listenToReleases(release: (event?: MouseEvent) => void): () => void;
}

declare module '../../core/services' {
  interface ServiceMap {
    interactionService: InteractionService;
  }
}

const LAYER_IDENTIFIERS = {
  Ruler: 'RULER',
  Gizmo: 'GIZMO',
  Picking: 'OBJECTS PICKING',
  ToolHelper: 'TOOL HELPER',
  Scene: 'SCENE',
  RectangleSelection: 'RECTANGLE SELECTION',
  LassoSelection: 'LASSO SELECTION',
  Camera: 'CAMERA',
  ReferenceImage: 'REFERENCE IMAGE',
} as const;

Services.addFactory('interactionService', [
  'uiHelper',
  (uiHelper): InteractionService => {
    const dispatcher = new PointerDispatcher((event) => offsetOf(uiHelper, event));
    const { layers } = dispatcher;
    const gate = createGestureGate();
    const call =
      <Name extends InteractionEventName>(name: Name) =>
      (event: InteractionEvents[Name]) =>
        gate(name, () => dispatcher.dispatch(name, event));
    return {
      KnownLayerIdentifiers: LAYER_IDENTIFIERS,
      layers,
      Interaction: dispatcher.Interaction,
      InteractionHandler: Handler,
      InteractionLayer: Layer,
      InteractionFilterContext: class extends FilterContext {
        constructor() {
          super(dispatcher);
        }
      },
      InteractionExecutionContext: class extends ExecutionContext {
        constructor() {
          super(dispatcher);
        }
      },
      isInteractionInProgress: () => dispatcher.interaction !== undefined,
      callMouseDownFunctions: call('mousedown'),
      callMouseEnterFunctions: call('mouseenter'),
      callMouseMoveFunctions: call('mousemove'),
      callMouseUpFunctions: call('mouseup'),
      callMouseOutFunctions: call('mouseout'),
      callDblClickFunctions: call('dblclick'),
      callMouseWheelFunctions: call('mousewheel'),
      callDOMMouseScrollFunctions: call('DOMMouseScroll'),
      callTouchStartFunctions: call('touchstart'),
      callTouchMoveFunctions: call('touchmove'),
      callTouchEndFunctions: call('touchend'),
      attachToolFilters: (filters, options) => attachToolFilters(layers.tool, filters, options),
      attachGizmoFilters: (filters) => attachToolFilters(layers.gizmo, filters),
      listenToReleases(release) {
        const listening = new AbortController();
        const { signal } = listening;
        const pass = (event?: MouseEvent) => gate('mouseup', () => signal.aborted || release(event));
        window.addEventListener('mouseup', (event) => event.button === 0 && pass(event), { capture: true, signal });
        window.addEventListener('touchend', () => pass(), { capture: true, signal });
        window.addEventListener('blur', () => pass(), { signal });
        return () => listening.abort();
      },
    };
  },
]);
