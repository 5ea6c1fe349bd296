/*
 * Carries a pointer gesture from press to release and hands the finished stroke to a subclass. A
 * press passes the filter on the interaction layer, which registers the handlers for moving,
 * releasing and leaving; moves collect points, and the release turns them into a stroke. The list
 * of points and the abort controller of the drag are the shared state: they are set when a drag
 * begins and cleared at its end, however it ends. Subclasses supply the drawing, the selecting and
 * the claim to the marquee's button.
 */
import { Services } from '../../core/services';
import { text, warn } from '../../core/texts';
import type {
  InteractionExecutionContext,
  InteractionFilterContext,
  InteractionLayer,
  PointerLike,
} from '../../scene/pointer/interactionService';
import { offsetOf } from '../../scene/pointer/pointerOffset';
import { wayOf } from '../../scene/pointer/pointerWay';
import type { RegionPickingModeName } from '../../tools/regionPickingModes';
import { giveUpOnEscape } from '../../ui/keys/escapeFromHold';
import { ClickPreferences } from '../clickPreferences';
import { type Corners, hasExtent } from '../frustumSelectionService';
import { tellPickFailure } from '../gpuSelectionService';
import { controller } from '../regions/regionRecord';

export interface ScreenPoint {
  x: number;
  y: number;
}

/** A gesture at its release. */
export interface Stroke {
  /** Where it began and where it ended, in pixels of the whole canvas. */
  corners: Corners;
  /** Nothing was drawn that could take anything. */
  isClick: boolean;
  /**
   * The picking mode at the release, not the one at the press.
   */
  mode: RegionPickingModeName;
  /**
   * Set by alt, ctrl or meta held at the release.
   */
  deselect: boolean;
  /**
   * Comes from the click preferences of the gesture, not from a key.
   */
  multi: boolean;
  shift: boolean;
}

const CURSOR_CLASS = 'margueeSelectionCursor';
/** These give the marquee's button a use of their own. */
const TOOLS_WITH_OWN_BUTTON = ['snap', 'addDetails', 'align', 'revolve', 'cutWithPlane', 'mirror'];

/**
 * Functions, so that a text is looked up when the hint is shown. For a mode that isn't listed,
 * switching on leaves the current hint as it is.
 */
const HINTS: Partial<Record<RegionPickingModeName, () => string>> = {
  findFace: () => text('tooltips/selectionCube/marqueeFaceSelectionHover'),
  findVertex: () => text('tooltips/selectionCube/marqueeVertexSelectionHover'),
  findPolygon: () => text('tooltips/selectionCube/marqueePolygonSelectionHover'),
  findEdge: () => text('tooltips/selectionCube/marqueeEdgeSelectionHover'),
  findObject: () => text('tooltips/selectionCube/marqueeObjectSelectionHover'),
};

/** From the active view to the whole canvas, over which ids are drawn; also for a point on the border of two views. */
export function stretchFromView({ x, y }: ScreenPoint): ScreenPoint {
  const { activeView: view, width, height } = Services.mainService.getViewport();
  // The view's place and size are fractions of the canvas. On a canvas 1000 wide, x = 750 in a
  // view with left 0.5 and width 0.5 becomes (750 - 500) / 0.5 = 500: the middle of the view maps
  // to the middle of the canvas.
  return { x: (x - view.left * width) / view.width, y: (y - view.top * height) / view.height };
}

export function canUseGestures(): boolean {
  const { complexTransform, dynamicTransform } = Services.toolsAPI;
  // A paused drawing counts as free although its tool is still chosen.
  const isDrawingPaused = dynamicTransform.is('drawing') && dynamicTransform.isPaused();
  return isDrawingPaused || (!complexTransform.chosen() && !dynamicTransform.chosen());
}

/**
 * Where this holds, a press that can't start a gesture passes on without the warning that a tool
 * blocks it.
 */
function hasToolUseForButton(event: PointerLike): boolean {
  const { toolsAPI, uvUnwrappingService: uv } = Services;
  const { complexTransform, dynamicTransform } = toolsAPI;
  return (
    dynamicTransform.is('drawing') ||
    complexTransform.is('basicDrawing') ||
    complexTransform.is('sculpting') ||
    TOOLS_WITH_OWN_BUTTON.includes(toolsAPI.activeToolId() ?? '') ||
    (uv.isUnwrappingPartSelectionActive() && uv.isMouseOnViewport0(event))
  );
}

