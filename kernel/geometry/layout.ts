/** Numbers per edge in `getEdges()`. */
export const NUMBERS_PER_EDGE = 6;

/** Places within an edge: its two vertices, its two places in the edge states, its two faces. */
export const IN_EDGE = { vertexA: 0, vertexB: 1, firstState: 2, secondState: 3, firstFace: 4, secondFace: 5 } as const;

/** Numbers per face in `getFaces()`. */
export const NUMBERS_PER_FACE = 4;

/** Places within a face: the vertices of its corners. */
const IN_FACE = { a: 0, b: 1, c: 2, d: 3 } as const;

/** Stands for the fourth corner of a triangle, and for the second face of a border edge. */
export const NO_ID = -1;

export const cornerCountOf = (faces: ArrayLike<number>, face: number): 3 | 4 =>
  faces[face * NUMBERS_PER_FACE + IN_FACE.d] === NO_ID ? 3 : 4;

const NO_POLYGONS = new Uint32Array(0);

/** Polygon id and group id per face, for loops that need not tell a mesh without polygons from an empty one. */
export const polygonsAndGroupsOf = (geometry: { getFacePolygonsAndGroups(): Uint32Array | null }): Uint32Array =>
  geometry.getFacePolygonsAndGroups() ?? NO_POLYGONS;
