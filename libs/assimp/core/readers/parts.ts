import type { GrowingNumbers } from '../../../../kernel/base/growingNumbers';
import { CornerTable, gather } from '../cornerTable';
import type { ModelMaterial, ModelMesh } from '../model';

/** The corners of one mesh: three ids each, of position, texture point and normal; -1 for none. */
export interface Part {
  name: string;
  material: string;
  corners: GrowingNumbers<Int32Array>;
}

/** What the ids of all parts mean. */
interface CornerValues {
  positions: ArrayLike<number>;
  uvs: ArrayLike<number>;
  normals: ArrayLike<number>;
  /** r, g, b per position. */
  colors?: ArrayLike<number>;
}

/** Makes a mesh of each part, with its corners in the order of the file. */
export function buildParts(
  parts: readonly Part[],
  { positions, uvs, normals, colors }: CornerValues,
  materials: ReadonlyMap<string, ModelMaterial>,
): ModelMesh[] {
  const latest = new Int32Array(positions.length / 3);
  return parts.map((part) => {
    const corners = part.corners.view();
    const table = new CornerTable(latest);
    const index = new Uint32Array(corners.length / 3);
    for (let corner = 0; corner < index.length; corner++) {
      const at = corner * 3;
      index[corner] = table.add(corners[at], corners[at + 1], corners[at + 2]);
    }
    table.release();
    const [positionIds, uvIds, normalIds] = [table.positionIds.view(), table.uvIds.view(), table.normalIds.view()];
    return {
      name: part.name,
      positions: gather(positions, positionIds, 3),
      uvs: uvIds.some((id) => id >= 0) ? gather(uvs, uvIds, 2) : undefined,
      normals: normalIds.every((id) => id >= 0) ? gather(normals, normalIds, 3) : undefined,
      colors: colors && gather(colors, positionIds, 3),
      index,
      material: materials.get(part.material),
    };
  });
}
