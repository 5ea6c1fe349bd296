import type { BendingPlane } from '../../geometry/contracts';

export type Axis = 'x' | 'y' | 'z';

/** The axis across each plane, along which heights are measured, and the two within it. */
const PLANES: Readonly<Record<BendingPlane, { height: Axis; within: readonly [Axis, Axis] }>> = {
  xz: { height: 'y', within: ['x', 'z'] },
  xy: { height: 'z', within: ['x', 'y'] },
  yz: { height: 'x', within: ['y', 'z'] },
};

export const planeAxes = (plane: BendingPlane | undefined) => PLANES[plane ?? 'xz'];

/** Flatter groups keep their shape. */
export const LEAST_HEIGHT = 0.01;
