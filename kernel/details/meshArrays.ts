import type { Geometry as GeometryContract } from '../geometry/contracts';
import { rebuildFromTopology } from '../geometry/drawn/completion';
import { Geometry } from '../geometry/geometry';
import { NO_ID } from '../geometry/layout';

/** What a solid's geometry is built from. Nobody writes into the arrays once a geometry or a snapshot has them. */
export interface MeshArrays {
  vertices: Float64Array;
  vertexColors: Float32Array | null;
  faces: Int32Array;
  faceTextures: Uint8Array | null;
  facePolygonsAndGroups: Uint32Array;
  /** Without them, the geometry of a solid that uses them has its faces projected anew. */
  faceUVs?: Float32Array | null;
  /** The part tree as a text; that of the geometry before when absent. */
  parts?: string;
}

export const readMeshArrays = (geometry: GeometryContract): Required<MeshArrays> => ({
  vertices: geometry.getVertices(),
  vertexColors: geometry.areVertexColorsUsed() ? geometry.getVertexColors() : null,
  faces: geometry.getFaces(),
  faceTextures: geometry.areFaceTexturesUsed() ? geometry.getFaceTextures() : null,
  facePolygonsAndGroups: geometry._faceData.polygonsAndGroups(),
  faceUVs: geometry.areFaceUVsUsed() ? geometry.getFaceUVs() : null,
  parts: geometry._groupObject.pack(),
});

function takeParts(geometry: Geometry, source: GeometryContract, parts: string | undefined): void {
  geometry._groupObject = source._groupObject.clone();
  if (parts !== undefined && parts !== source._groupObject.pack()) geometry._groupObject.unpack(parts);
  geometry._groupIndex = Math.max(0, ...geometry._groupObject.getAllGroupIds());
}

/** A geometry ready to take the place of the source: drawn, with all its edges in the rings. */
export async function buildGeometry(
  arrays: MeshArrays,
  source: GeometryContract,
  materialParameters?: ArrayLike<number> | null,
): Promise<Geometry> {
  const geometry = new Geometry();
  const { vertices, vertexColors, faces, faceTextures, facePolygonsAndGroups, faceUVs, parts } = arrays;
  geometry.setVertices(vertices);
  geometry.setVertexColors(vertexColors);
  geometry.setVertexColorsUsed(vertexColors !== null);
  geometry.setFaces(faces);
  geometry.setFaceTextures(faceTextures);
  geometry.setFaceTexturesUsed(faceTextures !== null);
  geometry.setFacePolygonsAndGroups(facePolygonsAndGroups);
  geometry.setFaceUVs(faceUVs);
  geometry.setFaceUVsUsed(!!faceUVs);
  geometry._smoothRendering = source._smoothRendering;
  geometry._density = source._density;
  geometry._hasOnlyTriangles = faces.every((corner, at) => at % 4 !== 3 || corner === NO_ID);
  takeParts(geometry, source, parts);
  await rebuildFromTopology(geometry, materialParameters);
  if (!faceUVs && source.areFaceUVsUsed()) {
    geometry.setFaceUVsUsed(true);
    geometry.computeUVs(null, 'Box UV');
  }
  geometry.computeVertexEdgeRings(true);
  return geometry;
}
