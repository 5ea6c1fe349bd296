import { Mesh, MeshBasicMaterial, type Object3D, type Vector3 } from 'three';
import { Services } from '../core/services';

type Axis = 'x' | 'y' | 'z';

/** Four entries per point: its place, and the axis whose side of the box it lies on. */
export type AlignmentPoints = (number | Axis)[];

const AXES = ['x', 'y', 'z'] as const;
const APART = 0x0000ff;
const LEVEL = 0x00ff00;

/** One point per side of the box, beside the gizmo on the other axes. */
export function listBoxPoints(box: { min: Vector3; max: Vector3 }, points: AlignmentPoints): void {
  const place = Services.mainService.getTransformations()._origin.clone();
  const { x, y, z } = place;
  for (let side = 0; side < 6; side++) {
    const axis = AXES[side % 3];
    place.set(x, y, z)[axis] = (side % 2 === 0 ? box.min : box.max)[axis];
    points.push(place.x, place.y, place.z, axis);
  }
}

/** Marks the sides of other objects that a side of the selection is level with. */
export function colorLevelCubes(cubes: readonly Object3D[], ownCubes: readonly Object3D[]): void {
  for (const cube of cubes) {
    if (!(cube instanceof Mesh && cube.material instanceof MeshBasicMaterial)) continue;
    const isLevel = ownCubes.some(
      (own) => own.userData.axis === cube.userData.axis && own.position.distanceToSquared(cube.position) === 0,
    );
    cube.material.color.set(isLevel ? LEVEL : APART);
  }
}
