/*
 * Turns the number lists of a stored sketch into vertices, edges, splines and arcs and sets them
 * on a ProfileGeometry. Vertices have to be read first: the other readers check the ids they find
 * against the vertex amount of the geometry and drop elements that name anything else. An absent
 * list counts as empty. For splines and arcs the caller decides whether groups are read; without
 * them the group is 0.
 */
import { hooks } from '../../base/hooks';
import { ProfileArc, ProfileEdge, ProfileSpline, ProfileVertex } from '../sketch/profileElements';
import type { ProfileGeometry } from '../sketch/profileGeometry';
import { type LoadedObjectPackage, readNumbers } from './objectPackage';

/**
 * Upper bound for a stored smoothness: 20000 becomes 10000, while 0.5, NaN or Infinity gives way
 * to the fallback.
 */
const MOST_SEGMENTS = 10_000;

/** How finely a curve is drawn. A broken number would take the memory of the page. */
export const readSmoothness = (value: number, otherwise: number) =>
  Number.isFinite(value) && value >= 1 ? Math.min(value, MOST_SEGMENTS) : otherwise;

/** Elements whose vertices all exist, numbered in their order. */
function keepWhole<Element extends { _ID: number }>(
  elements: Element[],
  verticesOf: (element: Element) => number[],
  vertexAmount: number,
): Element[] {
  // With 5 vertices the ids 0 to 4 pass, while 5, -1 and 1.5 do not.
  const isVertex = (id: number) => Number.isInteger(id) && id >= 0 && id < vertexAmount;
  const kept = elements.filter((element) => verticesOf(element).every(isVertex));
  if (kept.length < elements.length) {
    hooks.reportWarning(
      `Left out ${elements.length - kept.length} lines of a stored sketch that name missing vertices.`,
    );
  }
  // An id equals the place in the kept list: when the second of three is left out, the third gets
  // id 1. Groups were assigned earlier by stored place, so they stay with their element.
  for (const [id, element] of kept.entries()) element._ID = id;
  return kept;
}

/** Files keep coordinates in 32 bits: 12.3 comes back as 12.3, not as 12.300000190734863. */
function restoreDecimals(value: number): number {
  // Takes the fewest digits that round back to the same 32-bit number: 12.300000190734863 reads
  // 12.3000 at six digits, which does, so the answer is 12.3. A value that needs more than eight
  // stays as it is.
  const digits = [6, 7, 8].find((digits) => Math.fround(Number(value.toPrecision(digits))) === value);
  return digits === undefined ? value : Number(value.toPrecision(digits));
}

export function readProfileVertices(geometry: ProfileGeometry, source: LoadedObjectPackage): void {
  const stored = readNumbers(source, 'vertices') ?? [];
  const values = stored instanceof Float32Array ? Array.from(stored, restoreDecimals) : stored;
  // A broken coordinate becomes 0 and its vertex stays, since dropping the vertex would shift the
  // ids that edges, splines and arcs name.
  const finite = (value: number) => (Number.isFinite(value) ? value : 0);
  geometry.setVertices(
    Array.from({ length: Math.floor(values.length / 3) }, (_, id) => {
      const vertex = new ProfileVertex(finite(values[id * 3]), finite(values[id * 3 + 1]), finite(values[id * 3 + 2]));
      vertex._ID = id;
      return vertex;
    }),
  );
}

export function readProfileEdges(geometry: ProfileGeometry, source: LoadedObjectPackage): void {
  const ends = readNumbers(source, 'edges') ?? [];
  const groups = readNumbers(source, 'edgeGroups');
  const edges = Array.from({ length: Math.floor(ends.length / 2) }, (_, id) => {
    const edge = new ProfileEdge(ends[id * 2], ends[id * 2 + 1]);
    edge._groupID = groups?.[id] ?? 0;
    return edge;
  });
  geometry.setEdges(keepWhole(edges, ({ a, b }) => [a, b], geometry.getVertexAmount()));
}

export function readProfileSplines(geometry: ProfileGeometry, source: LoadedObjectPackage, withGroups: boolean): void {
  const smoothness = readNumbers(source, 'splines') ?? [];
  const ranges = readNumbers(source, 'splineVertexStartCount') ?? [];
  const ids = Array.from(readNumbers(source, 'splineVertexIds') ?? []);
  const groups = withGroups ? readNumbers(source, 'splineGroups') : undefined;
  const splines = Array.from({ length: smoothness.length }, (_, id) => {
    const spline = new ProfileSpline();
    spline.smoothness = readSmoothness(smoothness[id], spline.smoothness);
    // Each spline has a start and a count in the ranges: 3 and 4 take the ids at places 3 to 6.
    spline.vertexIds = ids.slice(ranges[id * 2], ranges[id * 2] + ranges[id * 2 + 1]);
    spline._groupID = groups?.[id] ?? 0;
    return spline;
  });
  geometry.setSplines(keepWhole(splines, ({ vertexIds }) => vertexIds, geometry.getVertexAmount()));
}

export function readProfileArcs(geometry: ProfileGeometry, source: LoadedObjectPackage, withGroups: boolean): void {
  const values = readNumbers(source, 'arcs') ?? [];
  const groups = withGroups ? readNumbers(source, 'arcGroups') : undefined;
  // An arc takes four numbers, its smoothness and three vertex ids. 8 numbers give two arcs, but 9
  // give none at all.
  const arcs = Array.from({ length: values.length % 4 === 0 ? values.length / 4 : 0 }, (_, id) => {
    const arc = new ProfileArc();
    arc.smoothness = Math.round(readSmoothness(values[id * 4], arc.smoothness));
    arc.vertexIds = [values[id * 4 + 1], values[id * 4 + 2], values[id * 4 + 3]];
    arc._groupID = groups?.[id] ?? 0;
    return arc;
  });
  geometry.setArcs(keepWhole(arcs, ({ vertexIds }) => vertexIds, geometry.getVertexAmount()));
}
