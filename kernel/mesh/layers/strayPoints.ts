import type { LongOperation } from '../../base/slices';
import { volumeOf } from '../../base/solids/enclosed';
import type { Triangles } from '../../base/solids/triangles';
import type { Geometry } from '../../geometry/contracts';
import { measureEnclosedVolume } from '../volume';
import { listOutside } from './solidSpace';

/**
 * Where a surface crosses itself, its inner side may lie in the open. There a layer that goes inwards stays on the
 * surface, in place of growing thorns out of the solid.
 */
export async function takeBackStrays(
  source: Geometry,
  mesh: Triangles,
  moved: Float64Array,
  operation: LongOperation,
): Promise<void> {
  const { positions, triangles } = mesh;
  const volume = measureEnclosedVolume(source);
  if (volume === 0 || volumeOf({ positions: moved, triangles }) / volume >= 1) return;
  for (const stray of await listOutside(mesh, moved, operation))
    moved.set(positions.subarray(stray * 3, stray * 3 + 3), stray * 3);
}
