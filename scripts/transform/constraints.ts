import type { PlainPoint } from '../../kernel/geometry/contracts';

export interface TransformationConstraints {
  minX: number;
  minY: number;
  minZ: number;
  maxX: number;
  maxY: number;
  maxZ: number;
}

const FULL_TURN = 360;
const MOST_TWIST = 6 * FULL_TURN;

const between = (low: PlainPoint, high: PlainPoint): TransformationConstraints => ({
  minX: low.x,
  minY: low.y,
  minZ: low.z,
  maxX: high.x,
  maxY: high.y,
  maxZ: high.z,
});

const all = (value: number): PlainPoint => ({ x: value, y: value, z: value });
const around = (reach: number) => between(all(-reach), all(reach));

/** The lowest and highest values that can be typed in a mode, in a workspace of the given size. */
export function findConstraints(mode: string, gridSize: number): TransformationConstraints {
  const half = gridSize / 2;
  switch (mode) {
    case 'extrusion':
      return between({ x: -half, y: 0, z: -half }, { x: half, y: gridSize, z: half });
    case 'rotate':
    case 'bend':
      return around(FULL_TURN);
    case 'twist':
      return around(MOST_TWIST);
    case 'scale':
    case 'cubeSelection':
      return between(all(0), all(2 * gridSize));
    case 'move':
    case 'inflate':
    case 'flatten':
      return around(gridSize);
    case 'snap':
      return around(2 * gridSize);
    default:
      return around(half);
  }
}
