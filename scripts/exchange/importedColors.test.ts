import { BufferAttribute, BufferGeometry, Mesh as LibraryMesh, MeshPhongMaterial } from 'three';
import { expect, test } from 'vitest';
import { Geometry } from '../../kernel/geometry/geometry';
import { Mesh } from '../../kernel/geometry/mesh';
import { paintLikeSource } from './importedColors';
import { toKernelMesh } from './importedObjects';

const [RED, BLUE] = [
  [1, 0, 0],
  [0, 0, 1],
];
/** Two triangles with one between them that has no area. */
const POSITIONS = [0, 0, 0, 1, 0, 0, 0, 1, 0, 0, 0, 0, 0, 0, 0, 1, 0, 0, 1, 0, 0, 1, 1, 0, 0, 1, 0];

function makeSource(colors: number[][], material = new MeshPhongMaterial({ vertexColors: true })) {
  const source = new LibraryMesh(new BufferGeometry(), material);
  source.geometry.setAttribute('position', new BufferAttribute(Float32Array.from(POSITIONS), 3));
  source.geometry.setAttribute('color', new BufferAttribute(Float32Array.from(colors.flat()), 3));
  return source;
}

async function importPainted(colors: number[][]): Promise<Mesh> {
  const source = makeSource(colors);
  const geometry = new Geometry();
  geometry.convertFromBufferGeometry(source.geometry);
  const corners = geometry.getPositions();
  await geometry.mergeVerticesAndPopulateFaces();
  const mesh = new Mesh(geometry, source.material);
  await paintLikeSource(mesh, source, corners);
  return mesh;
}

test('faces in several colours become materials of one solid', async () => {
  const mesh = await importPainted([RED, RED, RED, RED, RED, RED, BLUE, BLUE, BLUE]);
  expect([...(mesh.geometry.getFaceTextures() ?? [])]).toEqual([0, 1]);
  expect([0, 9].map((slot) => [...mesh.getMaterialColors().slice(slot, slot + 3)])).toEqual([RED, BLUE]);
  expect(mesh.geometry.groups).toHaveLength(2);
});

test('colours that change across a face stay with the vertices', async () => {
  const mesh = await importPainted([RED, BLUE, BLUE, BLUE, BLUE, BLUE, BLUE, BLUE, BLUE]);
  expect([...(mesh.geometry.getVertexColors() ?? [])]).toEqual([...RED, ...BLUE, ...BLUE, ...BLUE]);
  expect([...mesh.geometry.getColors().slice(0, 6)]).toEqual([...RED, ...BLUE]);
});

test('one colour at all vertices becomes that of the material', async () => {
  const mesh = await importPainted(Array(9).fill(BLUE));
  expect([mesh.material].flat()).toMatchObject([{ color: { r: 0, g: 0, b: 1 } }]);
  expect(mesh.geometry.areVertexColorsUsed()).toBe(false);
});

test('meshes that share a material keep their own colours', async () => {
  const shared = new MeshPhongMaterial({ vertexColors: true });
  const sources = [RED, BLUE].map((color) => makeSource(Array(9).fill(color), shared));
  for (const source of sources) source.name = 'Part';
  const meshes = [await toKernelMesh(sources[0]), await toKernelMesh(sources[1])];
  expect(meshes.flatMap(({ material }) => material)).toMatchObject([{ color: { r: 1 } }, { color: { r: 0, b: 1 } }]);
});
