/*
 * Heals the given triangles, merges any separate walls into the solid, casts the outer surface at
 * the voxel size and splits the quads of the resulting net into triangles.
 */
import { healWhole, readForeign } from '../../kernel/base/solids/healing';
import { asOneMesh } from '../../kernel/base/solids/triangles';
import { splitQuads } from '../../kernel/base/voxels/nets';
import { castOuterSurface } from '../../kernel/base/voxels/outerSurface';

export interface VolumeMesh {
  vertices: Float32Array;
  triangles: Uint32Array;
}

/** The closed outer surface of whatever the triangles enclose; none when they enclose nothing. */
export function remeshVolume({ vertices, triangles }: VolumeMesh, voxelSize: number): VolumeMesh {
  const { solid, walls } = healWhole(readForeign(vertices, triangles));
  const healed = walls ? asOneMesh(solid, walls) : solid;
  // Comes before the size check, so an empty volume gives an empty mesh even with an unusable
  // voxel size.
  if (healed.triangles.length === 0) return { vertices: new Float32Array(0), triangles: new Uint32Array(0) };
  // Written as a negation so that NaN fails too.
  if (!(voxelSize > 0 && Number.isFinite(voxelSize))) throw new Error(`A voxel cannot have the size ${voxelSize}.`);
  const net = castOuterSurface(healed, voxelSize);
  return { vertices: new Float32Array(net.vertices), triangles: splitQuads(net) };
}
