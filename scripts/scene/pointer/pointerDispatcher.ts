import type {
  HandlerCallback,
  HandlerCallbacks,
  Interaction,
  InteractionEventName,
  InteractionEvents,
  InteractionExecutionContext,
  InteractionFilterContext,
  InteractionHandler,
  InteractionLayer,
  InteractionLayers,
  LayerFilter,
  LayerFilters,
  LayerIdentifier,
  LayerReference,
  PointerLike,
  ToolFilterOptions,
} from './interactionService';

type AnyFilter = LayerFilter<never>;
type AnyCallback = HandlerCallback<never>;

/** After these the user holds nothing any more. */
const RELEASES: readonly InteractionEventName[] = ['mouseup', 'mouseout', 'touchend'];

export class Layer implements InteractionLayer {
  readonly id: LayerIdentifier;
  readonly #filters = new Map<InteractionEventName, AnyFilter>();

  constructor(id: LayerIdentifier) {
    this.id = id;
  }

  hasFilter(name: InteractionEventName): boolean {
    return this.#filters.has(name);
  }

  tryExecuteFilter<Name extends InteractionEventName>(
    name: Name,
    event: InteractionEvents[Name],
    context: InteractionFilterContext,
    extra?: unknown,
  ): unknown {
    const filter = this.#filters.get(name) as LayerFilter<Name> | undefined;
    return filter?.(event, context, extra);
  }

  setFilter<Name extends InteractionEventName>(name: Name, filter: LayerFilter<Name>): void {
    this.#filters.set(name, filter);
  }

  getFilter(name: InteractionEventName): AnyFilter | undefined {
    return this.#filters.get(name);
  }

  removeFilter(name: InteractionEventName): void {
    this.#filters.delete(name);
  }

  setFilters(filters: LayerFilters): void {
    for (const [name, filter] of Object.entries(filters)) this.#filters.set(name as InteractionEventName, filter);
  }
}

export class Handler implements InteractionHandler {
  readonly name: string;
  readonly #callbacks: Map<InteractionEventName, AnyCallback>;

  constructor(name: string, callbacks: HandlerCallbacks) {
    this.name = name;
    this.#callbacks = new Map(Object.entries(callbacks) as [InteractionEventName, AnyCallback][]);
  }

  canHandle(name: InteractionEventName): boolean {
    return this.#callbacks.has(name);
  }

  tryHandle<Name extends InteractionEventName>(
    name: Name,
    event: InteractionEvents[Name],
    context: InteractionExecutionContext,
  ): void {
    const callback = this.#callbacks.get(name) as HandlerCallback<Name> | undefined;
    callback?.(event, context);
  }

  setCallback<Name extends InteractionEventName>(name: Name, callback: HandlerCallback<Name>): void {
    this.#callbacks.set(name, callback);
  }

  removeCallback(name: InteractionEventName): void {
    this.#callbacks.delete(name);
  }
}

/** What a filter can do with the event it was asked about. */
export class FilterContext implements InteractionFilterContext {
  discarded = false;
  completed = false;
  accepted = false;
  eventHandled = false;
  selectedHandler: InteractionHandler | undefined;
  interaction: Interaction | undefined;
  readonly #dispatcher: PointerDispatcher;
  /** Under the reference they were asked by: the scan compares identifiers. */
  readonly #invokedLayers = new Set<LayerReference>();

  constructor(dispatcher: PointerDispatcher) {
    this.#dispatcher = dispatcher;
  }

  get isSettled(): boolean {
    return this.accepted || this.discarded || this.completed || this.eventHandled;
  }

  selectHandler(handler: InteractionHandler): void {
    this.accepted = true;
    this.selectedHandler = handler;
  }

  prepareHandler(name: string, callbacks: HandlerCallbacks): void {
    this.selectHandler(new Handler(name, callbacks));
  }

  startNewInteraction(interaction: Interaction): void {
    this.interaction = interaction;
    this.#dispatcher.interaction = interaction;
    this.accepted = true;
  }

