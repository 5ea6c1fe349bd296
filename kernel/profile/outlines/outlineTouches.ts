import { Box3, Vector3 } from 'three';
import { BoxGrid } from '../../base/boxGrid';
import type { PathPoint, PathSet } from './paths';

const from = new Vector3();
const to = new Vector3();

/** Closer than one unit is as good as touching: crossings are rounded to whole units. */
function isNearSide({ X, Y }: PathPoint, a: PathPoint, b: PathPoint): boolean {
  const [sideX, sideY] = [b.X - a.X, b.Y - a.Y];
  const [pointX, pointY] = [X - a.X, Y - a.Y];
  const along = (pointX * sideX + pointY * sideY) / (sideX * sideX + sideY * sideY || 1);
  const place = Math.min(1, Math.max(0, along));
  return (pointX - place * sideX) ** 2 + (pointY - place * sideY) ** 2 < 1;
}

/** The corners that lie on a side that is not next to them, be it of their own path or of another. */
export function* findTouches(paths: PathSet): Generator<PathPoint> {
  const grid = new BoxGrid(1000);
  const sides: { path: number; place: number }[] = [];
  for (const [path, points] of paths.entries()) {
    for (const [place, { X, Y }] of points.entries()) {
      const next = points[(place + 1) % points.length];
      grid.add(new Box3().setFromPoints([from.set(X, Y, 0), to.set(next.X, next.Y, 0)]));
      sides.push({ path, place });
    }
  }
  const around = new Box3();
  for (const { path, place } of sides) {
    const corner = paths[path][place];
    around.min.set(corner.X - 1, corner.Y - 1, 0);
    around.max.set(corner.X + 1, corner.Y + 1, 0);
    const isTouched = grid.find(around).some((id) => {
      const side = sides[id];
      const points = paths[side.path];
      const stepsOn = (side.place - place + points.length) % points.length;
      // The sides next to a corner, and those next to them, may be as short as a unit.
      if (side.path === path && (stepsOn <= 1 || stepsOn >= points.length - 2)) return false;
      return isNearSide(corner, points[side.place], points[(side.place + 1) % points.length]);
    });
    if (isTouched) yield corner;
  }
}

export const haveTouches = (paths: PathSet): boolean => !findTouches(paths).next().done;
