/** Answers true when it has consumed the event. */
type CanvasHandler<Type extends keyof HTMLElementEventMap> = (event: HTMLElementEventMap[Type]) => boolean;

interface Entry {
  /** Called only with events of the type under which it is listed. */
  handler(event: Event): boolean;
  priority: number;
}

/** The browser ends every drag with a click. */
const LONGEST_CLICK = 4;

/** Offers the events of a canvas to handlers, the highest priority first, until one consumes it. */
export class CanvasEvents {
  isPaused = false;
  readonly #canvas: HTMLElement;
  readonly #entries = new Map<string, Entry[]>();
  readonly #ending = new AbortController();
  #press = { x: 0, y: 0 };
  #hasDragged = false;

  constructor(canvas: HTMLElement) {
    this.#canvas = canvas;
    const { signal } = this.#ending;
    const press = ({ clientX: x, clientY: y }: PointerEvent) => {
      this.#press = { x, y };
      this.#hasDragged = false;
    };
    const move = ({ clientX, clientY }: PointerEvent) => {
      this.#hasDragged ||= Math.hypot(clientX - this.#press.x, clientY - this.#press.y) > LONGEST_CLICK;
    };
    canvas.addEventListener('pointerdown', press, { signal });
    canvas.ownerDocument.addEventListener('pointermove', move, { signal });
  }

  add<Type extends keyof HTMLElementEventMap>(type: Type, handler: CanvasHandler<Type>, priority: number): void {
    if (!this.#entries.has(type)) {
      this.#canvas.addEventListener(type, (event) => this.#dispatch(event), {
        passive: false,
        signal: this.#ending.signal,
      });
    }
    const entries = [...(this.#entries.get(type) ?? []), { handler, priority }];
    this.#entries.set(
      type,
      entries.sort((one, other) => other.priority - one.priority),
    );
  }

  remove<Type extends keyof HTMLElementEventMap>(type: Type, handler: CanvasHandler<Type>): void {
    const entries = this.#entries.get(type);
    if (entries)
      this.#entries.set(
        type,
        entries.filter((entry) => entry.handler !== handler),
      );
  }

  destructor(): void {
    this.#ending.abort();
  }

  #dispatch(event: Event): void {
    if (this.isPaused || (event.type === 'click' && this.#hasDragged)) return;
    this.#entries.get(event.type)?.some(({ handler }) => handler(event));
  }
}
