import type { Geometry, ProfileGeometry } from '../../kernel/geometry/contracts';
import type { RegionParameters } from '../../kernel/gizmos/regionParameters';

/** How many faces a tool would work on: those of the mesh, or what of it is picked. */
export function countMeshDetails(geometry: Geometry, region: RegionParameters, inRegionMode: boolean): number {
  if (!inRegionMode) return geometry.getFaceAmount();
  return region._selectedPolygonIds.length || region._selectedFaceIds.length || region._selectedEdgeIds.length;
}

/** How many line segments a tool would work on. */
export function countProfileDetails(
  geometry: ProfileGeometry,
  region: RegionParameters,
  inRegionMode: boolean,
): number {
  if (!inRegionMode) return geometry.getPositions().length / 6;
  const segmentsOf = (curves: readonly { _bufferIndexes: number[] }[], ids: readonly number[]) =>
    ids.reduce((sum, id) => sum + (curves[id]?._bufferIndexes.length ?? 0), 0);
  return (
    region._selectedEdgeIds.length +
    segmentsOf(geometry.getArcs(), region._selectedArcIds) +
    segmentsOf(geometry.getSplines(), region._selectedSplineIds)
  );
}
