import { bytes, message, repeated, type ValueOf } from '../native/messages';

/** x and y of each point, in single precision. */
const PolygonMessage = message({ points: bytes });

export const InputMessage = message({ polygons: repeated(PolygonMessage) });
export type TriangulatorInput = ValueOf<typeof InputMessage>;

export const OutputMessage = message({ points: bytes, indices: bytes });
export type TriangulatorOutput = ValueOf<typeof OutputMessage>;
