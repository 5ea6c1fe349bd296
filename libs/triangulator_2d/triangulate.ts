/*
 * Reads each polygon's bytes as points, triangulates all polygons together and writes points and
 * triangle corners back as bytes.
 */
import { type Point2, sidesOfLoops, triangulateInside } from '../../kernel/base/delaunay';
import { bytesOf, readArray } from '../native/messages';
import type { TriangulatorInput, TriangulatorOutput } from './messages';

/** Nested polygons are outline, hole and island in turn; the points of the answer repeat those given. */
export function triangulate({ polygons }: TriangulatorInput): TriangulatorOutput {
  const loops = polygons.map(({ points }) => {
    const xy = readArray(Float32Array, points);
    // Six numbers give three points, since x and y alternate.
    return Array.from({ length: xy.length / 2 }, (_, at): Point2 => [xy[at * 2], xy[at * 2 + 1]]);
  });
  try {
    const triangles = triangulateInside(loops.flat(), sidesOfLoops(loops));
    // Points are written in the order in which they were triangulated, so indices run on across
    // polygons.
    return { points: bytesOf(Float32Array.from(loops.flat(2))), indices: bytesOf(Uint32Array.from(triangles.flat())) };
  } catch (cause) {
    throw new Error('The polygons cannot be triangulated: their sides must not cross, and their points be finite.', {
      cause,
    });
  }
}
