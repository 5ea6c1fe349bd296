/*
 * Turns a chosen box point into the gizmo's pivot offset. Ids, points and layer and position pairs
 * all end in a point's use(), which calls setOffset; that writes one shared vector and passes it
 * to the transformation controller. Which point is current is found by comparing with that vector.
 */
import { Vector3 } from 'three';
import { Services } from '../core/services';
import { BoxPoint, type BoxPointRecord, listBoxRecords } from './boxPoints';

const SETTINGS = 'originSettings';
const CENTERED = ['rotate', 'inflate', 'flatten', 'scale'];
const MIDDLE = 'middle-center';

/** Where in the selection's box the gizmo stands. */
export class OriginPoints {
  readonly #offset = new Vector3(0, -1, 0);
  readonly Point: new (
    record?: BoxPointRecord,
  ) => OriginPoint;
  readonly list: readonly OriginPoint[];

  constructor() {
    const use = (point: BoxPoint) => this.setOffset(point.x, point.y, point.z);
    const offset = this.#offset;
    // Inside the arrow fields `this` is the point, so the outer method and vector come in through
    // the two constants above.
    this.Point = class extends OriginPoint {
      override isCurrent = () => this.is(offset);
      override use = () => use(this);
    };
    this.list = listBoxRecords().map((record) => new this.Point(record).setFromLayer(true).setFromPosition(true));
  }

  get current(): OriginPoint | undefined {
    return this.list.find((point) => point.is(this.#offset));
  }

  setOffset(x = this.#offset.x, y = this.#offset.y, z = this.#offset.z): void {
    // Changed in place, because the points compare themselves with this very vector; a replaced
    // one would leave isCurrent with the old offset.
    this.#offset.set(x, y, z);
    const controller = Services.mainService.getTransformations();
    controller.offsetPivotPosition(this.#offset);
    controller._activeTransformation?.updateDimensions();
  }

  find(id: string): OriginPoint {
    const byId = (wanted: string) => this.list.find((point) => point.id === wanted);
    // An unknown id falls back to the centre, then to a point without a record.
    return byId(id) ?? byId(MIDDLE) ?? new this.Point();
  }

  apply(point: OriginPoint | string): void {
    if (typeof point === 'string') this.find(point).use();
    else if (point instanceof OriginPoint) point.use();
  }

  /** The choice is kept for the next start. */
  change(id: string): void {
    this.find(id).use();
    this.#store(id);
  }

  /** One of the two parts can be "none": there the gizmo keeps its place. */
  changePartly(layer: string, position: string): void {
    new this.Point({ layer, position }).setFromLayer(true).setFromPosition(true).use();
    this.#store(`${layer}-${position}`);
  }

  applyDefault(mode: string): void {
    // Not stored, so the kept choice survives: 'scale' gives middle-center, a mode outside the
    // list bottom-center.
    this.find(CENTERED.includes(mode) ? MIDDLE : 'bottom-center').use();
  }

  #store(originId: string): void {
    Services.corvanePluginService.setPanelSettings(SETTINGS, { originId });
  }
}

export class OriginPoint extends BoxPoint {
  protected override readonly texts = 'transformation-origins';
  isCurrent = (): boolean => false;
  use = (): void => {};

  clone(): OriginPoint {
    // Going through this.constructor keeps the subclass, so the clone of a point from the list can
    // still set the offset.
    return new (this.constructor as new (record: BoxPointRecord) => OriginPoint)(this);
  }
}
