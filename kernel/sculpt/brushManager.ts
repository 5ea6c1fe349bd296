/*
 * Holds one instance of each brush and passes a stroke's start, and then its end or takeBack, to
 * the brush that was chosen when it began. The options here are plain fields. A brush copies
 * symmetry, lock, accumulation, clay, culling and alpha from the settings in its own start, so a
 * change made during a stroke counts from the next one.
 */
import type { SculptBaseBrush } from './baseBrush';
import { SculptDrag, SculptMove, SculptTwist } from './grabbingBrushes';
import { SculptMasking } from './paintingBrushes';
import type { SculptScene } from './sculptScene';
import { SculptBrush, SculptCrease, SculptFlatten, SculptInflate, SculptPinch, SculptSmooth } from './stampingBrushes';

const makeBrushes = (main: SculptScene) => ({
  BRUSH: new SculptBrush(main),
  FLATTEN: new SculptFlatten(main),
  INFLATE: new SculptInflate(main),
  SMOOTH: new SculptSmooth(main),
  CREASE: new SculptCrease(main),
  MOVE: new SculptMove(main),
  DRAG: new SculptDrag(main),
  PINCH: new SculptPinch(main),
  TWIST: new SculptTwist(main),
  MASKING: new SculptMasking(main),
});

type Brushes = ReturnType<typeof makeBrushes>;
export type BrushName = keyof Brushes;

/** One brush of each kind, and the options of the next stroke. */
export class BrushManager {
  readonly _tools: Brushes;
  _tool: BrushName = 'BRUSH';
  _symmetry = false;
  _lockPosition = false;
  _accumulate = true;
  _clay = true;
  _culling = false;
  _continuous = false;
  _alpha: { id: string } | undefined;
  /** A stroke ends with the brush that it began with, whichever is chosen meanwhile. */
  #stroking: SculptBaseBrush | undefined;

  constructor(main: SculptScene) {
    this._tools = makeBrushes(main);
  }

  getToolName = (): BrushName => this._tool;
  /**
   * The result keeps the class that belongs to the name: getTool('SMOOTH') offers smoothAll, which
   * the shared base class lacks.
   */
  getTool = <Name extends BrushName>(name: Name): Brushes[Name] => this._tools[name];
  getCurrentTool = (): SculptBaseBrush => this.#stroking ?? this._tools[this._tool];
  getSymmetry = (): boolean => this._symmetry;
  getLockPosition = (): boolean => this._lockPosition;
  getAccumulate = (): boolean => this._accumulate;
  getClay = (): boolean => this._clay;
  getCulling = (): boolean => this._culling;

  /** False when the pointer is beside the mesh. */
  start(): boolean {
    this.#stroking = this._tools[this._tool];
    // A brush that misses the mesh is dropped again, so a following end or takeBack does nothing.
    if (!this.#stroking.start()) this.#stroking = undefined;
    return this.#stroking !== undefined;
  }

  end(): void {
    this.#stroking?.end();
    this.#stroking = undefined;
  }

  takeBack(): void {
    const brush = this.#stroking;
    // Cleared before the call, so the manager has left the stroke even if taking it back throws.
    this.#stroking = undefined;
    brush?.takeBack();
  }
}
