import type { BooleanEngine } from '../../kernel/base/solids/booleanEngine';
import { BOOLEAN_OPERATIONS, healAndCombine } from '../../kernel/base/solids/booleans';
import { bytesOf, readArray, type ValueOf } from '../native/messages';
import type { CsgWorkerRequest, MeshRecord, OutputMesh } from './contracts';
import { checkRequest, combineRecords, cutIntoFaces, readOperation } from './core';
import { CsgMessage, type InputMeshMessage, OutputMeshMessage } from './messages';

type InputMesh = ValueOf<typeof InputMeshMessage>;

const packMesh = ({ vertices, face_indices, color, uv, material_index }: MeshRecord): InputMesh => ({
  vertices: bytesOf(vertices),
  faceIndices: bytesOf(face_indices),
  color: bytesOf(color ?? new Float32Array(0)),
  uv: bytesOf(uv ?? new Float32Array(0)),
  materialIndex: bytesOf(material_index),
});

const unpackMesh = ({ vertices, faceIndices, color, uv, materialIndex }: InputMesh): MeshRecord => ({
  vertices: readArray(Float64Array, vertices),
  face_indices: readArray(Uint32Array, faceIndices),
  color: color.length > 0 ? readArray(Float32Array, color) : undefined,
  uv: uv.length > 0 ? readArray(Float32Array, uv) : undefined,
  material_index: readArray(Int32Array, materialIndex),
});

export const encodeRequest = ({ mesh_a, mesh_b, operation }: CsgWorkerRequest): Uint8Array =>
  CsgMessage.encode({
    meshA: packMesh(mesh_a),
    meshB: packMesh(mesh_b),
    operation: BOOLEAN_OPERATIONS.indexOf(operation),
  });

/** The module's entry: it heals the operands first. */
function runOnMessage(engine: BooleanEngine, message: Uint8Array): MeshRecord {
  const { meshA, meshB, operation } = CsgMessage.decode(message);
  return combineRecords(healAndCombine, engine, {
    mesh_a: unpackMesh(meshA),
    mesh_b: unpackMesh(meshB),
    operation: readOperation(BOOLEAN_OPERATIONS[operation]),
  });
}

function encodeResult(mesh: MeshRecord): Uint8Array {
  const faces = cutIntoFaces(mesh).map(({ vertices, materialIndex, color, uv }) => ({
    vertices: Array.from(vertices),
    materialIndex,
    color: Array.from(color ?? []),
    uv: Array.from(uv ?? []),
  }));
  return OutputMeshMessage.encode({ vertices: bytesOf(mesh.vertices), faces });
}

/** Throws on failure: this protocol has no answer for it. */
export function answerThroughMessages(
  engine: BooleanEngine,
  request: Partial<CsgWorkerRequest> | null,
): MeshRecord | OutputMesh {
  checkRequest(request);
  const result = runOnMessage(engine, encodeRequest(request));
  return request.flat ? result : OutputMeshMessage.decode(encodeResult(result));
}
