import { THREEkv } from '../base/namespace';
import type { Viewport } from '../scene/viewport';
import type { SculptBaseBrush } from './baseBrush';
import type { BrushVisuals } from './brushVisuals';
import { SculptMasking } from './paintingBrushes';
import { type SculptHistory, SculptScene } from './sculptScene';

const TICK = 1000 / 60;

/** A place in the drawing area, in pixels. */
export interface SculptPointer {
  x: number;
  y: number;
}

/** What sculpting needs of the program around it. */
interface SculptSurroundings {
  /** Ctrl, or Command on a Mac. */
  isPlatformModifierDown(): boolean;
  /** The mesh has changed without any input. */
  requestDrawing(): void;
  /** A stroke has failed and was taken back. */
  reportFailure(error: unknown): void;
}

/** What the pressed button is doing. A mask gesture is a press beside the mesh, which acts at its release. */
type SculptAction = 'NOTHING' | 'SCULPT_EDIT' | 'SCULPT_MASK_CHANGE';

/** Turns presses into strokes, and each stroke into one step of the history. */
export class SculptApp extends SculptScene {
  _action: SculptAction = 'NOTHING';
  _maskX = 0;
  _maskY = 0;
  /** Records the running stroke of a mesh in dynamic topology. */
  _strokeFinalizer: (() => void) | undefined;
  readonly #surroundings: SculptSurroundings;
  #ticks: ReturnType<typeof setInterval> | undefined;

  constructor(
    viewport: Viewport,
    visuals: BrushVisuals,
    history: SculptHistory | undefined,
    surroundings: SculptSurroundings,
  ) {
    super(viewport, visuals, history);
    this.#surroundings = surroundings;
  }

  isOnMesh({ x, y }: SculptPointer): boolean {
    this.pointAt(x, y);
    return this._picking.intersectionMouseMeshes();
  }

  /** A press of the left button; false when it is none of the brush's business. */
  onDeviceDown({ x, y }: SculptPointer): boolean {
    this.onDeviceUp();
    this.pointAt(x, y);
    this.#guard(() => this.#beginStroke());
    if (this._action !== 'NOTHING') return true;
    if (!this.#surroundings.isPlatformModifierDown()) return false;
    if (this._sculpt.getToolName() === 'MASKING') this._action = 'SCULPT_MASK_CHANGE';
    this._maskX = x;
    this._maskY = y;
    return true;
  }

  onDeviceMove({ x, y }: SculptPointer): void {
    if (this._action === 'SCULPT_EDIT') {
      this.dragTo(x, y);
      this.#guard(() => this._sculpt.getCurrentTool().update());
    } else this.pointAt(x, y);
    this.updateSelectionVisuals();
  }

  /** Without a pointer the press is broken off: a stroke stands as far as it came, a mask gesture does nothing. */
  onDeviceUp(pointer?: SculptPointer): void {
    if (this._action === 'NOTHING') return;
    if (pointer && (pointer.x !== this._mouseX || pointer.y !== this._mouseY)) this.onDeviceMove(pointer);
    this.#guard(() => {
      if (this._action === 'SCULPT_EDIT') this.#endStroke();
      if (this._action === 'SCULPT_MASK_CHANGE' && pointer) this.#changeMask();
    });
    this.#rest();
  }

  /** Ends a running press without a trace. */
  takeBackStroke(): void {
    this.#rest();
    this._sculpt.takeBack();
  }

  /** Makes a brush's work on the whole mesh one step; a failure is taken back and thrown on. */
  runAsStroke<Brush extends SculptBaseBrush>(brush: Brush, work: (brush: Brush) => void): void {
    const finalizer = this.#beginReplacement();
    try {
      work(brush);
    } catch (error) {
      brush.takeBack();
      throw error;
    }
    this.#complete(brush, finalizer, () => brush.end());
  }

  override updateSelectionVisuals(): void {
    if (this._action === 'SCULPT_EDIT') this.showBrush();
    else super.updateSelectionVisuals();
  }

  override clear(): void {
    this.takeBackStroke();
    super.clear();
  }

  #beginStroke(): void {
    if (!this._picking.intersectionMouseMeshes()) return;
    // Some brushes stamp at the press already.
    this._strokeFinalizer = this.#beginReplacement();
    if (!this._sculpt.start()) return;
    this._action = 'SCULPT_EDIT';
    if (!this._sculpt._continuous) return;
    this.#ticks = setInterval(() => {
      this.#guard(this._sculpt.getCurrentTool()._cbContinuous);
      this.showBrush();
      this.#surroundings.requestDrawing();
    }, TICK);
  }

  #endStroke(): void {
    this.#complete(this._sculpt.getCurrentTool(), this._strokeFinalizer, () => this._sculpt.end());
  }

  /** A click inverts the mask, a drag clears it. */
  #changeMask(): void {
    const travel = (Math.abs(this._mouseX - this._maskX) + Math.abs(this._mouseY - this._maskY)) / 2;
    this.runAsStroke(this._sculpt.getTool('MASKING'), (brush) =>
      travel <= this.getMotionTreshold() ? brush.invert() : brush.clear(),
    );
  }

  #beginReplacement(): (() => void) | undefined {
    return this._mesh?.geometry.isDynamic()
      ? this._toolStrokesHistory?.beginGeometryReplacement(this._mesh)
      : undefined;
  }

  #complete(brush: SculptBaseBrush, finalizer: (() => void) | undefined, endBrush: () => void): void {
    const hasChanges = brush.hasChanges();
    endBrush();
    const gesture = this._currentToolGesture;
    this._currentToolGesture = undefined;
    gesture?.gestureCompleted();
    if (!hasChanges) return;
    finalizer?.();
    if (!(brush instanceof SculptMasking)) brush.getMesh().geometry.getAnimationData()._editedByTool = true;
  }

  #rest(): void {
    clearInterval(this.#ticks);
    this._strokeFinalizer = undefined;
    this._action = 'NOTHING';
  }

  #guard(work: () => void): void {
    try {
      work();
    } catch (error) {
      this.takeBackStroke();
      this.#surroundings.reportFailure(error);
    }
  }
}

declare module '../base/namespace' {
  interface KernelMembers {
    SculptApp: typeof SculptApp;
  }
}

THREEkv.SculptApp = SculptApp;
