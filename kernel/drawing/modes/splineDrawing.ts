import { THREEkv } from '../../base/namespace';
import type { ProfileVertex } from '../../geometry/contracts';
import { sampleSpline } from '../../geometry/sketch/profileCurves';
import { ProfileSpline } from '../../geometry/sketch/profileElements';
import type { StrokePlace } from '../contracts';
import { type Aim, isStored } from './baseMode';
import { PathMode } from './pathMode';

declare module '../../base/namespace' {
  interface KernelMembers {
    SplineDrawing: typeof SplineDrawing;
  }
}

const CLOSEST = 0.5;
const SMOOTHNESS = 5;

/** Each path is one smooth curve through its points. */
export class SplineDrawing extends PathMode {
  protected readonly actionName = 'draw spline';
  protected readonly endsAtVertices = false;
  readonly #shown = new ProfileSpline();

  get _smoothness(): number {
    return this.drawing.parameters.smoothness ?? SMOOTHNESS;
  }

  protected get pieces(): number {
    return this.drawing.parameters.points ?? 1;
  }

  protected spacing(isPress: boolean): number {
    return isPress ? CLOSEST : Math.max(CLOSEST, this.drawing.preview.reachScale);
  }

  /** After an undo that left the last point without a curve. */
  drawNewSplineFromLastPoint(last: ProfileVertex): void {
    this.beginPath();
    this.join(undefined, last, this.place);
  }

  /** After an undo that left a first point alone. */
  beginAnew(): void {
    this.beginPath();
    if (isStored(this._lastPoint)) this.join(undefined, this._lastPoint, this.place);
  }

  protected beginPath(): void {
    const { target, mirror } = this.drawing;
    target.addSpline(this._smoothness, this.place);
    if (mirror) target.addSymmetricalSpline(this._smoothness, this.place);
  }

  protected join(_from: ProfileVertex | undefined, to: ProfileVertex, place: StrokePlace): void {
    const { target } = this.drawing;
    if (place.isMirrored) target.addSymmetricalSplineVertex(to, place);
    else target.addSplineVertex(to, place);
  }

  /** A dragged curve follows the hand, past all that lies near. */
  protected override snapsToNear(isPress: boolean): boolean {
    return isPress;
  }

  protected override drawPreview(aim: Aim): void {
    super.drawPreview(aim);
    if (!this._lastPoint) return;
    const drawn = this.drawing.target.getSplinePoints();
    const points = [...(drawn.length > 0 ? drawn : [this.toScene(this._lastPoint)]), aim.point];
    if (points.length < 3) return;
    this.#shown.smoothness = this._smoothness;
    this.#shown.vertexIds = [...points.keys()];
    this.drawing.preview.showCurve(sampleSpline(this.#shown, points));
    this.drawing.preview.hideBand();
  }
}

THREEkv.SplineDrawing = SplineDrawing;
