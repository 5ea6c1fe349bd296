/*
 * Computes new UVs for the faces of material slots with the xatlas generator. For each slot the
 * triangles are written to an OBJ file, the generator lays them out, and its file is read back
 * into six numbers per triangle, which are then spread over the corners of the faces. Nothing but
 * the order links the triangles sent to those received, so each step has to keep it.
 */
import { BufferAttribute, BufferGeometry, Mesh as ThreeMesh } from 'three';
import type { Mesh } from '../../../kernel/geometry/contracts';
import { AssimpImporter } from '../../../libs/assimp/client';
import { AtlasGenerator } from '../../../libs/xatlas/client';
import type { AtlasConfig } from '../../../libs/xatlas/messages';
import { Services } from '../../core/services';
import { longWork } from '../../tools/longWork';
import type { MaterialRecord } from '../material/materialRecords';
import { type EditedObjects, listFacesOfSlot } from './unwrapping/editedObjects';

const WORKER = '~currentDeployment/libs/xatlas/xatlas';
const FORMAT = 'objnomtl';
/**
 * Room for four corners of two numbers, also for a face that has only three.
 */
const UVS_PER_FACE = 8;

const CONFIG = {
  triangulate: true,
  maxChartArea: 0,
  maxBoundaryLength: 0,
  normalDeviationWeight: 2,
  roundnessWeight: 0.01,
  straightnessWeight: 6,
  normalSeamWeight: 4,
  textureSeamWeight: 0.5,
  maxCost: 2,
  maxIterations: 1,
  useInputMeshUvs: false,
  fixWinding: false,
  maxChartSize: 0,
  texelsPerUnit: 0,
  resolution: 0,
  bilinear: true,
  blockAlign: false,
  bruteForce: false,
  createImage: false,
  rotateChartsToAxis: true,
  rotateCharts: true,
} as const satisfies AtlasConfig;

/** The drawn triangles of the faces, in their order. */
function listTriangles({ geometry }: Mesh, faces: readonly number[]): number[] {
  const triangles = geometry.getFaceTriangles();
  // A face has two places in the list, and a negative second one means that it is a single
  // triangle: face 5 reads the places 10 and 11, and [7, -1] leaves just 7.
  return faces.flatMap((face) => [triangles[face * 2], triangles[face * 2 + 1]]).filter((triangle) => triangle >= 0);
}

async function writeTriangles({ geometry }: Mesh, triangles: readonly number[]): Promise<string> {
  // Three corners of three coordinates each, without an index, so triangle number `place` in the
  // file starts at place * 9.
  const positions = new Float32Array(triangles.length * 9);
  for (const [place, triangle] of triangles.entries())
    positions.set(geometry.getPositions().subarray(triangle * 9, triangle * 9 + 9), place * 9);
  const shape = new BufferGeometry().setAttribute('position', new BufferAttribute(positions, 3));
  const files = await Services.assimpService.export([new ThreeMesh(shape)], FORMAT, 'obj');
  const file = files['obj.obj'];
  if (!file) throw new Error('The faces could not be handed to the generator.');
  return new TextDecoder().decode(file);
}

/** Six numbers for each triangle. */
async function readUVs(file: Uint8Array<ArrayBuffer>, triangleCount: number): Promise<Float32Array> {
  const importer = new AssimpImporter();
  try {
    const result = await importer.import('output.obj', { 'output.obj': file });
    const shape = result.success ? result.objects?.[0]?.geometry : undefined;
    const uvs = shape?.getAttribute('uv');
    const count = shape?.index?.count ?? uvs?.count;
    // With another count the UVs would land on the wrong faces: 12 triangles must come back as 36
    // corners.
    if (!uvs || count !== triangleCount * 3) throw new Error('The atlas came back with other triangles.');
    const read = new Float32Array(count * 2);
    for (let corner = 0; corner < count; corner++) {
      // With an index the corners point to shared vertices, so they are resolved here to get one
      // UV pair per corner again.
      const vertex = shape?.index ? shape.index.getX(corner) : corner;
      // The reader turns pictures over.
      read.set([uvs.getX(vertex), 1 - uvs.getY(vertex)], corner * 2);
    }
    return read;
  } finally {
    importer.destructor();
  }
}

/** The first triangle has the corners 0, 1 and 2 of its face, the second 0, 2 and 3. */
function writeFaceUVs(faceUVs: Float32Array, { geometry }: Mesh, faces: readonly number[], uvs: Float32Array): void {
  let at = 0;
  for (const face of faces) {
    const from = face * UVS_PER_FACE;
    // The first triangle fills the corners 0, 1 and 2, that is, the first six of the eight
    // numbers.
    faceUVs.set(uvs.subarray(at, at + 6), from);
    at += 6;
    // A face of one triangle has no second set in `uvs`, because listTriangles left it out; moving
    // `at` on here would shift all later faces.
    if (geometry.getFaceTriangles()[face * 2 + 1] < 0) continue;
    faceUVs.set(uvs.subarray(at, at + 2), from);
    // For face 2, `from` is 16: corner 0 is written again at 16, and the corners 2 and 3 go to 20
    // to 23. Corner 1, at 18, stays as the first triangle set it.
    faceUVs.set(uvs.subarray(at + 2, at + 6), from + 4);
    at += 6;
  }
  geometry.drawFaceUVs(faces);
}

async function generateForSlot(edited: EditedObjects, mesh: Mesh, slot: number, margin: number): Promise<void> {
  const faces = listFacesOfSlot(edited, mesh, slot);
  // Leaves before a generator is created for a slot without faces.
  if (faces.length === 0) return;
  const triangles = listTriangles(mesh, faces);
  const generator = new AtlasGenerator(Services.siteLoader.resolveDeploymentUrl(WORKER));
  try {
    // The margin is scaled by ten: 0.2 becomes a padding of 2.
    const file = await generator.run(writeTriangles(mesh, triangles), { ...CONFIG, padding: 10 * margin });
    writeFaceUVs(edited.editFaceUVs(mesh), mesh, faces, await readUVs(new Uint8Array(file), triangles.length));
  } finally {
    generator.terminate();
  }
}

/** Lays the faces of each slot out by itself, one slot after the other; a failure ends it and is told. */
export async function generateAtlasUVs(
  edited: EditedObjects,
  records: readonly MaterialRecord[],
  margin: number,
): Promise<void> {
  // Flattens the records into pairs of an object's index and a slot, which are also the units in
  // which progress is counted.
  const slots = records.flatMap(({ meshData }) => meshData);
  const run = async ({ report }: { report(done: number, total: number): void }) => {
    for (const [done, [index, slot]] of slots.entries()) {
      // The UVs are written slot by slot, so the slots finished before a failure keep their new
      // layout.
      await generateForSlot(edited, edited.objects[index], slot, margin);
      report(done + 1, slots.length);
    }
  };
  await longWork({
    text: 'material/uv/generating',
    cancellable: false,
    totalItems: slots.length,
    completionText: 'material/uv/generated',
    failureText: 'material/uv/generationFailed',
    run: (progress) => run({ report: (done, total) => progress.report(done, total) }),
  }).catch(() => {});
}
