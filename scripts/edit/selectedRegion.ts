import type { Mesh, SceneObject } from '../../kernel/geometry/contracts';
import { Services } from '../core/services';

export const readRegion = () => Services.mainService.getTransformations()._regionParameters;

/** The object whose faces, edges or vertices are picked; none while whole objects are selected. */
export const regionOwner = (): SceneObject | undefined =>
  Services.mainService.isRegionSelectionModeOn() ? readRegion()._mesh : undefined;

/** Empty unless edges or vertices are what is picked. */
export function pickedPoints(): readonly number[] {
  const { _selectedEdgeIds, _selectedVertexIds, _verticesToTransform } = readRegion();
  return _selectedEdgeIds.length + _selectedVertexIds.length > 0 ? _verticesToTransform : [];
}

export function pickedFaces(mesh: Mesh): readonly number[] {
  const parts = Services.partSelectionService.getPartIds();
  if (parts.length > 0) return mesh.geometry.facesFromParts(parts);
  const { _selectedFaceIds, _selectedPolygonIds } = readRegion();
  const kind = Services.regionSelectionService.getActiveMaterialPolygonFaceMode();
  return kind === 'polygon' ? mesh.geometry.facesFromPolygons(_selectedPolygonIds) : _selectedFaceIds;
}
