import { Vector3 } from 'three';
import { runPass } from '../../../kernel/base/slices';
import { weldCorners } from '../../../kernel/base/solids/healing';
import type { Mesh } from '../../../kernel/geometry/contracts';
import { cornerCountOf, NUMBERS_PER_FACE } from '../../../kernel/geometry/layout';
import { optimizeQuadTriangulation } from '../../../kernel/mesh/quads';
import type { MeshRecord } from '../../../libs/carve/contracts';

const SLICE = 5000;
const PLAIN_UVS = [0, 0, 1, 0, 1, 1, 0, 1];
const WHOLE_TRIANGLE = [[0, 1, 2]];

/** For each material index of the operands, the slot that it stands for. */
export type MaterialMap = { mesh: Mesh; slot: number }[];

const point = new Vector3();
const quad = [new Vector3(), new Vector3(), new Vector3(), new Vector3()] as const;

async function placeVertices(mesh: Mesh): Promise<Float64Array> {
  const own = mesh.geometry.getVertices();
  const placed = new Float64Array(mesh.geometry.getVertexAmount() * 3);
  await runPass(placed.length / 3, SLICE * 10, (from, to) => {
    for (let at = from * 3; at < to * 3; at += 3)
      point.fromArray(own, at).applyMatrix4(mesh.matrix).toArray(placed, at);
  });
  return placed;
}

/** The triangles of a face, as places among its corners. */
function splitFace(vertices: Float64Array, faces: Int32Array, face: number): readonly (readonly number[])[] {
  if (cornerCountOf(faces, face) === 3) return WHOLE_TRIANGLE;
  for (const [corner, place] of quad.entries()) place.fromArray(vertices, faces[face * NUMBERS_PER_FACE + corner] * 3);
  const { isQuadConvex, quadIds, triangleIds } = optimizeQuadTriangulation(...quad);
  return isQuadConvex ? [quadIds.slice(0, 3), [quadIds[0], quadIds[2], quadIds[3]]] : triangleIds;
}

/** An open mesh may only look so because its corners are not shared; a closed one stays exactly as it is. */
function findCornerVertices({ geometry }: Mesh, vertices: Float64Array): Uint32Array | undefined {
  if (geometry.isManifold()) return undefined;
  return weldCorners(
    vertices,
    new Uint32Array(vertices.length / 3).map((_, vertex) => vertex),
  );
}

/** The triangles of an object where they are in the scene; its materials are added to the map. */
export async function toOperand(mesh: Mesh, materials: MaterialMap): Promise<MeshRecord> {
  const { geometry } = mesh;
  mesh.updateMatrix();
  const vertices = await placeVertices(mesh);
  const oldToWeldedVertex = findCornerVertices(mesh, vertices);
  const faces = geometry.getFaces();
  const slots = geometry.areFaceTexturesUsed() ? geometry.getFaceTextures() : null;
  const faceUVs = geometry.areFaceUVsUsed() ? geometry.getFaceUVs() : null;
  const firstMaterial = materials.length;
  for (let slot = 0; slot < (slots ? mesh.getMaterialCount() : 1); slot++) materials.push({ mesh, slot });

  const room = geometry.getFaceAmount() * 2;
  const [indices, uv, materialIndex] = [new Uint32Array(room * 3), new Float32Array(room * 6), new Int32Array(room)];
  const isMirrored = mesh.matrix.determinant() < 0;
  let count = 0;
  const addTriangle = (face: number, corners: readonly number[]) => {
    for (let place = 0; place < 3; place++) {
      const corner = corners[isMirrored ? 2 - place : place];
      const vertex = faces[face * NUMBERS_PER_FACE + corner];
      indices[count * 3 + place] = oldToWeldedVertex?.[vertex] ?? vertex;
      for (let part = 0; part < 2; part++) {
        uv[count * 6 + place * 2 + part] = faceUVs?.[face * 8 + corner * 2 + part] ?? PLAIN_UVS[corner * 2 + part];
      }
    }
    materialIndex[count] = firstMaterial + (slots?.[face] ?? 0);
    const at = count * 3;
    if (indices[at] !== indices[at + 1] && indices[at + 1] !== indices[at + 2] && indices[at + 2] !== indices[at])
      count++;
  };
  await runPass(geometry.getFaceAmount(), SLICE, (from, to) => {
    for (let face = from; face < to; face++)
      for (const corners of splitFace(vertices, faces, face)) addTriangle(face, corners);
  });
  return {
    vertices,
    face_indices: indices.slice(0, count * 3),
    uv: uv.slice(0, count * 6),
    material_index: materialIndex.slice(0, count),
  };
}
