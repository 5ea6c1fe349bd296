/*
 * Each point's distance from the origin within its layer changes by a percentage that grows with
 * height. Separate parts are measured by their own extents, the whole selection by _axisHeight,
 * which the base class checks for zero first. Below the origin the share is negative, so widening
 * above means narrowing there.
 */
import { Vector3 } from 'three';
import { type MovePoint, moveGroups } from '../drag/movePoints';
import type { Transformations } from '../transformations';
import { LEAST_HEIGHT, planeAxes } from './bendingPlanes';
import type { AvailableAxes } from './handleSet';
import type { HandleDirection } from './handleTables';
import { LayerGizmos } from './layerGizmos';

/** Narrows or widens the selection towards its top: by the amount in percent one height above the origin. */
export class TaperGizmos extends LayerGizmos {
  constructor(transformations: Transformations) {
    super(transformations, 'taper', 'xz');
  }

  override applyToRegionIndividual(total: Vector3): void {
    const { height, within } = planeAxes(this._bendingPlane);
    moveGroups(this._transformations, 'start', ({ start, origin }) => {
      const extent = start.getSize(new Vector3());
      // A part that is too flat gets no axes to scale, so its share, which may divide by zero, is
      // never used.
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

  protected override moveLayers(total: Vector3): MovePoint {
    const { _origin, _parameters } = this._transformations;
    const { height, within } = planeAxes(this._bendingPlane);
    return (point) => {
      const share = (point[height] - _origin[height]) / _parameters._axisHeight / 100;
      // Halfway up, an amount of -40 takes off 20 percent: a point 10 from the origin ends up at
      // 8. Points level with the origin stay.
      for (const axis of within) point[axis] += (point[axis] - _origin[axis]) * share * total[axis];
    };
  }
}
