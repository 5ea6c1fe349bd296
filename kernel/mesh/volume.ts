import { enclosedVolume, volumeOf } from '../base/solids/enclosed';
import type { Geometry } from '../geometry/contracts';

const trianglesOf = (geometry: Geometry) => ({
  positions: geometry.getVertices(),
  triangles: geometry._faceData.computeTrianglesFromFaces(),
});

/** Below 0 where the faces look inwards. Of an open surface it says nothing. */
export const measureVolume = (geometry: Geometry): number => volumeOf(trianglesOf(geometry));

/** The same, and 0 of an open surface. */
export const measureEnclosedVolume = (geometry: Geometry): number => enclosedVolume(trianglesOf(geometry));
