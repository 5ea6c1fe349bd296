import cdt2d from 'cdt2d';
import earcut from 'earcut';

export type Point2 = readonly [x: number, y: number];
export type IndexTriple = [a: number, b: number, c: number];

function runsClockwise(a: Point2, b: Point2, c: Point2): boolean {
  return (b[0] - a[0]) * (c[1] - a[1]) < (b[1] - a[1]) * (c[0] - a[0]);
}

/**
 * The triangles inside the outer loop and outside the holes. They run counter-clockwise, however the outline runs.
 * Points at one place count as one: the triangles name the first.
 */
export function constrainedDelaunayTriangulation(points: readonly Point2[], edges: readonly Point2[]): IndexTriple[] {
  const distinct: Point2[] = [];
  const originals: number[] = [];
  const places = new Map<string, number>();
  const placeOf = points.map((point, index) => {
    const key = `${point[0]};${point[1]}`;
    const known = places.get(key);
    if (known !== undefined) return known;
    places.set(key, distinct.length);
    originals.push(index);
    return distinct.push(point) - 1;
  });
  const constraints = new Map<string, Point2>();
  for (const [from, to] of edges) {
    const [a, b] = [placeOf[from], placeOf[to]].sort((one, other) => one - other);
    const key = `${a};${b}`;
    // A line that is drawn twice encloses nothing.
    if (a !== b && !constraints.delete(key)) constraints.set(key, [a, b]);
  }
  if (distinct.length < 3 || constraints.size < 3) return [];
  return cdt2d(distinct, [...constraints.values()], { exterior: false }).map(([a, b, c]) => {
    const isClockwise = runsClockwise(distinct[a], distinct[b], distinct[c]);
    return isClockwise ? [originals[a], originals[c], originals[b]] : [originals[a], originals[b], originals[c]];
  });
}

/** Cuts off ears; faster and coarser. Coordinates one after the other, the holes after the outline. */
export function earClippingTriangulation(coordinates: readonly number[], holeStarts: readonly number[] = []): number[] {
  const indices = earcut([...coordinates], [...holeStarts]);
  const at = (index: number): Point2 => [coordinates[index * 2], coordinates[index * 2 + 1]];
  for (let first = 0; first < indices.length; first += 3) {
    const [a, b, c] = indices.slice(first, first + 3);
    if (runsClockwise(at(a), at(b), at(c))) indices.splice(first + 1, 2, c, b);
  }
  return indices;
}

/** Triangles of a contour with holes; they number the contour's points, then those of the holes. */
export function simpleTriangulation(
  contour: readonly { x: number; y: number }[],
  holes: readonly (readonly { x: number; y: number }[])[] = [],
): IndexTriple[] {
  const holeStarts: number[] = [];
  let count = contour.length;
  for (const hole of holes) {
    holeStarts.push(count);
    count += hole.length;
  }
  const points = [contour, ...holes].flat();
  const indices = earClippingTriangulation(
    points.flatMap(({ x, y }) => [x, y]),
    holeStarts,
  );
  return Array.from({ length: indices.length / 3 }, (_, triangle): IndexTriple => {
    const [a, b, c] = indices.slice(triangle * 3, triangle * 3 + 3);
    return [a, b, c];
  });
}
