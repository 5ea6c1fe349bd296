import { writeNormal } from '../base/solids/triangles';
import type { Geometry } from '../geometry/contracts';

const normal = new Float64Array(3);

/** Below 0 where the faces look inwards. Of an open surface it says nothing. */
export function measureVolume(geometry: Geometry): number {
  const positions = geometry.getVertices();
  const mesh = { positions, triangles: geometry._faceData.computeTrianglesFromFaces() };
  let sixfold = 0;
  for (let triangle = 0; triangle < mesh.triangles.length / 3; triangle++) {
    writeNormal(mesh, triangle, normal);
    for (let axis = 0; axis < 3; axis++) sixfold += normal[axis] * positions[mesh.triangles[triangle * 3] * 3 + axis];
  }
  return sixfold / 6;
}
