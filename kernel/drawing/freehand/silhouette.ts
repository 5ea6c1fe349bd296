import { type Matrix4, Vector3 } from 'three';
import { type LongOperation, runInSlices, yieldWhenDue } from '../../base/slices';
import type { ProfileGeometry } from '../../geometry/contracts';
import type { IntersectionPlane } from '../../geometry/intersectionPlane';
import { removeInnerEdgesFromPaths, uniteByWinding } from '../../profile/outlines/clip';
import { PATH_SCALE, type PathPoint, type PathSet, pathArea, toPathPoint } from '../../profile/outlines/paths';
import { cellsPerUnit, ProfileBuilder } from '../../profile/profileBuilder';
import { createRawProfileGeometry } from '../../profile/rawProfile';

const TRIANGLES_PER_CHUNK = 200;
/** Rounding leaves slivers, each of which would be a shaft through the solid. */
const SMALLEST_AREA = 0.01 * PATH_SCALE ** 2;
const CELLS_PER_MILLIMETRE = 100;

const corner = new Vector3();

function projectCorner(positions: ArrayLike<number>, at: number, matrix: Matrix4, plane: IntersectionPlane): PathPoint {
  corner.set(positions[at], positions[at + 1], positions[at + 2]).applyMatrix4(matrix);
  const { x, y } = plane.projectPoint(corner);
  return toPathPoint(x, y);
}

/** What a mesh covers of the plane, in its coordinates. The parts found so far are shown meanwhile; none when aborted. */
export async function findSilhouette(
  positions: ArrayLike<number>,
  matrix: Matrix4,
  plane: IntersectionPlane,
  operation: LongOperation,
  show: (parts: PathSet) => void,
): Promise<PathSet | undefined> {
  /** Two of the same size become one: that way large outlines are united seldom. */
  const parts: { chunks: number; paths: PathSet }[] = [];
  const uniteLast = () => {
    const [one, other] = parts.splice(-2);
    parts.push({ chunks: one.chunks + other.chunks, paths: uniteByWinding([...one.paths, ...other.paths]) });
  };
  const takeChunk = (from: number, to: number) => {
    const triangles: PathSet = [];
    for (let triangle = from; triangle < to; triangle++)
      triangles.push([0, 3, 6].map((at) => projectCorner(positions, triangle * 9 + at, matrix, plane)));
    parts.push({ chunks: 1, paths: removeInnerEdgesFromPaths(triangles) });
    while (parts.length > 1 && parts[parts.length - 2].chunks === parts[parts.length - 1].chunks) uniteLast();
    show(parts.flatMap(({ paths }) => paths));
  };
  const isWhole = await runInSlices(positions.length / 9, TRIANGLES_PER_CHUNK, takeChunk, operation);
  while (isWhole && parts.length > 1 && !operation.aborting) {
    uniteLast();
    await yieldWhenDue();
  }
  if (!isWhole || operation.aborting) return undefined;
  return (parts[0]?.paths ?? []).filter((path) => Math.abs(pathArea(path)) >= SMALLEST_AREA);
}

/** A sketch pressed flat: straight edges between points in the scene. */
export function flattenSketch(sketch: ProfileGeometry, matrix: Matrix4, plane: IntersectionPlane): ProfileGeometry {
  const raw = createRawProfileGeometry(sketch);
  const builder = new ProfileBuilder(cellsPerUnit(CELLS_PER_MILLIMETRE));
  const ids = raw.getVertices().map((vertex) => {
    plane.projectPoint(corner.copy(vertex).applyMatrix4(matrix));
    return builder.weld(corner);
  });
  for (const { a, b } of raw.getEdges()) builder.join(ids[a], ids[b]);
  return builder.geometry;
}
