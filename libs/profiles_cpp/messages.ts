import { bytes, integer, message, real } from '../native/messages';

/** Positions in single precision; two ids an edge. */
const ProfileMessage = message({ vertices: bytes, edges: bytes });

const requestFields = { profile: ProfileMessage, selected: bytes };

export const SimplifyInputMessage = message({ ...requestFields, target: real, largestMove: real });
export const ChamferInputMessage = message({ ...requestFields, intensity: real });
export const FilletInputMessage = message({ ...requestFields, intensity: real, l2K: real, a2K: real, tf: integer });
export const SubdivisionInputMessage = message({ ...requestFields, steps: integer });
/**
 * All operations answer alike: per point the one it was, or -1, and per edge the one it stems from. Only a simplifying
 * one counts the points that it was asked to remove, and those that it has.
 */
export const OutputMessage = message({
  profile: ProfileMessage,
  map: bytes,
  edgeMap: bytes,
  asked: integer,
  removed: integer,
});