  startInteractionUsingEvent(event: PointerLike | TouchEvent): void {
    this.startNewInteraction(new this.#dispatcher.Interaction(event));
  }

  startNewInteractionWithPreparedHandler(interaction: Interaction, name: string, callbacks: HandlerCallbacks): void {
    this.startNewInteraction(interaction);
    this.prepareHandler(name, callbacks);
  }

  startInteractionWithPreparedHandlerUsingEvent(
    event: PointerLike | TouchEvent,
    name: string,
    callbacks: HandlerCallbacks,
  ): void {
    this.startInteractionUsingEvent(event);
    this.prepareHandler(name, callbacks);
  }

  markEventHandled(): void {
    this.eventHandled = true;
  }

  discard(): void {
    this.discarded = true;
  }

  complete(): void {
    this.eventHandled = true;
    this.completed = true;
  }

  completeInteraction(): void {
    this.interaction = undefined;
    this.#dispatcher.interaction = undefined;
  }

  ensureForInteraction(): Interaction | undefined {
    this.interaction ??= this.#dispatcher.interaction;
    return this.interaction;
  }

  getCurrentInteraction(): Interaction | undefined {
    return this.interaction ?? this.#dispatcher.interaction;
  }

  hasCustomizedInteraction(): boolean {
    return this.interaction !== undefined;
  }

  wasLayerFilterInvoked(layer: LayerReference): boolean {
    return this.#invokedLayers.has(layer);
  }

  invokeLayerFilter<Name extends InteractionEventName>(
    reference: LayerReference,
    name: Name,
    event: InteractionEvents[Name],
    extra?: unknown,
  ): boolean {
    const layer = this.#dispatcher.resolveLayer(reference);
    if (!layer.hasFilter(name)) return false;
    layer.tryExecuteFilter(name, event, this, extra);
    this.#invokedLayers.add(reference);
    return true;
  }

  updateInteractionHandlerIfSet(update?: (handler: InteractionHandler) => void): boolean {
    const { handler } = this.#dispatcher;
    if (!update || !handler) return false;
    update(handler);
    return true;
  }

  getCurrentInteractionHandler(): InteractionHandler | undefined {
    return this.#dispatcher.handler;
  }
}

/** What the handler of an interaction can do while it handles an event. */
export class ExecutionContext implements InteractionExecutionContext {
  completed = false;
  layerScanSkipped = false;
  readonly #dispatcher: PointerDispatcher;

  constructor(dispatcher: PointerDispatcher) {
    this.#dispatcher = dispatcher;
  }

  completeInteractionAndDetachHandler(): void {
    this.completed = true;
  }

  skipLayersFlow(): void {
    this.layerScanSkipped = true;
  }

  initiateLayersProcessing<Name extends InteractionEventName>(name: Name, event: InteractionEvents[Name]): void {
    this.#dispatcher.dispatch(name, event, true);
  }

  getCurrentInteraction(): Interaction | undefined {
    return this.#dispatcher.interaction;
  }

  getCurrentInteractionHandler(): InteractionHandler | undefined {
    return this.#dispatcher.handler;
  }

  callHandlerForEvent<Name extends InteractionEventName>(name: Name, event: InteractionEvents[Name]): boolean {
    const { handler } = this.#dispatcher;
    if (!handler?.canHandle(name)) return false;
    handler.tryHandle(name, event, this);
    return true;
  }

  invokeLayerFilter<Name extends InteractionEventName>(
    layer: LayerReference,
    name: Name,
    event: InteractionEvents[Name],
  ): InteractionFilterContext {
    const context = new FilterContext(this.#dispatcher);
    context.invokeLayerFilter(layer, name, event);
    return context;
  }
}

/** Passes each event to the interaction in progress, then through the layers until one takes it. */
export class PointerDispatcher {
  interaction: Interaction | undefined;
  handler: InteractionHandler | undefined;
  readonly Interaction: new (
    event?: PointerLike | TouchEvent,
  ) => Interaction;
  readonly layers = {
    ruler: new Layer('RULER'),
    rectangleSelection: new Layer('RECTANGLE SELECTION'),
    lassoSelection: new Layer('LASSO SELECTION'),
    gizmo: new Layer('GIZMO'),
    tool: new Layer('TOOL HELPER'),
    picking: new Layer('OBJECTS PICKING'),
    referenceImage: new Layer('REFERENCE IMAGE'),
    scene: new Layer('SCENE'),
    camera: new Layer('CAMERA'),
  } satisfies InteractionLayers;
  /** First asked first: the layers as they are written above. */
  readonly #priority = Object.values(this.layers);

  constructor(getOffset: (event: PointerLike | TouchEvent) => { x: number; y: number }) {
    this.Interaction = class implements Interaction {
      initialX = 0;
      initialY = 0;
      currentX = 0;
      currentY = 0;
      button = 0;
      wheelValue = 0;
      target: unknown;
      gizmo: unknown;
      helper: unknown;
      targetPoint: unknown;
      effectDirection: unknown;

      constructor(event?: PointerLike | TouchEvent) {
        if (!event) return;
        const { x, y } = getOffset(event);
        this.initialX = x;
        this.initialY = y;
        this.button = event.which;
      }
    };
  }

