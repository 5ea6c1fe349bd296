import { format_friendly_seconds, type TimelineKeyframe, type TimelineLayer, type TimelineView } from './document';
import { type Drag, trackDrags } from './dragging';
import { MARGIN, placeOfTime, TICK_GAP, timeAtPlace } from './timeScale';

export const ROW_HEIGHT = 28;

const RULER_HEIGHT = 25;
const LABEL_GAP = 60;
const DIAMOND = 20;
const SCROLLER = { top: 3, height: 10 };
/** What the scroller shows beyond the end, in seconds. */
const ROOM_AFTER_END = 120;

/** Both keyframes of a bar, or the one of a diamond. */
interface Item {
  layer: number;
  keyframes: TimelineKeyframe[];
  shape: Path2D;
}

interface CanvasHost {
  layers(): readonly TimelineLayer[];
  view(): TimelineView;
  setTime(time: number): void;
  setScrollTime(time: number): void;
  keyframesMoved(): void;
  /** The row of the bar under the pointer, -1 for none. */
  rowHovered(layer: number): void;
}

const readColor = (element: Element, name: string) => getComputedStyle(element).getPropertyValue(name).trim();

/** The ruler with its scroller, and a band for each layer with its bar and its two diamonds. */
export class KeyframeCanvas {
  #isDirty = true;
  #offset = 0;
  #width = 0;
  #height = 0;
  #items: Item[] = [];
  #pointer: { x: number; y: number } | undefined;
  #dragged: { keyframes: { keyframe: TimelineKeyframe; time: number }[] } | undefined;
  #scrolledFrom: number | undefined;
  readonly #context: CanvasRenderingContext2D;

