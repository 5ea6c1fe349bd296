import {
  BufferAttribute,
  BufferGeometry,
  Color,
  type Material,
  Matrix4,
  Mesh,
  MeshPhongMaterial,
  MeshStandardMaterial,
} from 'three';
import { readArray } from '../native/messages';
import type { FileMap } from './contracts';
import { type Matrix, type ModelMesh, sequence } from './core/model';
import { writeGlbInTurns } from './core/writers/writeGltf';
import { writeBinaryStlInTurns } from './core/writers/writeStl';

const IDENTITY = new Matrix4();
/** What foreign files can take; the kernel's own attributes mean nothing to them. */
const EXPORTED_ATTRIBUTES = ['position', 'normal', 'uv', 'color'];

/** Puts the geometry where the matrix says; a mirrored one keeps its outside. */
export function bakeMatrix(geometry: BufferGeometry, matrix: Matrix4): void {
  if (matrix.equals(IDENTITY)) return;
  geometry.applyMatrix4(matrix);
  if (matrix.determinant() >= 0) return;
  const index = geometry.index ?? new BufferAttribute(sequence(geometry.attributes['position'].count), 1);
  const { array } = index;
  for (let at = 0; at + 2 < array.length; at += 3) [array[at + 1], array[at + 2]] = [array[at + 2], array[at + 1]];
  geometry.setIndex(index);
}

/** The solids of a file that lists them one by one. */
export function readMeshList(files: FileMap): Mesh[] {
  const count = Object.keys(files).length / 4;
  return Array.from({ length: count }, (_, number) => {
    const geometry = new BufferGeometry();
    const positions = readArray(Float32Array, files[`${number}_vertices.bin`]);
    geometry.setAttribute('position', new BufferAttribute(positions, 3));
    geometry.setIndex(new BufferAttribute(readArray(Uint32Array, files[`${number}_faces.bin`]), 1));
    geometry.computeVertexNormals();
    const [red, green, blue] = readArray(Float32Array, files[`${number}_color.bin`]);
    const mesh = new Mesh(geometry, new MeshPhongMaterial({ color: new Color(red, green, blue) }));
    mesh.name = new TextDecoder().decode(files[`${number}_name.txt`]);
    return mesh;
  });
}

const usesVertexColors = (material: Material | Material[]) =>
  [material].flat().some(({ vertexColors }) => vertexColors);

/** The exporter packs the bumps of this kind of material only. */
function toStandard(source: Material): MeshStandardMaterial {
  const { name, opacity, transparent } = source;
  const material = new MeshStandardMaterial({ name, opacity, transparent, roughness: 0.8 });
  for (const property of ['color', 'emissive', 'map', 'bumpMap', 'bumpScale', 'normalMap', 'vertexColors']) {
    const value: unknown = Reflect.get(source, property);
    if (value) Reflect.set(material, property, value);
  }
  return material;
}

/** Most formats cannot say that a picture repeats, so the coordinates take that over. */
function spreadRepeats(geometry: BufferGeometry, material: MeshStandardMaterial): void {
  const kinds = ['map', 'bumpMap', 'normalMap'] as const;
  const repeat = kinds.map((kind) => material[kind]?.repeat).find(Boolean);
  const uv = geometry.attributes['uv'];
  if (!uv || !repeat || (repeat.x === 1 && repeat.y === 1)) return;
  const spread = Float32Array.from(uv.array, (value, at) => value * repeat.getComponent(at % 2));
  geometry.setAttribute('uv', new BufferAttribute(spread, 2));
  for (const kind of kinds) {
    material[kind] &&= material[kind].clone();
    material[kind]?.repeat.divide(repeat);
  }
}

/** Shares the numbers of the mesh, which stays as it is. */
export function copyForExport(mesh: Mesh, geometry: BufferGeometry, material: Material | Material[]): Mesh {
  const shared = new BufferGeometry();
  for (const name of EXPORTED_ATTRIBUTES) {
    const attribute = geometry.attributes[name];
    if (!attribute || attribute.count === 0 || (name === 'color' && !usesVertexColors(material))) continue;
    shared.setAttribute(name, attribute);
  }
  shared.setIndex(geometry.index);
  const copy = new Mesh(shared, toStandard([material].flat()[0]));
  spreadRepeats(shared, copy.material);
  copy.name = mesh.name;
  mesh.updateMatrixWorld(true);
  copy.matrix.copy(mesh.matrixWorld);
  copy.matrixAutoUpdate = false;
  return copy;
}

/** What formats take that hold nothing but triangles, and where it stands. */
function readShape(mesh: Mesh): [ModelMesh, Matrix] {
  const { attributes, index } = mesh.geometry;
  const { array } = attributes['position'];
  const positions = array instanceof Float32Array ? array : Float32Array.from(array);
  mesh.updateMatrixWorld(true);
  const shape = { name: mesh.name, positions, index: index ? Uint32Array.from(index.array) : undefined };
  // No file tells a negative zero from zero.
  return [shape, mesh.matrixWorld.elements.map((value) => value + 0)];
}

/** The library's exporter would take a second for a million triangles. */
export async function packShapes(meshes: readonly Mesh[]): Promise<ArrayBuffer> {
  return (await writeGlbInTurns(meshes.map(readShape))).buffer;
}

/** A binary STL file of one mesh, which is written sooner than a worker could have its triangles. */
export function writeStlOf(mesh: Mesh): Promise<Blob> {
  const [{ positions, index }, matrix] = readShape(mesh);
  if (index) throw new Error(`"${mesh.name}" shares its corners, which this way of writing STL files cannot do.`);
  return writeBinaryStlInTurns(positions, matrix);
}
