import type { SceneObject } from '../../kernel/geometry/contracts';
import type { RegionParameters } from '../../kernel/gizmos/regionParameters';
import { countMeshDetails, countProfileDetails } from './selectionDetails';

/** What tools ask about the selection, kept ready because every button asks on every refresh. */
export interface SelectionStatistics {
  selectedCount: number;
  meshSelected: boolean;
  profileSelected: boolean;
  groupsSelected: boolean;
  regionSelected: boolean;
  verticesSelected: boolean;
  edgesSelected: boolean;
  facesSelected: boolean;
  polygonsSelected: boolean;
  partsSelected: boolean;
  arcsSelected: boolean;
  splinesSelected: boolean;
  /** Of the first selected object. */
  meshComplexity: number;
  profileComplexity: number;
}

export const emptyStatistics = (): SelectionStatistics => ({
  selectedCount: 0,
  meshSelected: false,
  profileSelected: false,
  groupsSelected: false,
  regionSelected: false,
  verticesSelected: false,
  edgesSelected: false,
  facesSelected: false,
  polygonsSelected: false,
  partsSelected: false,
  arcsSelected: false,
  splinesSelected: false,
  meshComplexity: 0,
  profileComplexity: 0,
});

/** The one walk over the selection, made when it has changed. */
export function readSelection(
  objects: readonly SceneObject[],
  region: RegionParameters,
  inRegionMode: boolean,
): SelectionStatistics {
  const has = (ids: readonly number[]) => ids.length > 0;
  const statistics: SelectionStatistics = {
    ...emptyStatistics(),
    selectedCount: objects.length,
    regionSelected: region._verticesToTransform.length > 0,
    verticesSelected: has(region._selectedVertexIds),
    edgesSelected: has(region._selectedEdgeIds),
    facesSelected: has(region._selectedFaceIds),
    polygonsSelected: has(region._selectedPolygonIds),
    partsSelected: has(region._selectedPartIds),
    arcsSelected: has(region._selectedArcIds),
    splinesSelected: has(region._selectedSplineIds),
  };
  for (const { geometry } of objects) {
    if (geometry.isMesh()) statistics.meshSelected = true;
    else statistics.profileSelected = true;
    if (geometry._groupObject._children.length > 0) statistics.groupsSelected = true;
  }
  const first = objects[0]?.geometry;
  if (!first) return statistics;
  if (first.isMesh()) {
    statistics.meshComplexity = countMeshDetails(first, region, inRegionMode && !statistics.partsSelected);
  } else {
    statistics.profileComplexity = countProfileDetails(first, region, inRegionMode);
  }
  return statistics;
}
