import type { Geometry, Mesh } from '../../kernel/geometry/contracts';
import { isMesh } from '../../kernel/geometry/isMesh';
import { Services } from '../core/services';
import type { RegionSelectionIds } from '../history/capturedValues';
import type { ToolTarget } from '../tools/explicitSaveTool';

/** A solid that a tool works on, with the geometry that it had. */
export interface SolidTarget extends Pick<ToolTarget, 'region'> {
  object: Mesh;
  original: Geometry;
}

export function solidsOf(targets: readonly ToolTarget[]): SolidTarget[] {
  return targets.map(({ object, original, region }) => {
    if (!isMesh(object) || !original.isMesh()) throw new Error(`"${object.name}" is no solid.`);
    return { object, original, region };
  });
}

/** New faces may know nothing of painted vertices, which were drawn with materials of their own. */
export function giveNewFaces(mesh: Mesh, geometry: Geometry): void {
  const wasPainted = mesh.areVertexColorsUsed();
  mesh.geometry = geometry;
  if (mesh.areVertexColorsUsed() !== wasPainted) Services.materialService.populateMaterialsFromMaterialData(mesh);
}

/** What is picked, with all their faces in place of the parts of a solid. */
export function withFacesOfParts(original: ToolTarget['original'], region: RegionSelectionIds): RegionSelectionIds {
  const { parts = [], ...others } = region;
  return parts.length > 0 && original.isMesh() ? { ...others, faces: original.facesFromParts(parts) } : region;
}

/** The faces that are picked of a solid, whatever kind of element was picked. */
export function facesOfRegion({ original, region }: SolidTarget): number[] {
  const { faces = [], polygons = [], edges = [], vertices = [] } = region ?? {};
  if (faces.length > 0) return [...faces];
  if (polygons.length > 0) return original.facesFromPolygons(polygons);
  return edges.length > 0 ? original.facesFromEdges(edges) : original.facesFromVertices(vertices);
}
