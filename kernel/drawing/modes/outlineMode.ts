import { IntersectionPlane } from '../../geometry/intersectionPlane';
import type { PathSet } from '../../profile/outlines/paths';
import { BaseMode } from './baseMode';

/** Draws closed outlines: the clicks give their place and size, and the last release writes them. */
export abstract class OutlineMode extends BaseMode {
  protected outlines: PathSet = [];
  /** The last click has come. */
  protected isReady = false;

  override clear(): this {
    this.outlines = [];
    this.isReady = false;
    return super.clear();
  }

  finish(): void {
    if (!this.isReady) return;
    const { outlines, place } = this;
    const thinned = this.thinOut(place.plane);
    const own = { ...place, plane: new IntersectionPlane(false).copy(place.plane), thinned };
    this.clear();
    const { target, host } = this.drawing;
    const write = () => {
      if (!target.addShapes(outlines, own)) host.tellCutOff();
    };
    if (outlines.length > 0) this.drawing.commitStroke(write);
    this.drawing.updateDrawingPlanes();
    this.updatePreview();
  }

  /** Takes outlines that lie in the plane, and shows them. Shape functions reuse their lists. */
  protected takeOutlines(outlines: PathSet, plane: IntersectionPlane): void {
    const own = outlines.map((path) => [...path]);
    this.outlines = this.cut(own, plane);
    this.drawing.preview.showOutlines(this.outlines, plane);
  }

  /** The outlines without points that lie too close to their neighbours, for shapes that have such. */
  protected thinOut(_plane: IntersectionPlane): PathSet | undefined {
    return undefined;
  }

  /** What will be drawn of them. */
  protected cut(outlines: PathSet, plane: IntersectionPlane): PathSet {
    return this.drawing.fillOutlines(outlines, plane);
  }
}
