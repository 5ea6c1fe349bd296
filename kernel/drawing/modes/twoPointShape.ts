import type { Vector3 } from 'three';
import type { SmallShape, SnapKind } from '../contracts';
import type { Aim } from './baseMode';
import { OutlineMode } from './outlineMode';

/** Of the marker's size: a click this close to the first point was meant for it. */
const SLIP = 2;

/** One press places the shape, and the release of a drag, or a second click, gives its size. */
export abstract class TwoPointShape extends OutlineMode {
  override readonly dragKind = 'size';

  protected abstract readonly kind: SmallShape;
  /** The length from the first point has to be more than this. */
  protected abstract readonly limit: number;

  /** Shows the shape that ends at the point; false while it is too small. */
  protected abstract build(point: Vector3): boolean;

  draw(given: Vector3, isPress: boolean, snap: SnapKind): void {
    const { point } = this.aim(this.choosePoint(given), snap);
    if (this._lastPoint) {
      this.isReady = this.build(point);
      if (isPress && this.isReady) this.recordPoint(point);
      else if (isPress) this.#tellLimit(this.toScene(this._lastPoint).distanceTo(point));
    } else if (isPress) {
      this._lastPoint = this.toLocal(point);
      this.recordPoint(point);
    }
  }

  override finish(): void {
    super.finish();
    if (!this._lastPoint || this._keepPlane) return;
    this._keepPlane = true;
    this.settle();
  }

  protected drawPreview({ point }: Aim): void {
    this.showSegment(point);
    if (this._lastPoint) this.build(point);
  }

  /** Another value can be typed over the refused one. */
  #tellLimit(length: number): void {
    const { host, preview } = this.drawing;
    if (!this.isPointTyped && length <= SLIP * preview.reachScale) return;
    host.tellSmallest(this.kind, this.limit);
    this.settle();
  }
}
