import { Vector3 } from 'three';
import type { Transformations } from '../transformations';
import { HandleSet } from './handleSet';
import type { HandleDirection } from './handleTables';

const LEAST_STEP = 1e-5;

const step = new Vector3();
const way = new Vector3();

/** One arrow on the picked region: it tells how far the region is drawn out, and changes nothing itself. */
export class ExtrusionGizmos extends HandleSet {
  constructor(transformations: Transformations) {
    super(transformations, 'extrusion');
  }

  /** The drag is measured from the given point of the projection plane. */
  enable(point: Vector3): void {
    this._transformations._parameters._startPoint.copy(point);
    this._transformations._ruler._startPoint.copy(point);
  }

  hideGizmo(): void {
    for (const handle of this.children) handle.offer(false);
  }

  /** The way along the region's normal since the last step that moved. */
  override transform(): number {
    const { _projectedPoint, _projectionPlane, _parameters, _regionParameters } = this._transformations;
    const along = step.subVectors(_projectedPoint, _parameters._startPoint).dot(_projectionPlane._dx);
    if (Math.abs(along) < LEAST_STEP) return 0;
    _parameters._startPoint.copy(_projectedPoint);
    way.copy(_projectionPlane._dx).multiplyScalar(along);
    this.drawWay(way);
    this.dispatchExtrusionUpdatedEvent();
    return way.dot(_regionParameters._normal) > 0 ? Math.abs(along) : -Math.abs(along);
  }

  dispatchExtrusionUpdatedEvent(): void {
    this.dispatchEvent({ type: 'extrusionUpdated' });
  }

  protected override isAvailable(_direction: HandleDirection): boolean {
    const { _regionParameters } = this._transformations;
    return this._transformations.getSelectionMode() === 'region' && _regionParameters._normal.lengthSq() > 0;
  }
}
