import { runPass } from '../../base/slices';
import { type FaceRings, startFaceRings } from './faceRings';
import { addUpNormals, listNormalPasses, type NormalSource, type NormalSums, type Normals } from './normals';

/** What rings and normals of a drawn mesh follow from. */
export interface FinishSource extends NormalSource {
  polygonAmount: number;
  triangleAmount: number;
}

export interface FinishedFaces extends Normals {
  sums: NormalSums;
  ringRanges: FaceRings['startCount'];
  ringFaceIds: FaceRings['faceIds'];
}

const SLICE = 20_000;

/** All that follows from the faces of a mesh once it is clear how they are drawn, but for the edges. */
export async function finishFaces(source: FinishSource): Promise<FinishedFaces> {
  const { vertices, faces, polygonAmount, triangleAmount } = source;
  const rings = startFaceRings(faces, vertices.length / 3);
  const normals = {
    ofFaces: new Float64Array((faces.length / 4) * 3),
    ofVertices: new Float64Array(vertices.length),
    ofPolygons: new Float32Array(polygonAmount * 3),
    drawn: new Float32Array(triangleAmount * 9),
  };
  for (const { count, run } of [...rings.passes, ...listNormalPasses(source, normals)])
    await runPass(count, SLICE, run);
  const { startCount: ringRanges, faceIds: ringFaceIds } = rings.finish();
  return { ...normals, sums: addUpNormals(normals), ringRanges, ringFaceIds };
}
