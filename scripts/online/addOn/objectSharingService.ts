import { BufferAttribute, BufferGeometry, Mesh as LibraryMesh, Matrix4, MeshPhongMaterial } from 'three';
import { isRecord } from '../../../kernel/base/isRecord';
import { NUMBER_ARRAYS, type NumberArray } from '../../../kernel/base/numberArrays';
import type { Mesh, SceneObject } from '../../../kernel/geometry/contracts';
import { Services } from '../../core/services';
import { drawMaterialColors } from '../../edit/drawnColors';
import { toKernelMesh } from '../../exchange/importedObjects';

interface Block {
  constructorName: string;
  length: number;
  byteLength: number;
}

/** What is drawn of a mesh, as a description and one run of bytes. */
export interface SharedMeshPackage {
  meta: {
    byteLength: number;
    attributes: (Block & { key: string; itemSize: number })[];
    matrix: Block;
  };
  data: ArrayBuffer;
}

/** Objects that users hand to each other. */
interface ObjectSharingService {
  serialize(mesh: Mesh): SharedMeshPackage;
  /** A solid that can be edited; of its place only the position comes along. */
  deserialize(data: unknown): Promise<SceneObject>;
}

declare module '../../core/services' {
  interface ServiceMap {
    objectSharingService: ObjectSharingService;
  }
}

const describe = (values: NumberArray): Block => ({
  constructorName: values[Symbol.toStringTag],
  length: values.length,
  byteLength: values.byteLength,
});

function serialize(mesh: Mesh): SharedMeshPackage {
  const { geometry, matrix } = mesh;
  // What is being painted has its colours there already.
  if (!mesh.material[0].vertexColors) drawMaterialColors(mesh);
  const attributes = Object.entries(geometry.attributes).map(([key, attribute]) => ({
    key,
    itemSize: attribute.itemSize,
    values: attribute.array as NumberArray,
  }));
  const place = Float64Array.from(matrix.elements);
  const blocks = [...attributes.map(({ values }) => values), place];
  const bytes = new Uint8Array(blocks.reduce((size, { byteLength }) => size + byteLength, 0));
  let offset = 0;
  for (const { buffer, byteOffset, byteLength } of blocks) {
    bytes.set(new Uint8Array(buffer, byteOffset, byteLength), offset);
    offset += byteLength;
  }
  return {
    meta: {
      byteLength: bytes.byteLength,
      attributes: attributes.map(({ key, itemSize, values }) => ({ key, itemSize, ...describe(values) })),
      matrix: describe(place),
    },
    data: bytes.buffer,
  };
}

const isPackage = (value: unknown): value is SharedMeshPackage =>
  isRecord(value) &&
  value.data instanceof ArrayBuffer &&
  isRecord(value.meta) &&
  Array.isArray(value.meta.attributes) &&
  isRecord(value.meta.matrix);

/** Copies every block out: it may begin anywhere among the bytes. */
function* readBlocks(data: ArrayBuffer, blocks: readonly Block[]): Generator<NumberArray> {
  let offset = 0;
  for (const { constructorName, length, byteLength } of blocks) {
    if (!Object.hasOwn(NUMBER_ARRAYS, constructorName))
      throw new Error(`"${constructorName}" names no kind of numbers.`);
    const Numbers = NUMBER_ARRAYS[constructorName as keyof typeof NUMBER_ARRAYS];
    const isWhole = byteLength === length * Numbers.BYTES_PER_ELEMENT && offset + byteLength <= data.byteLength;
    if (!isWhole) throw new Error('The lengths of a shared object do not fit its bytes.');
    yield new Numbers(data.slice(offset, offset + byteLength));
    offset += byteLength;
  }
}

async function deserialize(shared: unknown): Promise<SceneObject> {
  if (!isPackage(shared)) throw new Error('This is no shared object.');
  const { data, meta } = shared;
  const blocks = [...readBlocks(data, [...meta.attributes, meta.matrix])];
  const geometry = new BufferGeometry();
  for (const [place, { key, itemSize }] of meta.attributes.entries()) {
    geometry.setAttribute(key, new BufferAttribute(blocks[place], itemSize));
  }
  const hasColors = geometry.hasAttribute('color');
  const mesh = await toKernelMesh(new LibraryMesh(geometry, new MeshPhongMaterial({ vertexColors: hasColors })));
  await Services.sceneService.handleMaterialImporting(mesh);
  mesh.position.setFromMatrixPosition(new Matrix4().fromArray(blocks[meta.attributes.length]));
  mesh.updateMatrixWorld();
  return mesh;
}

Services.addFactory('objectSharingService', (): ObjectSharingService => ({ serialize, deserialize }));
