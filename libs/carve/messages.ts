import { bytes, integer, message, packed, repeated } from '../native/messages';

export const InputMeshMessage = message({
  vertices: bytes,
  faceIndices: bytes,
  color: bytes,
  uv: bytes,
  materialIndex: bytes,
});

/** The operation is a place in `BOOLEAN_OPERATIONS`. */
export const CsgMessage = message({ meshA: InputMeshMessage, meshB: InputMeshMessage, operation: integer });

const FaceMessage = message({
  vertices: packed('int32'),
  materialIndex: integer,
  color: packed('float'),
  uv: packed('float'),
});

export const OutputMeshMessage = message({ vertices: bytes, faces: repeated(FaceMessage) });
