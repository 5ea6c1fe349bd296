import { boxOf, largestExtent } from '../../../kernel/base/solids/triangles';
import type { Geometry as Solid } from '../../../kernel/geometry/contracts';
import { extractFromVerticesAndFaces } from '../../../kernel/geometry/drawn/renderBuffers';
import { Geometry } from '../../../kernel/geometry/geometry';
import { completeWithBoxUVs } from '../../../kernel/mesh/newGeometry';
import { readArray } from '../../../libs/native/messages';
import { RemeshWorkerClient } from '../../../libs/tessellation/client';
import { readOff } from '../../../libs/tessellation/offText';
import type { WorkProgress } from '../../tools/longWork';
import { withWorker } from '../../tools/workerWork';

/** The faces as triangles, with what the remesher has to know of each. */
function listTriangles(source: Solid, picked: readonly number[]) {
  const faces = source.getFaces();
  const slots = source.areFaceTexturesUsed() ? source.getFaceTextures() : null;
  const isPicked = new Uint8Array(source.getFaceAmount()).fill(picked.length === 0 ? 1 : 0);
  for (const face of picked) isPicked[face] = 1;
  const corners = new Int32Array(isPicked.length * 6);
  const [selected, material] = [new Int32Array(isPicked.length * 2), new Int32Array(isPicked.length * 2)];
  let amount = 0;
  const add = (face: number, second: number, third: number) => {
    corners[amount * 3] = faces[face * 4];
    corners[amount * 3 + 1] = faces[face * 4 + second];
    corners[amount * 3 + 2] = faces[face * 4 + third];
    selected[amount] = isPicked[face];
    material[amount++] = slots?.[face] ?? 0;
  };
  for (let face = 0; face < isPicked.length; face++) {
    add(face, 1, 2);
    if (faces[face * 4 + 3] >= 0) add(face, 2, 3);
  }
  return {
    faces: corners.slice(0, amount * 3),
    selected: selected.slice(0, amount),
    material: material.slice(0, amount),
  };
}

/** The surface in triangles of one size; with picked faces, only those are divided. */
export async function makeEvenTriangles(
  source: Solid,
  picked: readonly number[],
  level: number,
  address: string,
  progress: WorkProgress,
): Promise<Solid> {
  const vertices = source.getVertices().slice(0, source.getVertexAmount() * 3);
  const edge_length = largestExtent(boxOf(vertices)) / (3 * level + 1);
  const { off, material } = await withWorker(progress, new RemeshWorkerClient(address), (client) =>
    client.remesh({ edge_length, vertices, ...listTriangles(source, picked) }),
  );
  const surface = readOff(off);
  const geometry = new Geometry();
  geometry._smoothRendering = source._smoothRendering;
  geometry.setVertices(surface.vertices);
  const amount = surface.faces.length / 3;
  geometry.setFaces(
    Int32Array.from({ length: amount * 4 }, (_, at) => (at % 4 === 3 ? -1 : surface.faces[(at >> 2) * 3 + (at % 4)])),
  );
  geometry.setFacePolygonsAndGroups(Uint32Array.from({ length: amount * 2 }, (_, at) => (at % 2 ? 0 : at / 2)));
  if (source.areFaceTexturesUsed()) geometry.setFaceTextures(Uint8Array.from(readArray(Int32Array, material)));
  geometry.setFaceTexturesUsed(source.areFaceTexturesUsed());
  await extractFromVerticesAndFaces(geometry);
  await completeWithBoxUVs(geometry, progress);
  return geometry;
}
