/** A point of an outline in whole units: a plane coordinate times `PATH_SCALE`, rounded. */
export interface PathPoint {
  X: number;
  Y: number;
}

/** A closed outline; the last point joins the first. */
export type IntegerPath = PathPoint[];
export type PathSet = IntegerPath[];

/** Units of outlines per millimetre. */
export const PATH_SCALE = 1000;

export const toPathPoint = (x: number, y: number, scale = PATH_SCALE): PathPoint => ({
  X: Math.round(x * scale) + 0,
  Y: Math.round(y * scale) + 0,
});

/** Twice the area; positive for a path that runs counter-clockwise. */
function doubleArea(path: readonly PathPoint[]): number {
  let sum = 0;
  for (let index = 0, last = path.length - 1; index < path.length; last = index++) {
    sum += path[last].X * path[index].Y - path[index].X * path[last].Y;
  }
  return sum;
}

export const pathArea = (path: readonly PathPoint[]): number => doubleArea(path) / 2;

/** The test of a point against those sides of a path that end at the given places. */
function testAgainstSides(point: PathPoint, path: readonly PathPoint[], places: Iterable<number>): 1 | 0 | -1 {
  let isInside = false;
  for (const place of places) {
    const a = path[(place + path.length - 1) % path.length];
    const b = path[place];
    const across = (b.X - a.X) * (point.Y - a.Y) - (b.Y - a.Y) * (point.X - a.X);
    const isBetween =
      Math.min(a.X, b.X) <= point.X &&
      point.X <= Math.max(a.X, b.X) &&
      Math.min(a.Y, b.Y) <= point.Y &&
      point.Y <= Math.max(a.Y, b.Y);
    if (across === 0 && isBetween) return -1;
    if (a.Y > point.Y === b.Y > point.Y) continue;
    if (across > 0 === b.Y > a.Y) isInside = !isInside;
  }
  return isInside ? 1 : 0;
}

/** 1 inside, 0 outside, -1 on the outline. */
export const pointInPathTest = (point: PathPoint, path: readonly PathPoint[]): 1 | 0 | -1 =>
  testAgainstSides(point, path, path.keys());

/** The same for many points: each meets only the sides in its own band of heights. */
export function makePointInPathTest(path: readonly PathPoint[]): (point: PathPoint) => 1 | 0 | -1 {
  const lowest = path.reduce((least, { Y }) => Math.min(least, Y), Infinity);
  const travel = path.reduce((sum, { Y }, at) => sum + Math.abs(Y - path[(at + 1) % path.length].Y), 0);
  // With bands as high as the average side, a side lies in two of them.
  const bandOf = (Y: number) => Math.floor((Y - lowest) / (travel / path.length || 1));
  const bands: number[][] = [];
  for (const [place, { Y }] of path.entries()) {
    const before = path[(place + path.length - 1) % path.length].Y;
    for (let band = bandOf(Math.min(before, Y)); band <= bandOf(Math.max(before, Y)); band++) {
      bands[band] ??= [];
      bands[band].push(place);
    }
  }
  return (point) => testAgainstSides(point, path, bands[bandOf(point.Y)] ?? []);
}
