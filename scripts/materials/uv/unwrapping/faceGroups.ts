import { growIslands } from '../../../../kernel/uv/islandGrowth';
import type { MaterialRecord } from '../../material/materialRecords';
import { type EditedObjects, listFacesOfSlot } from './editedObjects';
import type { SeamRecords } from './seamRecords';

const BLACK = '#000000';

/** The faces of one island. Its preview has the same place in its list. */
export interface UnwrapFaceGroup {
  relatedObjectUUID: string;
  faceIds: readonly number[];
  materialColor: string;
  /** Of the outline: that of the material on request, else black. */
  color: string;
  materialLabel: string;
  name: string;
  isVisible: boolean;
}

/** How many islands each material has named so far. */
export type IslandCounts = Record<string, number>;

export const nameIsland = (counts: IslandCounts, label: string): string => {
  const count = counts[label] ?? 0;
  counts[label] = count + 1;
  return `${label}_profile_${count}`;
};

export const outlineColorOf = (materialColor: string, colorProfiles: boolean): string =>
  colorProfiles ? materialColor : BLACK;

interface Grouping {
  edited: EditedObjects;
  seams: SeamRecords;
  currentUVs: boolean;
  colorProfiles: boolean;
}

/** Whole slots while the present layout is shown, else what hangs together between the seams; so do picked faces. */
export function collectFaceGroups(
  materials: readonly MaterialRecord[],
  counts: IslandCounts,
  { edited, seams, currentUVs, colorProfiles }: Grouping,
): UnwrapFaceGroup[] {
  const groups: UnwrapFaceGroup[] = [];
  for (const { label, color, meshData } of materials) {
    counts[label] = 0;
    const materialColor = `#${color.replace(/^#/, '')}`;
    for (const [index, slot] of meshData) {
      const mesh = edited.objects[index];
      const faces = listFacesOfSlot(edited, mesh, slot);
      if (faces.length === 0) continue;
      const islands =
        currentUVs && !edited.pickedFaces
          ? [faces]
          : growIslands(mesh.geometry, faces, (edge) => seams.isSeam(mesh, edge));
      for (const faceIds of islands) {
        groups.push({
          relatedObjectUUID: mesh.uuid,
          faceIds,
          materialColor,
          color: outlineColorOf(materialColor, colorProfiles),
          materialLabel: label,
          name: nameIsland(counts, label),
          isVisible: true,
        });
      }
    }
  }
  return groups;
}
