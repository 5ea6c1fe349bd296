import { MathUtils, Vector3 } from 'three';
import type { PlainPoint } from '../geometry/contracts';
import type { Transformations } from './transformations';

const AXES = ['x', 'y', 'z'] as const;

/**
 * What a set has to apply so that it shows the typed values; undefined for modes that take none. `shift` becomes the
 * way of the selection's centre that keeps one side in place.
 */
export function findTypedDelta(
  controller: Transformations,
  { x, y, z }: PlainPoint,
  mode: string,
  shift: Vector3,
): Vector3 | undefined {
  const set = controller._modeMap.get(mode);
  if (!set) return undefined;
  const values = new Vector3(x, y, z);
  const difference = values.clone().sub(set._dimensions);
  switch (mode) {
    case 'move':
    case 'bend':
      return difference;
    case 'rotate':
    case 'twist':
      return difference.multiplyScalar(MathUtils.DEG2RAD);
    case 'skew':
    case 'taper':
      return values;
    case 'inflate':
      shift.set(0, 0, 0);
      return difference;
    case 'flatten':
      shift.set(0, 0, 0);
      return difference.min(new Vector3()).multiplyScalar(0.5);
    case 'scale': {
      if (set._individualTransformation) return values;
      const { _scaleMode } = controller._scaleTransformation;
      const base = controller._scaleTransformation.measureSize();
      if (_scaleMode === 'percentage') values.multiply(base).divideScalar(100);
      shift.subVectors(values, base).multiplyScalar(0.5);
      for (const axis of AXES) values[axis] = base[axis] === 0 ? 1 : values[axis] / base[axis];
      return values;
    }
    default:
      return undefined;
  }
}
