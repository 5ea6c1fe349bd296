import { Services } from '../../core/services';
import type { ElementPoints, PagePoint } from '../../ui/uiHelper';

/** A point on the outline of an element. */
type Spot = readonly [selector: string, point: Exclude<keyof ElementPoints, 'width' | 'height'>];

/** A curve between two spots. Its control points lie from the first one by these shares of the way across and down. */
export interface Connector {
  from: Spot;
  to: Spot;
  bend: readonly [x1: number, y1: number, x2: number, y2: number];
}

/** What one step of the tour speaks of. */
export interface TourScene {
  lit?: readonly string[];
  /** Cut out with a frame around it; the factor widens it over its neighbours. */
  framed?: readonly [selector: string, widthFactor?: number];
  connectors: readonly Connector[];
}

const LINE_WIDTH = 2;
const FRAME_MARGIN = 5;

/** Nothing for an element that is missing or hidden. */
function findSpot([selector, point]: Spot): PagePoint | undefined {
  const element = document.querySelector(selector);
  return element?.checkVisibility() ? Services.uiHelper.getElementPoints(element)[point] : undefined;
}

const readColor = (token: string) => getComputedStyle(document.body).getPropertyValue(token);

function createCanvas(id: string, layer: string): HTMLCanvasElement {
  const canvas = document.createElement('canvas');
  canvas.id = id;
  canvas.className = `tour-canvas ${layer}`;
  return canvas;
}

/** Also clears it. */
function fillWindow(canvas: HTMLCanvasElement): CanvasRenderingContext2D | null {
  canvas.width = window.innerWidth;
  canvas.height = window.innerHeight;
  return canvas.getContext('2d');
}

/** Dims the page but for what a step speaks of, and joins that to the popup by curves. */
export class TourStage {
  readonly #veil = createCanvas('tour-canvas', 'high-zindex');
  readonly #curves = createCanvas('tour-canvas_curve', 'high-zindexplus');
  /** Panels open at their own pace. */
  readonly #sizes = new ResizeObserver(() => requestAnimationFrame(() => this.#draw()));
  #scene: TourScene | undefined;
  #lit: Element[] = [];
  #framed: Element | null = null;

  open(): void {
    document.getElementById('app-ui-root')?.append(this.#veil, this.#curves);
    this.#sizes.observe(this.#veil);
    this.#draw();
  }

  close(): void {
    this.clear();
    this.#sizes.disconnect();
    this.#veil.remove();
    this.#curves.remove();
  }

  show(scene: TourScene): void {
    this.clear();
    this.#scene = scene;
    this.#lit = (scene.lit ?? []).flatMap((selector) => document.querySelector(selector) ?? []);
    this.#framed = scene.framed ? document.querySelector(scene.framed[0]) : null;
    Services.uiHelper.hightLightElement(this.#lit);
    for (const element of this.#lit) this.#sizes.observe(element);
    this.#draw();
  }

  /** All is dimmed again. */
  clear(): void {
    for (const element of this.#lit) this.#sizes.unobserve(element);
    Services.uiHelper.unhightLightElement(this.#lit);
    this.#scene = undefined;
    this.#lit = [];
    this.#framed = null;
    this.#draw();
  }

  #draw(): void {
    const veil = fillWindow(this.#veil);
    const curves = fillWindow(this.#curves);
    if (!veil || !curves) return;
    veil.fillStyle = readColor('--tour-veil');
    veil.fillRect(0, 0, this.#veil.width, this.#veil.height);
    for (const element of this.#lit) {
      const { left, top, width, height } = element.getBoundingClientRect();
      veil.clearRect(left, top, width, height);
    }
    for (const context of [veil, curves]) {
      context.strokeStyle = readColor('--tour-line');
      context.lineWidth = LINE_WIDTH;
    }
    this.#drawFrame(veil);
    for (const connector of this.#scene?.connectors ?? []) drawCurve(curves, connector);
  }

  #drawFrame(veil: CanvasRenderingContext2D): void {
    if (!this.#framed?.checkVisibility()) return;
    const { left, top, width, height } = this.#framed.getBoundingClientRect();
    const [, widthFactor = 1] = this.#scene?.framed ?? [];
    const frame = [left, top - FRAME_MARGIN, width * widthFactor + FRAME_MARGIN, height + FRAME_MARGIN] as const;
    veil.clearRect(...frame);
    veil.strokeRect(...frame);
  }
}

function drawCurve(context: CanvasRenderingContext2D, { from, to, bend }: Connector): void {
  const [start, end] = [findSpot(from), findSpot(to)];
  if (!start || !end) return;
  const [x1, y1, x2, y2] = bend;
  const [across, down] = [end.x - start.x, end.y - start.y];
  context.beginPath();
  context.moveTo(start.x, start.y);
  context.bezierCurveTo(
    start.x + x1 * across,
    start.y + y1 * down,
    start.x + x2 * across,
    start.y + y2 * down,
    end.x,
    end.y,
  );
  context.stroke();
}
