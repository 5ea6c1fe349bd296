import type { BrowserDetector } from '../../core/browser/browserDetector';
import { Services } from '../../core/services';
import type { UIHelper } from '../../ui/uiHelper';
import { hideToasts } from '../../ui/widgets/toasts';
import type { InteractionService, PointerLike } from './interactionService';
import { watchWay } from './pointerWay';

type MouseName = 'mousedown' | 'mousemove' | 'mouseup';

/** By how many pixels a finger that rests may move. */
const TREMBLE = 10;
/** Between the taps of a double tap, in milliseconds and pixels. */
const DOUBLE_TAP = { time: 500, way: 30 };

function stop(event: Event): void {
  event.stopPropagation();
  if (event.cancelable) event.preventDefault();
}

/** One finger works like the left button. */
function toPointer(name: MouseName, event: TouchEvent, detail: number): PointerLike {
  const touch = event.touches[0] ?? event.changedTouches[0];
  return {
    type: name,
    which: 1,
    clientX: Math.round(touch.clientX),
    clientY: Math.round(touch.clientY),
    screenX: Math.round(touch.screenX),
    screenY: Math.round(touch.screenY),
    target: touch.target,
    altKey: event.altKey,
    ctrlKey: event.ctrlKey,
    shiftKey: event.shiftKey,
    metaKey: event.metaKey,
    detail,
    defaultPrevented: true,
    preventDefault: () => {},
    stopPropagation: () => {},
  };
}

function importDroppedFiles({ dataTransfer }: DragEvent): void {
  // Pictures and texts of a page can be dropped, too.
  if (!dataTransfer?.files.length) return;
  const { toolsAPI, notificationsManager, localizationService } = Services;
  if (toolsAPI.complexTransform.chosen()) {
    const toolName = toolsAPI.activeTool()?.getName() ?? '';
    notificationsManager.warning(
      localizationService.tryResolveTemplateString('messages/dragAndDropBlockedByTool', { toolName }),
    );
    return;
  }
  const { files, items } = dataTransfer;
  void Services.importExportService.import(undefined, files).then(() => items.clear());
}

/** Turns what happens on the canvas into calls of the pointer layers. */
export function listenToCanvas(
  canvas: HTMLCanvasElement,
  interactions: InteractionService,
  detector: Pick<BrowserDetector, 'isFirefox' | 'computeMouseWheelPercentage'>,
  uiHelper: Pick<UIHelper, 'removeClassBySelector'>,
): void {
  const handle: Record<MouseName, (event: PointerLike) => void> = {
    mousedown(event) {
      // Only here: what the release does may open a field for the next keys.
      canvas.focus();
      interactions.callMouseDownFunctions(event);
      hideToasts();
    },
    mousemove: interactions.callMouseMoveFunctions,
    mouseup(event) {
      uiHelper.removeClassBySelector(`#${canvas.id}`, 'cursor-move');
      interactions.callMouseUpFunctions(event);
    },
  };
  /** A double-click on a button that closes its dialog ends in the view behind it, and isn't meant for that. */
  let hasBegunElsewhere = false;
  const watchStart = ({ detail, target }: MouseEvent) => {
    if (detail < 2) hasBegunElsewhere = target !== canvas;
  };
  document.addEventListener('mousedown', watchStart, { capture: true });
  const rememberWay = watchWay(canvas);
  for (const name of ['mousedown', 'mousemove', 'mouseup'] as const) {
    canvas.addEventListener(name, (event) => {
      stop(event);
      if (name === 'mousemove') rememberWay(event);
      if (name !== 'mousedown' || event.detail < 2 || !hasBegunElsewhere) handle[name](event);
    });
  }
  canvas.addEventListener('dblclick', interactions.callDblClickFunctions);
  canvas.addEventListener('mouseout', interactions.callMouseOutFunctions);
  canvas.addEventListener('mouseenter', interactions.callMouseEnterFunctions);
  canvas.addEventListener('contextmenu', stop);
  canvas.addEventListener('dragover', stop);
  canvas.addEventListener('drop', (event) => {
    stop(event);
    importDroppedFiles(event);
  });

  const listenToWheel = (name: 'mousewheel' | 'DOMMouseScroll', call: (event: WheelEvent) => void) =>
    canvas.addEventListener(
      name,
      (event) => {
        const wheel = event as WheelEvent;
        stop(wheel);
        call(wheel);
        // The view has moved under the pointer, which may mean something else now.
        if (wheel.buttons === 0) handle.mousemove(wheel);
      },
      { passive: false },
    );
  listenToWheel('mousewheel', interactions.callMouseWheelFunctions);
  if (detector.isFirefox) {
    listenToWheel('DOMMouseScroll', interactions.callDOMMouseScrollFunctions);
    // Otherwise Firefox tells by itself how far fingers that go sideways have drifted up or down.
    canvas.addEventListener(
      'wheel',
      (event) => detector.computeMouseWheelPercentage(event) === 0 && event.preventDefault(),
      { passive: false },
    );
  }
  listenToTouches(canvas, interactions, handle, rememberWay);
}

