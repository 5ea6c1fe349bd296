import type { SceneObject } from '../../kernel/geometry/contracts';
import { isMesh } from '../../kernel/geometry/isMesh';
import { drawMaterialColors } from '../edit/drawnColors';

/** Keeps how an object stands and looks before its first recorded change. */
export function keepStartingState(object: SceneObject): void {
  const { geometry, matrix, material } = object;
  if (isMesh(object) && !geometry.hasAnimationsRecorded()) drawMaterialColors(object);
  geometry.storeGeometryDataForAnimation(matrix, material);
}
