export interface RemeshRequest {
  edge_length: number;
  nb_iter: number;
  vertices: Float64Array;
  faces: Int32Array;
  selected: Int32Array;
  material: Int32Array;
}

export interface RemeshReply {
  /** The surface as an OFF file. */
  off: string;
  /** The slot of each triangle, as 32-bit numbers. */
  material: Uint8Array;
}
