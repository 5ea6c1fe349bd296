import { THREEkv } from '../base/namespace';
import { ViewCamera } from './viewCamera';

declare module '../base/namespace' {
  interface KernelMembers {
    Viewport: typeof Viewport;
  }
}

interface Rectangle {
  left: number;
  top: number;
  width: number;
  height: number;
}

/** One view: its rectangle as fractions of the drawing area, measured from the top left corner. */
export interface View extends Rectangle {
  camera: ViewCamera;
  active: boolean;
}

interface Painted {
  style: { background: string };
}

/** The lines between the views: one across, three upright. */
export interface ViewDividers {
  slider: Painted;
  first: Painted;
  second: Painted;
  third: Painted;
}

const LAYOUTS: readonly (readonly [left: number, top: number, width: number, height: number])[][] = [
  [[0, 0, 1, 1]],
  [
    [0, 0, 0.5, 1],
    [0.5, 0, 0.5, 1],
  ],
  [
    [0, 0, 0.5, 1],
    [0.5, 0, 0.5, 0.5],
    [0.5, 0.5, 0.5, 0.5],
  ],
  [
    [0, 0, 0.5, 0.5],
    [0, 0.5, 0.5, 0.5],
    [0.5, 0, 0.5, 0.5],
    [0.5, 0.5, 0.5, 0.5],
  ],
];

const FIELD_OF_VIEW = 35;
const NEAREST = 1;

const BLUE = '#7ebde6';
const GREY = '#d0d0d0';
const gradient = (direction: string, from: string, fromShare: number, to: string, toShare: number) =>
  `linear-gradient(to ${direction}, ${from}, ${from} ${100 * fromShare}%, ${to}, ${to} ${100 * toShare}%)`;

/** The one to four views that share the canvas. */
export class Viewport {
  amount = 1;
  views: View[] = [];
  /** Size of the whole drawing area, in pixels of the drawing buffer. */
  width = 800;
  height = 600;
  near = -10_000_000;
  far = 10_000_000;
  activeView: View;
  highlightedView = 0;
  workspaceSize = 700;
  /** While a button is pressed, every point counts for the active view: a drag may lead across others. */
  isHeld = false;
  /** Handed in by the page once they exist. */
  dividers: ViewDividers | undefined;

  constructor() {
    this.activeView = this.#makeViews();
  }

  setSize(width: number, height: number): void {
    this.width = width;
    this.height = height;
    this.updateCameras();
  }

  setWorkspaceSize(size: number): void {
    for (const { camera } of this.views) {
      camera._workspaceSize = size;
      camera.updateProjectionMatrix();
    }
  }

  /** The views follow with `populateFromAmount`. Stored amounts can be anything; there are one to four layouts. */
  setAmount(amount: number): void {
    this.amount = Math.min(LAYOUTS.length, Math.max(1, Math.round(amount) || 1));
  }

  populateFromAmount(): void {
    this.activeView = this.#makeViews();
    this.highlightView(0);
  }

  updateCameras(): void {
    for (const { camera, width, height } of this.views) {
      camera.setSize(this.width * width, this.height * height);
      camera.updateProjectionMatrix();
    }
  }

  setActiveView(x: number, y: number): true {
    this.setActiveViewIndex(Math.max(0, this.getVieportIndexFromMouseClick(x, y)));
    return true;
  }

  setActiveViewIndex(index: number): void {
    const active = this.views[index];
    if (!active) return;
    for (const view of this.views) view.active = view === active;
    this.activeView = active;
  }

  /** Without a point, the camera of the active view. */
  getActiveCamera(x?: number, y?: number): ViewCamera {
    if (x === undefined || y === undefined) return this.activeView.camera;
    return (this.views[this.getVieportIndexFromMouseClick(x, y)] ?? this.views[0] ?? this.activeView).camera;
  }

  getVieportIndexFromMouseClick(x: number, y: number): number {
    if (this.isHeld) return this.views.indexOf(this.activeView);
    return this.views.findIndex((view) => {
      const left = view.left * this.width;
      const top = view.top * this.height;
      return x >= left && x < left + view.width * this.width && y >= top && y < top + view.height * this.height;
    });
  }

