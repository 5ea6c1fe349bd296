/*
 * Defines what the mesh simplifier and its client exchange: the request with its options, and the
 * progress count.
 */
import { MeshMessage } from '../native/geometry';
import { flag, integer, message, real, type ValueOf } from '../native/messages';

export { MeshMessage };

/**
 * The client derives these names from its own options, as targetSimplices from target_simplices,
 * so a field renamed here must be renamed there too.
 */
export const InputMessage = message({
  mesh: MeshMessage,
  targetSimplices: integer,
  boundaryQuadricWeight: real,
  fastPreserveBoundary: flag,
  areaCheck: flag,
  hardQualityCheck: flag,
  hardQualityThr: real,
  hardNormalCheck: flag,
  normalCheck: flag,
  normalThrRad: real,
  cosineThr: real,
  optimalPlacement: flag,
  svdPlacement: flag,
  preserveTopology: flag,
  preserveBoundary: flag,
  quadricEpsilon: real,
  qualityCheck: flag,
  qualityThr: real,
  qualityQuadric: flag,
  qualityQuadricWeight: real,
  qualityWeight: flag,
  qualityWeightFactor: real,
  scaleFactor: real,
  scaleIndependent: flag,
  useArea: flag,
  useVertexWeight: flag,
  largestMove: real,
});
/**
 * Derived from the schema, so the two can't drift apart.
 */
export type SimplifierInput = ValueOf<typeof InputMessage>;

export const ProgressMessage = message({ simplices: integer });
