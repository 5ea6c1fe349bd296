/** Why a dragged shape could not become an outline, or that it is becoming one. */
export const FLAT_SHAPE = { earlierDropRuns: 0, tooComplex: 1, wrongPlane: 2, started: 3 } as const;
export type FlatShapeAnswer = (typeof FLAT_SHAPE)[keyof typeof FLAT_SHAPE];
