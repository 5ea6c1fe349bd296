import { MathUtils, Vector3 } from 'three';
import { LEAST_LENGTH } from '../../base/numbers';
import type { PlainPoint } from '../../geometry/contracts';
import type { Transformations } from '../transformations';

const AXES = ['x', 'y', 'z'] as const;

/**
 * What a set has to apply so that it shows the typed values; undefined where it can't. `shift` becomes the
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
    case 'scale':
      if (!set._individualTransformation) return findFactors(controller, values, shift);
      return Math.min(x, y, z) < 0 ? undefined : values;
    default:
      return undefined;
  }
}

/**
 * What is scaled grows by as much as the shown size does. Undefined below nothing, which would turn it inside out, and
 * for whole objects at nothing, from which none comes back; what is picked may be levelled.
 */
function findFactors(controller: Transformations, values: Vector3, shift: Vector3): Vector3 | undefined {
  const { _scaleTransformation: set, _regionParameters, _surroundingBox } = controller;
  const base = set.hasFrame ? _regionParameters._localSize : _surroundingBox.size();
  if (set._scaleMode === 'percentage') values.multiply(base).divideScalar(100);
  else if (set.hasFrame) values.sub(set.measureSize()).add(base);
  shift.subVectors(values, base).multiplyScalar(0.5);
  const extended = AXES.filter((axis) => base[axis] >= LEAST_LENGTH);
  for (const axis of AXES) values[axis] = extended.includes(axis) ? values[axis] / base[axis] : 1;
  if (set._proportion) set.handleProportion(values);
  const least = controller.getSelectionMode() === 'object' ? LEAST_LENGTH : 0;
  return extended.some((axis) => values[axis] * base[axis] < least) ? undefined : values;
}
