/**
 * Four places per new face: 0 to 3 are the corners of the face that is cut, 4 and 5 the new points on its sides, and -1
 * is the missing corner of a triangle. Side k runs from corner k to the next one.
 */
export type SplitPattern = readonly number[];

export const addPointToTriangle = (side: number): SplitPattern => {
  const [end, apex] = [(side + 1) % 3, (side + 2) % 3];
  return [side, 4, apex, -1, 4, end, apex, -1];
};

export const addPointToQuad = (side: number): SplitPattern => {
  const [b, c, d] = [(side + 1) % 4, (side + 2) % 4, (side + 3) % 4];
  return [side, 4, d, -1, 4, b, c, d];
};

/** Point 4 lies on the first side, point 5 on the second. */
export function addTwoPointsToTriangle(first: number, second: number): SplitPattern {
  if (second === (first + 1) % 3) return [4, second, 5, -1, first, 4, 5, (second + 1) % 3];
  return [5, first, 4, -1, second, 5, 4, (first + 1) % 3];
}

/** By the two sides. On sides that meet, point 4 lies on the one that leaves the shared corner. */
const TWO_POINTS: Readonly<Record<string, SplitPattern>> = {
  '0,1': [5, 1, 4, -1, 3, 0, 5, -1, 4, 3, 5, -1, 4, 2, 3, -1],
  '1,2': [5, 2, 4, -1, 4, 3, 0, -1, 5, 4, 0, -1, 0, 1, 5, -1],
  '2,3': [3, 4, 5, -1, 4, 0, 1, -1, 5, 4, 1, -1, 1, 2, 5, -1],
  '0,3': [0, 4, 5, -1, 4, 1, 2, -1, 5, 4, 2, -1, 5, 2, 3, -1],
  '0,2': [4, 1, 2, 5, 0, 4, 5, 3],
  '2,0': [5, 1, 2, 4, 0, 5, 4, 3],
  '1,3': [0, 1, 5, 4, 4, 5, 2, 3],
  '3,1': [0, 1, 4, 5, 5, 4, 2, 3],
};

/** Of opposite sides the first key holds point 4 for 0 and 2, and point 5 for 1 and 3. */
export const addTwoPointsToQuad = (first: number, second: number): SplitPattern | undefined =>
  TWO_POINTS[`${first},${second}`] ?? TWO_POINTS[`${second},${first}`];

/** Point 4 lies on the side opposite the corner. */
export const addEdgeToTriangleUsingOneExistingVertex = (corner: number): SplitPattern => [
  ...[corner, (corner + 1) % 3, 4, -1],
  ...[corner, 4, (corner + 2) % 3, -1],
];

/** By the corner and the side of point 4. */
const CORNER_AND_POINT: Readonly<Record<string, SplitPattern>> = {
  '0,1': [0, 4, 3, -1, 4, 2, 3, -1, 0, 1, 4, -1],
  '0,2': [0, 1, 4, -1, 1, 2, 4, -1, 0, 4, 3, -1],
  '1,2': [0, 1, 4, -1, 0, 4, 3, -1, 1, 2, 4, -1],
  '1,3': [1, 2, 4, -1, 2, 3, 4, -1, 0, 1, 4, -1],
  '2,3': [0, 1, 4, -1, 1, 2, 4, -1, 2, 3, 4, -1],
  '2,0': [0, 4, 3, -1, 4, 2, 3, -1, 4, 1, 2, -1],
  '3,0': [4, 2, 3, -1, 4, 1, 2, -1, 0, 4, 3, -1],
  '3,1': [0, 4, 3, -1, 0, 1, 4, -1, 4, 2, 3, -1],
};

export const addEdgeToQuadUsingOneExistingVertex = (corner: number, side: number): SplitPattern | undefined =>
  CORNER_AND_POINT[`${corner},${side}`];

/** From the corner to the opposite one. */
export const addEdgeToQuadUsingExistingVertices = (corner: number): SplitPattern =>
  corner % 2 === 0 ? [0, 1, 2, -1, 0, 2, 3, -1] : [1, 2, 3, -1, 1, 3, 0, -1];