/** What marquee and lasso share: the sheet they are drawn on, their buttons, and the way from press to release. */
export abstract class SelectionGesture {
  /** Switched on, it takes the button that selects as well. */
  protected isActive = false;
  /** The pointer's way since the press, within the view. */
  protected points: ScreenPoint[] = [];
  readonly #name: string;
  readonly #overlayId: string;
  readonly #preferences: ClickPreferences;
  /**
   * Made on first need and reused from then on.
   */
  #overlay: HTMLCanvasElement | undefined;
  /**
   * Present exactly while a drag runs. Aborting it removes the listeners for losing focus and for
   * Escape.
   */
  #drag: AbortController | undefined;
  /**
   * Once set, getPen returns nothing, so what is on the overlay survives the clearing at the end
   * of the drag.
   */
  #isFrozen = false;

  constructor(name: string, overlayId: string, layer: InteractionLayer) {
    this.#name = name;
    this.#overlayId = overlayId;
    this.#preferences = new ClickPreferences(name);
    // Only the press is registered for good; the other handlers are passed along with each drag.
    layer.setFilter('mousedown', (event, context) => this.onMouseDown(event, context));
  }

  /**
   * Called after each move, when the new points have already been added.
   */
  protected abstract drawStroke(): void;
  /**
   * Runs inside the try of onMouseUp: an error thrown here is reported and the drag still ends.
   */
  protected abstract select(stroke: Stroke): void;
  /** Whether the marquee's button is this gesture's now. */
  protected abstract ownsMarqueeButton(): boolean;