  dispatch<Name extends InteractionEventName>(name: Name, event: InteractionEvents[Name], skipHandler = false): void {
    if (!skipHandler && this.#isHeldFrom(name, event)) return;
    const execution = new ExecutionContext(this);
    if (!skipHandler) this.#handle(name, event, execution);
    if (!execution.layerScanSkipped) {
      const filter = this.#scan(name, event);
      if (filter.interaction) this.interaction = filter.interaction;
      if (filter.accepted) {
        this.handler = filter.selectedHandler;
        const own = new ExecutionContext(this);
        this.#handle(name, event, own);
        if (own.completed) this.#end();
        return;
      }
    }
    if (execution.completed) this.#end();
  }

  resolveLayer(reference: LayerReference | undefined): InteractionLayer {
    if (!reference) throw new Error('Interactions layer id is not specified');
    if (reference instanceof Layer) return reference;
    const layer =
      this.#priority.find(({ id }) => id === reference) ??
      (Object.hasOwn(this.layers, String(reference)) ? this.layers[reference as keyof InteractionLayers] : undefined);
    if (!layer) throw new Error(`Unknown interactions layer id: ${reference}`);
    return layer;
  }

  /** A second button or finger would hand the pointer to somebody else half way, or end a drag that is still held. */
  #isHeldFrom(name: InteractionEventName, { which }: InteractionEvents[InteractionEventName]): boolean {
    const { interaction, handler } = this;
    if (!interaction || !handler || handler.canHandle('mousedown')) return false;
    return name === 'mousedown' || name === 'touchstart' || (name === 'mouseup' && which !== interaction.button);
  }

  #handle<Name extends InteractionEventName>(name: Name, event: InteractionEvents[Name], context: ExecutionContext) {
    if (!this.handler?.canHandle(name)) return;
    try {
      this.handler.tryHandle(name, event, context);
    } catch (error) {
      // Otherwise the drag would go on without a button held.
      if (context.completed || RELEASES.includes(name)) this.#end();
      throw error;
    }
  }

  #scan<Name extends InteractionEventName>(name: Name, event: InteractionEvents[Name]): FilterContext {
    const context = new FilterContext(this);
    for (const layer of this.#priority) {
      if (!context.wasLayerFilterInvoked(layer.id) && !context.wasLayerFilterInvoked(layer)) {
        const answer = layer.tryExecuteFilter(name, event, context);
        if (answer instanceof this.Interaction) context.startNewInteraction(answer);
        if (context.interaction) this.interaction = context.interaction;
      }
      if (context.isSettled) break;
    }
    return context;
  }

  #end(): void {
    this.interaction = undefined;
    this.handler = undefined;
  }
}

/** A filter as `attachToolFilters` installed it. */
interface Attachment {
  covered: AnyFilter | undefined;
  isOver: boolean;
}

const attachments = new WeakMap<AnyFilter, Attachment>();

/** Filters that ended while they were covered are passed over. */
function findInUse(filter: AnyFilter | undefined): AnyFilter | undefined {
  const attachment = filter && attachments.get(filter);
  return attachment?.isOver ? findInUse(attachment.covered) : filter;
}

function attachFilter(layer: Layer, name: InteractionEventName, filter: AnyFilter): () => void {
  const installed: AnyFilter = (...args) => filter(...args);
  const attachment = { covered: layer.getFilter(name), isOver: false };
  attachments.set(installed, attachment);
  layer.setFilters({ [name]: installed });
  return () => {
    attachment.isOver = true;
    if (layer.getFilter(name) !== installed) return;
    const covered = findInUse(attachment.covered);
    if (covered) layer.setFilters({ [name]: covered });
    else layer.removeFilter(name);
  };
}

/**
 * Installs the filters of a tool, or of a panel's drag that borrows the layer. Presses of other buttons than the left
 * one go to the camera, as users expect while a tool runs. Answers what gives back the filters that were there, unless
 * another tool has put its own in their place.
 */
export function attachToolFilters(layer: Layer, filters: LayerFilters, options: ToolFilterOptions = {}): () => void {
  const installed: LayerFilters = { ...filters };
  const { mousedown } = filters;
  if (mousedown && !options.takesAnyButton) {
    installed.mousedown = (event, context, extra) => {
      if (event.which === 1) return mousedown(event, context, extra);
      context.invokeLayerFilter('CAMERA', 'mousedown', event, true);
      if (!context.accepted) context.markEventHandled();
    };
  }
  const entries = Object.entries(installed) as [InteractionEventName, AnyFilter][];
  const ends = entries.map(([name, filter]) => attachFilter(layer, name, filter));
  return () => {
    for (const end of ends) end();
  };
}
