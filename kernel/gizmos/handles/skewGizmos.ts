import { Vector3 } from 'three';
import { inWorld, type MovePoint, moveGroups, moveObjects, moveRegion } from '../drag/movePoints';
import type { Transformations } from '../transformations';
import { LEAST_HEIGHT, planeAxes } from './bendingPlanes';
import { HandleSet } from './handleSet';

const way = new Vector3();
const candidate = new Vector3();

/** Slides the selection's layers over each other: the higher, the farther. */
export class SkewGizmos extends HandleSet {
  constructor(transformations: Transformations) {
    super(transformations, 'skew', 'xz');
  }

  override transform(): void {
    const { _projectedPoint, _parameters } = this._transformations;
    this.readWay(way);
    if (way.lengthSq() > 0) _parameters._startPoint.copy(_projectedPoint);
    this.limitToHandle(way);
    this.applyDelta(way, undefined, true);
    this.drawWay(_parameters._tdelta);
    this._dimensions.copy(_parameters._tdelta);
    this.announce();
  }

  override applyDelta(step: Vector3, _extra?: Vector3, isDragged = false): void {
    const controller = this._transformations;
    const { _parameters } = controller;
    if (!Number.isFinite(step.x + step.y + step.z)) return;
    _parameters._dimensions.add(step);
    if (controller._isTutorialMode && isDragged) this.snapToTutorialDimensions(step);
    _parameters._tdelta.add(step);
    const total = _parameters._tdelta;
    if (this._individualTransformation) this.applyToRegionIndividual(total);
    else if (_parameters._axisHeight === 0) return;
    else if (controller.getSelectionMode() === 'object') {
      moveObjects(controller, 'start', (_, index) => inWorld(_parameters._matrices[index], this.#slide(total)));
    } else moveRegion(controller, 'start', ({ matrix }) => inWorld(matrix, this.#slide(total)));
  }

  snapToTutorialDimensions(step: Vector3): void {
    const { _parameters, _tutorialDimensions: target } = this._transformations;
    const reach = Math.max(0.1 * target.length(), 2 * this._stepSize);
    candidate.addVectors(_parameters._dimensions, step);
    if (target.distanceTo(candidate) < reach) step.subVectors(target, _parameters._tdelta);
    else _parameters._tdelta.subVectors(_parameters._dimensions, step);
  }

  applyToRegionIndividual(total: Vector3): void {
    const { height, within } = planeAxes(this._bendingPlane);
    moveGroups(this._transformations, 'start', ({ start, origin }) => {
      const extent = start.max[height] - start.min[height];
      if (extent <= LEAST_HEIGHT) return undefined;
      return (point) => {
        const share = (point[height] - origin[height]) / extent;
        for (const axis of within) point[axis] += share * total[axis];
      };
    });
  }

  #slide(total: Vector3): MovePoint {
    const { _origin, _parameters } = this._transformations;
    const { height, within } = planeAxes(this._bendingPlane);
    return (point) => {
      const share = (point[height] - _origin[height]) / _parameters._axisHeight;
      for (const axis of within) point[axis] += share * total[axis];
    };
  }
}
