import type { BooleanOperation } from '../../kernel/base/solids/booleans';

/** One operand; whatever else its writer keeps in it is ignored. */
export interface MeshRecord {
  vertices: Float64Array;
  face_indices: Uint32Array;
  /** One for each triangle. */
  material_index: Int32Array;
  /** u, v of the three corners of each triangle. */
  uv?: Float32Array;
  /** r, g, b of the three corners of each triangle. */
  color?: Float32Array;
}

export interface CsgWorkerRequest {
  mesh_a: MeshRecord;
  mesh_b: MeshRecord;
  operation: BooleanOperation;
  /** Asks for the result as a `MeshRecord`: a million face records take ten seconds to post. */
  flat?: boolean;
}

export interface FaceRecord<List> {
  vertices: ArrayLike<number>;
  materialIndex: number;
  color: List;
  uv: List;
}

interface FaceList {
  vertices: Float64Array;
  faces: FaceRecord<Float32Array | undefined>[];
}

export type CsgWorkerResult<Mesh = MeshRecord | FaceList> =
  | ({ success: true; method: string; log: string | undefined } & Mesh)
  | { success: false; error: string; log: string | undefined };

export interface OutputMesh {
  vertices: Uint8Array;
  faces: FaceRecord<number[]>[];
}
