import type { BooleanEngine } from '../../kernel/base/solids/booleanEngine';
import { combineSolids } from '../../kernel/base/solids/booleans';
import { straightenCuts } from '../../kernel/base/solids/straightCuts';
import { bytesOf, readArray } from '../native/messages';
import { readError } from '../native/moduleWorker';
import type { CsgWorkerRequest, CsgWorkerResult, MeshRecord } from './contracts';
import { checkRequest, combineRecords, cutIntoFaces, readOperation, toFaces } from './core';

type Files = Map<string, Uint8Array>;
type FileNames = Record<keyof MeshRecord, string>;

const operandFiles = (letter: 'a' | 'b'): FileNames => ({
  vertices: `vertices_${letter}.bin`,
  face_indices: `faces_${letter}.bin`,
  material_index: `material_index_${letter}.bin`,
  color: `color_${letter}.bin`,
  uv: `uv_${letter}.bin`,
});

const RESULT_FILES: FileNames = {
  vertices: 'out_vertices.bin',
  face_indices: 'out_faces_vertices.bin',
  material_index: 'out_material_index.bin',
  color: 'out_color.bin',
  uv: 'out_uv.bin',
};

const writeText = (files: Files, name: string, text: string) => files.set(name, new TextEncoder().encode(text));
const readText = (files: Files, name: string) =>
  files.has(name) ? new TextDecoder().decode(files.get(name)) : undefined;

function writeMesh(files: Files, names: FileNames, mesh: MeshRecord): void {
  for (const field of ['vertices', 'face_indices', 'material_index', 'color', 'uv'] as const) {
    const array = mesh[field];
    if (array) files.set(names[field], bytesOf(array));
  }
}

function readMesh(files: Files, names: FileNames): MeshRecord {
  const read = (field: keyof MeshRecord) => files.get(names[field]) ?? new Uint8Array(0);
  return {
    vertices: readArray(Float64Array, read('vertices')),
    face_indices: readArray(Uint32Array, read('face_indices')),
    material_index: readArray(Int32Array, read('material_index')),
    color: files.has(names.color) ? readArray(Float32Array, read('color')) : undefined,
    uv: files.has(names.uv) ? readArray(Float32Array, read('uv')) : undefined,
  };
}

/** The module's entry: it takes closed operands only, and answers in files whatever happens. */
function runOnFiles(engine: BooleanEngine, files: Files): void {
  try {
    const [mesh_a, mesh_b] = [readMesh(files, operandFiles('a')), readMesh(files, operandFiles('b'))];
    const operation = readOperation(readText(files, 'operation.txt'));
    const sizes = `${mesh_a.material_index.length} and ${mesh_b.material_index.length}`;
    writeText(files, 'log.txt', `${operation} of ${sizes} triangles`);
    const combine: typeof combineSolids = (...operands) =>
      straightenCuts(combineSolids(...operands), toFaces(mesh_a), toFaces(mesh_b));
    writeMesh(files, RESULT_FILES, combineRecords(combine, engine, { mesh_a, mesh_b, operation }));
    writeText(files, 'method.txt', 'manifold');
    writeText(files, 'success', '');
  } catch (error) {
    writeText(files, 'error_message', readError(error));
  }
}

export function answerThroughFiles(engine: BooleanEngine, request: Partial<CsgWorkerRequest> | null): CsgWorkerResult {
  try {
    checkRequest(request);
  } catch (error) {
    return { success: false, error: readError(error), log: undefined };
  }
  const files: Files = new Map();
  writeMesh(files, operandFiles('a'), request.mesh_a);
  writeMesh(files, operandFiles('b'), request.mesh_b);
  writeText(files, 'operation.txt', request.operation);
  runOnFiles(engine, files);
  const log = readText(files, 'log.txt');
  if (!files.has('success')) return { success: false, error: readText(files, 'error_message') ?? 'Unknown error', log };
  const mesh = readMesh(files, RESULT_FILES);
  const shape = request.flat ? mesh : { vertices: mesh.vertices, faces: cutIntoFaces(mesh) };
  return { success: true, ...shape, method: readText(files, 'method.txt') ?? '', log };
}
