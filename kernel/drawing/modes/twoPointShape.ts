import type { Vector3 } from 'three';
import type { SnapKind } from '../contracts';
import type { Aim } from './baseMode';
import { OutlineMode } from './outlineMode';

/** One press places the shape, and the release of a drag, or a second click, gives its size. */
export abstract class TwoPointShape extends OutlineMode {
  override readonly dragKind = 'size';

  /** Shows the shape that ends at the point; false while it is too small. */
  protected abstract build(point: Vector3): boolean;

  draw(given: Vector3, isPress: boolean, snap: SnapKind): void {
    const { point } = this.aim(this.choosePoint(given), snap);
    if (this._lastPoint) {
      this.isReady = this.build(point);
      if (isPress && this.isReady) this.recordPoint(point);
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
}