/**
 * Two fingers that are to turn the view never land at once. What the first one does waits until it has really moved or
 * is lifted: else it would have drawn something, or taken hold of a handle, when the second one comes.
 */
class RestingFinger {
  #press: PointerLike | undefined;
  readonly #waiting: (() => void)[] = [];

  constructor() {
    // The tools listen for this and for what follows it, to end what the press has begun.
    window.addEventListener('pointerup', () => this.#act(), { capture: true });
    window.addEventListener('pointercancel', () => this.forget(), { capture: true });
  }

  /** `act` is what a press, a move or the release of a single finger does. */
  take(event: PointerLike, act: () => void): void {
    if (event.type === 'mousedown') {
      this.forget();
      this.#press = event;
    }
    this.#waiting.push(act);
    if (event.type === 'mouseup' || !this.#isResting(event)) this.#act();
  }

  forget(): void {
    this.#press = undefined;
    this.#waiting.length = 0;
  }

  #isResting({ clientX, clientY }: PointerLike): boolean {
    const press = this.#press;
    return press !== undefined && Math.hypot(clientX - press.clientX, clientY - press.clientY) <= TREMBLE;
  }

  #act(): void {
    this.#press = undefined;
    for (const act of this.#waiting.splice(0)) act();
  }
}

function watchMouse(): () => boolean {
  let isHeld = false;
  for (const name of ['pointerdown', 'pointermove', 'pointerup'] as const) {
    const watch = ({ pointerType, buttons }: PointerEvent) => {
      if (pointerType === 'mouse') isHeld = buttons !== 0;
    };
    window.addEventListener(name, watch, { capture: true });
  }
  window.addEventListener('blur', () => {
    isHeld = false;
  });
  return () => isHeld;
}

/** Answers how many taps have followed each other at one place, which touches don't tell as clicks do. */
function createTapCounter(): (event: TouchEvent) => number {
  let count = 0;
  let latest = { time: Number.NEGATIVE_INFINITY, x: 0, y: 0 };
  return ({ type, timeStamp: time, touches: [touch] }) => {
    if (type === 'touchstart' && touch) {
      const { clientX: x, clientY: y } = touch;
      const isNear = Math.hypot(x - latest.x, y - latest.y) <= DOUBLE_TAP.way;
      count = isNear && time - latest.time <= DOUBLE_TAP.time ? count + 1 : 1;
      latest = { time, x, y };
    }
    return count;
  };
}

function listenToTouches(
  canvas: HTMLCanvasElement,
  interactions: InteractionService,
  handle: Record<MouseName, (event: PointerLike) => void>,
  rememberWay: (move: PointerLike) => void,
): void {
  const pairs = [
    ['touchstart', 'mousedown', interactions.callTouchStartFunctions],
    ['touchmove', 'mousemove', interactions.callTouchMoveFunctions],
    ['touchend', 'mouseup', interactions.callTouchEndFunctions],
    // The system has taken the fingers away: what they held ends where it is, or the next tap would drag it on.
    ['touchcancel', 'mouseup', interactions.callTouchEndFunctions],
  ] as const;
  const finger = new RestingFinger();
  const countTaps = createTapCounter();
  const isMouseHeld = watchMouse();
  /** A finger that brushes the screen would drag on, and let go, what the mouse holds. */
  let isBesideMouse = false;
  for (const [touchName, mouseName, callTouch] of pairs) {
    canvas.addEventListener(
      touchName,
      (event) => {
        const { touches, changedTouches } = event;
        if (touchName === 'touchstart') isBesideMouse = isMouseHeld();
        if (isBesideMouse) {
          stop(event);
          return;
        }
        if (touches.length === 0 || (changedTouches.length === 1 && touches.length !== 2)) {
          const pointer = toPointer(mouseName, event, countTaps(event));
          if (mouseName === 'mousemove') rememberWay(pointer);
          finger.take(pointer, () => handle[mouseName](pointer));
        } else if (touches.length === 2) {
          if (touchName === 'touchstart') finger.forget();
          callTouch(event);
        }
        stop(event);
      },
      { capture: true, passive: false },
    );
  }
}
