import { MeshMessage } from '../native/geometry';
import { bytes, integer, message, real, type ValueOf } from '../native/messages';

/** Where a cell gets its vertex: at its centre, at the mean of its crossings, or where their planes meet. */
export const MODE = { CENTROID: 0, MASS_POINT: 1, SHARP_FEATURES: 2 } as const;
export const FLAGS = { FLOOD_FILL: 1 } as const;

export const InputMessage = message({
  mesh: MeshMessage,
  flags: integer,
  mode: integer,
  depth: integer,
  threshold: real,
  hermiteNum: real,
  scale: real,
});
export type ContouringInput = ValueOf<typeof InputMessage>;

export const OutputMessage = message({ mesh: MeshMessage, quads: message({ buffer: bytes, bytesPerIndex: integer }) });
export type ContouringOutput = ValueOf<typeof OutputMessage>;
