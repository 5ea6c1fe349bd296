import { runOverIds } from '../../base/slices';
import type { Geometry } from '../contracts';
import { runMeshPass } from '../passes/passes';
import { describeNormals, takeNormals } from './meshShading';
import { extractFromVerticesAndFaces } from './renderBuffers';

const SLICE = 20_000;

/** Where each face is drawn; nothing when that is the triangle of its own number. */
export function trianglesUnlessPlain(geometry: Geometry): Int32Array | null {
  const triangles = geometry.getFaceTriangles();
  for (let at = 0; at < triangles.length; at += 2) {
    if (triangles[at] !== at / 2 || triangles[at + 1] >= 0) return triangles;
  }
  return null;
}

async function finish(
  geometry: Geometry,
  materialParameters: ArrayLike<number> | null | undefined,
  drawing?: Promise<unknown>,
): Promise<void> {
  geometry.allocateArrays();
  const source = {
    ...describeNormals(geometry, materialParameters),
    faceTriangles: trianglesUnlessPlain(geometry),
    polygonAmount: geometry.getPolygonAmount(),
    triangleAmount: geometry.getPositions().length / 9 || geometry.getFaceAmount(),
  };
  const finished = await runMeshPass('finishFaces', geometry.getFaceAmount(), source);
  await drawing;
  geometry._vertexData.setFaceRings({ startCount: finished.ringRanges, faceIds: finished.ringFaceIds });
  takeNormals(geometry, finished, finished.sums);
}

/**
 * Renews what follows from the faces once they are drawn: rings and normals. The page stays responsive; the geometry
 * must not change meanwhile. One that is still being drawn is complete when that has ended too.
 */
export async function completeTopology(
  geometry: Geometry,
  materialParameters?: ArrayLike<number> | null,
  drawing?: Promise<unknown>,
): Promise<void> {
  if (geometry.getPolygonAmount() === 0) await drawing;
  if (geometry.getPolygonAmount() > 0) {
    await finish(geometry, materialParameters, drawing);
    return;
  }
  geometry.allocateArrays();
  geometry.initFaceRings();
  await runOverIds(geometry.getFaceAmount(), SLICE, (faceIds) => geometry.updateFacesAabbAndNormal(faceIds));
  geometry.computeFaceNormals();
}

/** The same, with the texture coordinates of a box. */
export async function completeTopologyWithUVs(
  geometry: Geometry,
  materialParameters?: ArrayLike<number> | null,
  drawing?: Promise<unknown>,
): Promise<void> {
  if (geometry.getPolygonAmount() === 0) await drawing;
  const layOverBox = async () => {
    await drawing;
    await geometry._uvData.layOverBox();
  };
  await Promise.all([finish(geometry, materialParameters, drawing), layOverBox()]);
}

/** Draws the faces anew, with their edges and all else that follows from them. */
export async function rebuildFromTopology(
  geometry: Geometry,
  materialParameters?: ArrayLike<number> | null,
): Promise<void> {
  await extractFromVerticesAndFaces(geometry);
  await Promise.all([completeTopology(geometry, materialParameters), geometry.populateEdges()]);
}