  constructor(
    private readonly canvas: HTMLCanvasElement,
    private readonly host: CanvasHost,
    signal: AbortSignal,
  ) {
    const context = canvas.getContext('2d');
    if (!context) throw new Error('The timeline cannot be drawn: the browser gives no canvas.');
    this.#context = context;
    trackDrags(
      canvas,
      { press: (drag) => this.#press(drag), move: (drag) => this.#move(drag), release: (drag) => this.#release(drag) },
      signal,
    );
    canvas.addEventListener(
      'pointermove',
      ({ offsetX: x, offsetY: y }) => {
        this.#pointer = { x, y };
      },
      { signal },
    );
    canvas.addEventListener(
      'pointerleave',
      () => {
        this.#pointer = undefined;
        host.rowHovered(-1);
      },
      { signal },
    );
  }

  repaint(): void {
    this.#isDirty = true;
  }

  scrollTo(offset: number): void {
    this.#offset = offset;
    this.repaint();
  }

  resize(width: number, height: number): void {
    this.#width = Math.max(1, width);
    this.#height = Math.max(1, height);
    this.canvas.width = Math.round(this.#width * devicePixelRatio);
    this.canvas.height = Math.round(this.#height * devicePixelRatio);
    this.canvas.style.width = `${this.#width}px`;
    this.canvas.style.height = `${this.#height}px`;
    this.repaint();
  }

  paint(): void {
    if (this.#pointer && !this.#dragged) this.#showPointer(this.#pointer);
    // The window may have come to another screen.
    if (this.canvas.width !== Math.round(this.#width * devicePixelRatio)) this.resize(this.#width, this.#height);
    if (!this.#isDirty) return;
    this.#isDirty = false;
    this.#keepScrollerOnTrack();
    const context = this.#context;
    context.setTransform(devicePixelRatio, 0, 0, devicePixelRatio, 0, 0);
    context.clearRect(0, 0, this.#width, this.#height);
    context.font = `10px ${getComputedStyle(this.canvas).fontFamily}`;
    context.textAlign = 'center';
    this.#paintRuler();
    this.#paintScroller();
    this.#paintLayers();
    this.#paintCursor();
  }

  #color = (name: string) => readColor(this.canvas, `--timeline-${name}`);

  #xOf = (time: number) => placeOfTime(this.host.view(), time);
  #timeOf = (x: number) => timeAtPlace(this.host.view(), x);

  #paintRuler(): void {
    const { scrollTime, timeScale } = this.host.view();
    const context = this.#context;
    const shift = (scrollTime * timeScale) % LABEL_GAP;
    context.fillStyle = context.strokeStyle = this.#color('text');
    context.beginPath();
    for (let x = MARGIN - shift, tick = 0; x < this.#width; x += TICK_GAP, tick++) {
      if (tick % 10 === 0)
        context.fillText(format_friendly_seconds(Math.max(0, (x - MARGIN) / timeScale + scrollTime)), x, 10);
      context.moveTo(x, RULER_HEIGHT);
      context.lineTo(x, tick % 5 === 0 ? 14 : 19);
    }
    context.stroke();
  }

  /** The part of the whole time that shows, as a grip below the bars. */
  #scroller() {
    const { totalTime, scrollTime, timeScale } = this.host.view();
    const span = totalTime + ROOM_AFTER_END;
    const shown = Math.min(span, this.#width / timeScale);
    const length = Math.min(this.#width, Math.max(20, (shown / span) * this.#width));
    const latest = span - shown;
    return {
      span,
      length,
      /** The time at the left edge when the grip is at the right end of its track. */
      latest,
      left: latest > 0 ? (scrollTime / latest) * (this.#width - length) : 0,
      top: this.#height - SCROLLER.height - SCROLLER.top,
    };
  }

  /** Whatever made its track shorter: the total time, the zoom, the window or an undo. */
  #keepScrollerOnTrack(): void {
    const view = this.host.view();
    view.scrollTime = Math.min(view.scrollTime, this.#scroller().latest);
  }

  #paintScroller(): void {
    const context = this.#context;
    const { span, length, left, top } = this.#scroller();
    context.strokeStyle = this.#color('track');
    context.strokeRect(0.5, top, this.#width - 1, SCROLLER.height);
    context.fillStyle = this.#color('grid');
    context.fillRect(left, top, length, SCROLLER.height);
    context.strokeStyle = context.fillStyle = this.#color('accent');
    context.strokeRect(left + 0.5, top, length - 1, SCROLLER.height);
    context.fillRect((this.host.view().currentTime / span) * this.#width, top, 2, SCROLLER.height);
  }

  #paintLayers(): void {
    const context = this.#context;
    const bottom = this.#scroller().top - SCROLLER.top;
    context.save();
    context.beginPath();
    context.rect(0, RULER_HEIGHT, this.#width, Math.max(0, bottom - RULER_HEIGHT));
    context.clip();
    context.translate(0, RULER_HEIGHT - this.#offset);
    this.#items = this.host.layers().flatMap((layer, at) => this.#makeItems(layer, at));
    context.strokeStyle = this.#color('grid');
    context.beginPath();
    for (let row = 0; row <= this.host.layers().length; row++) {
      context.moveTo(0, row * ROW_HEIGHT - 0.5);
      context.lineTo(this.#width, row * ROW_HEIGHT - 0.5);
    }
    context.stroke();
    const [bar, diamond] = [this.#color('bar'), this.#color('accent')];
    for (const { keyframes, shape } of this.#items) {
      context.fillStyle = keyframes.length > 1 ? bar : diamond;
      context.fill(shape);
    }
    context.restore();
  }

  #makeItems({ values }: TimelineLayer, layer: number): Item[] {
    const top = layer * ROW_HEIGHT;
    const bars = values.slice(1).flatMap((next, at): Item[] => {
      const from = values[at];
      if (!from.tween || from.tween === 'none') return [];
      const shape = new Path2D();
      const [left, right] = [this.#xOf(from.time), this.#xOf(next.time)].sort((one, other) => one - other);
      shape.rect(left, top + 2, right - left, ROW_HEIGHT - 4);
      return [{ layer, keyframes: [from, next], shape }];
    });
    const diamonds = values.map((keyframe): Item => {
      const shape = new Path2D();
      const x = this.#xOf(keyframe.time);
      const middle = top + ROW_HEIGHT / 2;
      shape.moveTo(x, middle - DIAMOND / 2);
      shape.lineTo(x + DIAMOND / 3, middle);
      shape.lineTo(x, middle + DIAMOND / 2);
      shape.lineTo(x - DIAMOND / 3, middle);
      shape.closePath();
      return { layer, keyframes: [keyframe], shape };
    });
    return [...bars, ...diamonds];
  }

  #paintCursor(): void {
    const context = this.#context;
    const { currentTime } = this.host.view();
    const x = this.#xOf(currentTime);
    const label = format_friendly_seconds(currentTime);
    const half = context.measureText(label).width / 2 + 4;
    context.fillStyle = context.strokeStyle = this.#color('accent');
    context.beginPath();
    context.moveTo(x, RULER_HEIGHT);
    context.lineTo(x, this.#scroller().top - SCROLLER.top);
    context.stroke();
    context.fillRect(x - half, 11, half * 2, 14);
    context.fillStyle = this.#color('ink');
    context.fillText(label, x, 21);
  }

  #itemAt({ x, y }: { x: number; y: number }): Item | undefined {
    if (y < RULER_HEIGHT || y >= this.#scroller().top - SCROLLER.top) return undefined;
    this.#context.setTransform(1, 0, 0, 1, 0, 0);
    const place = y - RULER_HEIGHT + this.#offset;
    return this.#items.findLast(({ shape }) => this.#context.isPointInPath(shape, x, place));
  }

  #showPointer(pointer: { x: number; y: number }): void {
    const item = this.#itemAt(pointer);
    const cursors = ['default', 'e-resize', 'grab'];
    this.canvas.style.cursor = cursors[item?.keyframes.length ?? 0];
    const row = Math.floor((pointer.y - RULER_HEIGHT + this.#offset) / ROW_HEIGHT);
    const hasBar = this.#items.some(({ layer, keyframes }) => layer === row && keyframes.length > 1);
    this.host.rowHovered(pointer.y >= RULER_HEIGHT && hasBar ? row : -1);
  }

  #press(drag: Drag): void {
    const { top, left, length } = this.#scroller();
    if (drag.y >= top - SCROLLER.top) {
      if (drag.x >= left && drag.x <= left + length) this.#scrolledFrom = left;
      return;
    }
    const item = this.#itemAt(drag);
    if (item) this.#dragged = { keyframes: item.keyframes.map((keyframe) => ({ keyframe, time: keyframe.time })) };
    else this.host.setTime(this.#timeOf(drag.x));
  }

  #move(drag: Drag): void {
    if (this.#scrolledFrom !== undefined) {
      const { latest, length } = this.#scroller();
      const share = (this.#scrolledFrom + drag.dx) / Math.max(1, this.#width - length);
      this.host.setScrollTime(Math.min(1, share) * latest);
      return;
    }
    if (!this.#dragged) {
      if (drag.y < this.#scroller().top - SCROLLER.top) this.host.setTime(this.#timeOf(drag.x));
      return;
    }
    if (!drag.moved) return;
    for (const { keyframe, time } of this.#dragged.keyframes) keyframe.time = this.#timeOf(this.#xOf(time) + drag.dx);
    this.host.setTime(this.#dragged.keyframes[0].keyframe.time);
  }

  #release(drag: Drag): void {
    const wasScrolled = this.#scrolledFrom !== undefined;
    const dragged = this.#dragged;
    this.#scrolledFrom = undefined;
    this.#dragged = undefined;
    if (wasScrolled) return;
    if (dragged && drag.moved) this.host.keyframesMoved();
    else if (drag.y < this.#scroller().top - SCROLLER.top) this.host.setTime(this.#timeOf(drag.x));
  }
}
