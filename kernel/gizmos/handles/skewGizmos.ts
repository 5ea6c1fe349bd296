/*
 * Points slide sideways by a share of the total that grows with their height above the origin, so
 * points below it slide the other way. The height axis and the two axes within the layer come from
 * the bending plane. Separate parts use their own origin and extent, and the whole selection uses
 * the gizmo's origin and _axisHeight, which applyDelta in the base class has already checked for
 * zero.
 */
import type { Vector3 } from 'three';
import { type MovePoint, moveGroups } from '../drag/movePoints';
import type { Transformations } from '../transformations';
import { LEAST_HEIGHT, planeAxes } from './bendingPlanes';
import { LayerGizmos } from './layerGizmos';

/** Slides the selection's layers over each other: the higher, the farther. */
export class SkewGizmos extends LayerGizmos {
  constructor(transformations: Transformations) {
    super(transformations, 'skew', 'xz');
  }

  override applyToRegionIndividual(total: Vector3): void {
    const { height, within } = planeAxes(this._bendingPlane);
    moveGroups(this._transformations, 'start', ({ start, origin }) => {
      const extent = start.max[height] - start.min[height];
      if (extent <= LEAST_HEIGHT) return undefined;
      return (point) => {
        // In a part 10 high, a point 5 above the origin gets half: a total of 4 moves it by 2.
        const share = (point[height] - origin[height]) / extent;
        for (const axis of within) point[axis] += share * total[axis];
      };
    });
  }

  protected override moveLayers(total: Vector3): MovePoint {
    const { _origin, _parameters } = this._transformations;
    const { height, within } = planeAxes(this._bendingPlane);
    return (point) => {
      const share = (point[height] - _origin[height]) / _parameters._axisHeight;
      for (const axis of within) point[axis] += share * total[axis];
    };
  }
}