  /** The point stretched from the view under it to the whole area. */
  calculateOffset(x: number, y: number): { x: number; y: number } {
    for (const view of this.isHeld ? [this.activeView] : this.views) {
      const left = view.left * this.width;
      const top = view.top * this.height;
      const width = view.width * this.width;
      const height = view.height * this.height;
      if (!this.isHeld && (x < left || x > left + width || y < top || y > top + height)) continue;
      return { x: ((x - left) / width) * this.width, y: ((y - top) / height) * this.height };
    }
    return { x, y };
  }

  clampWithActiveView(point: { x: number; y: number }): { x: number; y: number } {
    const { left, top, width, height } = this.activeView;
    return {
      x: Math.min((left + width) * this.width, Math.max(left * this.width, point.x)),
      y: Math.min((top + height) * this.height, Math.max(top * this.height, point.y)),
    };
  }

  setTopDivider(fraction: number): void {
    if (this.amount < 2) return;
    const upper = { 3: [1], 4: [0, 2] }[this.amount] ?? [];
    const lower = { 3: [2], 4: [1, 3] }[this.amount] ?? [];
    for (const index of upper) this.#place(index, { height: fraction });
    for (const index of lower) this.#place(index, { top: fraction, height: 1 - fraction });
    this.updateCameras();
    this.highlightView(this.highlightedView);
  }

  setSideDividers(left: number, middle: number, right: number): void {
    const leftColumn = this.amount === 4 ? 2 : 1;
    for (const index of this.views.keys()) {
      if (this.amount === 1) this.#place(index, { left, width: right - left });
      else if (index < leftColumn) this.#place(index, { left, width: middle - left });
      else this.#place(index, { left: middle, width: right - middle });
    }
    this.updateCameras();
    this.highlightView(this.highlightedView);
  }

  /** Colours the dividers around that view. */
  highlightView(index: number): void {
    if (!this.dividers) return;
    const { slider, first, second, third } = this.dividers;
    for (const line of [slider, first, second, third]) line.style.background = GREY;
    this.highlightedView = index;
    const paint = (lines: Painted[], background: string) => {
      for (const line of lines) line.style.background = background;
    };
    const isUpper = index === 0 || (this.amount === 3 ? index === 1 : index === 2);
    const isLeft = index === 0 || (this.amount === 4 && index === 1);
    const uprights = isLeft ? [first, second] : [second, third];
    if (this.amount === 2 || (this.amount === 3 && index === 0)) paint(uprights, BLUE);
    if (this.amount < 3 || (this.amount === 3 && index === 0)) return;
    const [upper, lower] = this.amount === 3 ? [1, 2] : [0, 1];
    const share = this.#share(upper, lower, 'height');
    paint(
      uprights,
      isUpper ? gradient('bottom', BLUE, share, GREY, 1 - share) : gradient('bottom', GREY, share, BLUE, 1 - share),
    );
    if (this.amount === 3) {
      paint([slider], BLUE);
      return;
    }
    const across = this.#share(0, 2, 'width');
    paint(
      [slider],
      isLeft ? gradient('right', BLUE, across, GREY, 1 - across) : gradient('right', GREY, across, BLUE, 1 - across),
    );
  }

  #share(first: number, second: number, side: 'width' | 'height'): number {
    const length = this.views[first]?.[side] ?? 0;
    return length / (length + (this.views[second]?.[side] ?? 0));
  }

  #place(index: number, rectangle: Partial<Rectangle>): void {
    const view = this.views[index];
    if (view) Object.assign(view, rectangle);
  }

  #makeViews(): View {
    const layout = LAYOUTS[this.amount - 1] ?? [];
    this.views = layout.map(([left, top, width, height], index) => ({
      left,
      top,
      width,
      height,
      camera: this.#makeCamera(index, width, height),
      active: index === 0,
    }));
    return this.views[0];
  }

  #makeCamera(index: number, width: number, height: number): ViewCamera {
    const camera = new ViewCamera(this.width * width, this.height * height, FIELD_OF_VIEW, {
      near: NEAREST,
      far: this.far,
      orthographicNear: this.near,
      orthographicFar: this.far,
    });
    camera.position.setScalar(this.workspaceSize);
    camera.lookAt(camera._lookAt);
    camera._workspaceSize = this.workspaceSize;
    camera._ID = index;
    camera.updateProjectionMatrix();
    camera.updateMatrixWorld();
    return camera;
  }
}

THREEkv.Viewport = Viewport;