  setUpcanvas(): boolean {
    const { rendererService, eventManagerService } = Services;
    // Without a parent there is nowhere to put the overlay, so nothing is created and a later call
    // can try again.
    if (!rendererService.canvas.parentElement) return false;
    this.#overlay ??= Object.assign(document.createElement('canvas'), {
      id: this.#overlayId,
      className: 'selection-overlay',
    });
    // On a repeated call this moves the existing overlay to its place behind the canvas instead of
    // adding a second one.
    rendererService.canvas.after(this.#overlay);
    this.updateDimensions();
    eventManagerService.hideSplashScreen();
    return true;
  }

  updateDimensions(
    width = Services.rendererService.canvas.width,
    height = Services.rendererService.canvas.height,
  ): void {
    // Setting the size of a canvas also erases it, even if the size stays the same.
    if (this.#overlay) Object.assign(this.#overlay, { width, height });
  }

  setSelectionCursor(on: boolean): void {
    // At rest the canvas's classes say which cursor shows.
    Services.rendererService.canvas.style.cursor = on ? 'crosshair' : '';
  }

  clear(x = 0, y = 0, width?: number, height?: number): void {
    const pen = this.getPen();
    pen?.clearRect(x, y, width ?? pen.canvas.width, height ?? pen.canvas.height);
  }

  freezeDrawing(): void {
    this.#isFrozen = true;
  }

  isSelectingRegion(): boolean {
    return this.#drag !== undefined;
  }

  /**
   * A gesture starts with the marquee's button if the subclass owns it, or with the selecting
   * button while switched on. A press that does neither returns unmarked, so that others can
   * handle it; a refused one is marked as handled after its message.
   */
  onMouseDown(event: PointerLike, context: InteractionFilterContext): void {
    const { toolsAPI, notificationsManager, uvUnwrappingService: uv } = Services;
    const isEnabled = toolsAPI.isRightClickSelectionEnabled();
    const isMarqueeButton = event.which === this.#preferences.marqueeButton;
    const startsAnyway =
      isMarqueeButton && (isEnabled || uv.isUnwrappingPartSelectionActive()) && this.ownsMarqueeButton();
    const startsSwitchedOn = this.isActive && isEnabled && event.which === this.#preferences.selectionButton;
    // Comes before the checks for starting, because a blocked tool would otherwise just make the
    // press fall through in silence.
    if (isMarqueeButton && !isEnabled && !hasToolUseForButton(event)) {
      warn('messages/gpuSelection/blockedByTool', { toolName: toolsAPI.activeToolName() });
      context.markEventHandled();
    } else if (!startsAnyway && !startsSwitchedOn) return;
    else if (controller()._transforming) {
      notificationsManager.info(text('messages/gpuSelection/blockedWhenGizmosInUse'));
      context.markEventHandled();
    } else this.#begin(event, context);
  }

  onMouseUp(event: PointerLike, context: InteractionExecutionContext): void {
    // A release after the drag has already ended, for instance through Escape, must not select
    // anything.
    if (!this.#drag) return;
    // The picking layer would take a release of its own button for a click.
    if (event.which === this.#preferences.selectionButton) context.skipLayersFlow();
    try {
      // The stroke is described first, since #end empties the points it is built from.
      this.#finish(this.#describeStroke(event));
    } catch (error) {
      tellPickFailure(error);
    } finally {
      this.#end(context);
    }
  }

  onMouseOut(_event: PointerLike, context: InteractionExecutionContext): void {
    // Gives the stroke up: the drag ends without selecting.
    this.#end(context);
  }

  protected getPen(): CanvasRenderingContext2D | undefined {
    // Tries to create the overlay late, in case no one has set it up. If that fails there is no
    // pen, and callers must cope with undefined.
    if (!this.#overlay) this.setUpcanvas();
    return this.#isFrozen ? undefined : (this.#overlay?.getContext('2d') ?? undefined);
  }

  protected switchTo(isActive: boolean): void {
    const { hintsManager, regionSelectionService, rendererService } = Services;
    this.isActive = isActive;
    rendererService.canvas.classList.toggle(CURSOR_CLASS, isActive);
    // Removes the inline cursor, which would otherwise override the class toggled above.
    this.setSelectionCursor(false);
    const hint = HINTS[regionSelectionService.getActivePickingModeName()];
    if (!isActive) hintsManager.clearGlobalHint();
    else if (hint) hintsManager.enforceGlobalHint(hint());
  }

  #begin(event: PointerLike, context: InteractionFilterContext): void {
    const { cameraService, mainService, uiHelper, interactionService, regionSelectionService } = Services;
    const start = offsetOf(uiHelper, event);
    // A drag that never saw its release is dropped here, so its listeners on the window don't pile
    // up.
    this.#drag?.abort();
    this.#drag = new AbortController();
    this.points = [start];
    const giveUp = () => interactionService.callMouseOutFunctions(event);
    window.addEventListener('blur', giveUp, { signal: this.#drag.signal });
    giveUpOnEscape(this.#drag.signal, giveUp);
    cameraService.setSelectionInProgressFlag(true);
    regionSelectionService.clearHighlight();
    this.clear();
    this.setSelectionCursor(true);
    // The view under the press becomes the active one before the first move, because moves are
    // clamped to it and the corners are later stretched from it.
    mainService.getViewport().setActiveView(start.x, start.y);
    cameraService.followActiveView();
    context.startInteractionWithPreparedHandlerUsingEvent(event, this.#name, {
      mousemove: (move, running) => this.#follow(move, running),
      mouseup: (release, running) => this.onMouseUp(release, running),
      mouseout: (leave, running) => this.onMouseOut(leave, running),
    });
  }

  #follow(event: PointerLike, context: InteractionExecutionContext): void {
    const viewport = Services.mainService.getViewport();
    // One event may stand for several positions; taking them all keeps a quick lasso from being
    // cut short at its bends.
    for (const move of wayOf(event)) {
      this.points.push(viewport.clampWithActiveView(offsetOf(Services.uiHelper, move)));
    }
    const { x: currentX, y: currentY } = this.points[this.points.length - 1];
    const interaction = context.getCurrentInteraction();
    // The running interaction gets the clamped position, so it agrees with the last point of the
    // stroke.
    if (interaction) Object.assign(interaction, { currentX, currentY });
    this.drawStroke();
    context.skipLayersFlow();
  }

  #describeStroke({ altKey, ctrlKey, metaKey, shiftKey }: PointerLike): Stroke {
    const [start, end] = [this.points[0], this.points[this.points.length - 1]].map(stretchFromView);
    // From the press to the release and not ordered: the marquee reads its kind from the
    // direction.
    const corners: Corners = [start.x, start.y, end.x, end.y];
    return {
      corners,
      isClick: this.points.length < 2 || (!hasExtent(...corners) && Services.mainService.isObjectSelectionModeOn()),
      mode: Services.regionSelectionService.getActivePickingModeName(),
      deselect: altKey || ctrlKey || metaKey,
      multi: this.#preferences.multi,
      shift: this.#preferences.isShiftDown || shiftKey,
    };
  }

  #finish(stroke: Stroke): void {
    const { toolsAPI, uvUnwrappingService: uv, frustumSelectionService } = Services;
    // While selecting by this button is disabled, only the choice of unwrapping parts can use the
    // stroke. During basic drawing it picks points of the drawing instead, provided it has an
    // extent.
    if (!toolsAPI.isRightClickSelectionEnabled()) {
      if (uv.isUnwrappingPartSelectionActive()) uv.handleFrustumSelection(...stroke.corners);
    } else if (!toolsAPI.complexTransform.is('basicDrawing')) this.select(stroke);
    else if (hasExtent(...stroke.corners)) {
      Services.drawingService.pickPoints(frustumSelectionService.initPlanes(...stroke.corners));
    }
  }

  #end(context: InteractionExecutionContext): void {
    // Also reached by a lost focus or Escape, so each step here has to work whether or not a
    // stroke was finished.
    this.#drag?.abort();
    this.#drag = undefined;
    this.points = [];
    Services.cameraService.setSelectionInProgressFlag(false);
    context.completeInteractionAndDetachHandler();
    this.clear();
    this.setSelectionCursor(false);
  }
}
