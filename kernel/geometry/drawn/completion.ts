import { runOverIds } from '../../base/slices';
import type { Geometry } from '../contracts';
import { computeFaceNormalsInSlices } from './meshShading';
import { extractFromVerticesAndFaces } from './renderBuffers';

const SLICE = 20_000;

/** Renews what follows from the faces once they are drawn: rings and normals. The page stays responsive. */
export async function completeTopology(
  geometry: Geometry,
  materialParameters?: ArrayLike<number> | null,
): Promise<void> {
  geometry.allocateArrays();
  await geometry._vertexData.initFaceRingsInSlices();
  if (geometry.getPolygonAmount() > 0) {
    await computeFaceNormalsInSlices(geometry, materialParameters);
    return;
  }
  await runOverIds(geometry.getFaceAmount(), SLICE, (faceIds) => geometry.updateFacesAabbAndNormal(faceIds));
  geometry.computeFaceNormals();
}

/** Draws the faces anew, with their edges and all else that follows from them. */
export async function rebuildFromTopology(
  geometry: Geometry,
  materialParameters?: ArrayLike<number> | null,
): Promise<void> {
  await extractFromVerticesAndFaces(geometry);
  await completeTopology(geometry, materialParameters);
  await geometry.populateEdges();
}
