import { Vector3 } from 'three';
import { inWorld, type MovePoint, moveGroups, moveObjects, moveRegion } from '../drag/movePoints';
import type { Transformations } from '../transformations';
import { LEAST_HEIGHT, planeAxes } from './bendingPlanes';
import { type AvailableAxes, HandleSet } from './handleSet';
import type { HandleDirection } from './handleTables';

const amount = new Vector3();

/** Narrows or widens the selection towards its top: by the amount in percent one height above the origin. */
export class TaperGizmos extends HandleSet {
  constructor(transformations: Transformations) {
    super(transformations, 'taper', 'xz');
  }

  override transform(): void {
    this.limitToHandle(this.readWay(amount));
    this.applyDelta(amount, undefined, true);
    this.drawWay(amount);
    this._dimensions.copy(amount);
    this.announce();
  }

  override applyDelta(total: Vector3, _extra?: Vector3, isDragged = false): void {
    const controller = this._transformations;
    const { _parameters } = controller;
    if (controller._isTutorialMode && isDragged) this.snapToTutorialDimensions(total);
    if (!Number.isFinite(total.x + total.y + total.z)) return;
    if (this._individualTransformation) this.applyToRegionIndividual(total);
    else if (_parameters._axisHeight === 0) return;
    else if (controller.getSelectionMode() === 'object') {
      moveObjects(controller, 'start', (_, index) => inWorld(_parameters._matrices[index], this.#narrow(total)));
    } else moveRegion(controller, 'start', ({ matrix }) => inWorld(matrix, this.#narrow(total)));
  }

  snapToTutorialDimensions(total: Vector3): void {
    const { _tutorialDimensions: target } = this._transformations;
    if (target.distanceTo(total) < Math.max(0.1 * target.length(), 2 * this._stepSize)) total.copy(target);
  }

  applyToRegionIndividual(total: Vector3): void {
    const { height, within } = planeAxes(this._bendingPlane);
    moveGroups(this._transformations, 'start', ({ start, origin }) => {
      const extent = start.getSize(new Vector3());
      const scaled = extent[height] > LEAST_HEIGHT ? within.filter((axis) => extent[axis] > LEAST_HEIGHT) : [];
      return (point) => {
        const share = (point[height] - origin[height]) / extent[height] / 100;
        for (const axis of scaled) point[axis] += (point[axis] - origin[axis]) * share * total[axis];
      };
    });
  }

  protected override isAvailable(direction: HandleDirection, axes: AvailableAxes): boolean {
    return direction === 'XZfree' ? !axes.y && (axes.x || axes.z) : super.isAvailable(direction, axes);
  }

  #narrow(total: Vector3): MovePoint {
    const { _origin, _parameters } = this._transformations;
    const { height, within } = planeAxes(this._bendingPlane);
    return (point) => {
      const share = (point[height] - _origin[height]) / _parameters._axisHeight / 100;
      for (const axis of within) point[axis] += (point[axis] - _origin[axis]) * share * total[axis];
    };
  }
}
