import { bytes, flag, integer, message } from '../native/messages';

export const MODES = { CATMULL_CLARK: 0, LOOP: 1, DOO_SABIN: 2, SQRT_3: 3 } as const;
export type SubdivisionMode = (typeof MODES)[keyof typeof MODES];

/** Positions in double precision; four signed ids a face, the fourth -1 for a triangle; three ids a triangle. */
const MeshMessage = message({ vertices: bytes, quads: bytes, tris: bytes });

export const SubdivisionInputMessage = message({
  mesh: MeshMessage,
  steps: integer,
  mode: integer,
  selected: bytes,
  triangulate: flag,
  linear: flag,
});
export const SubdivisionOutputMessage = message({ mesh: MeshMessage, material: bytes });
export const OrientInputMessage = message({ mesh: MeshMessage });
export const OrientOutputMessage = message({ mesh: MeshMessage, flipped: bytes });
