import { CatmullRomCurve3, Vector3 } from 'three';
import type { LoftCurve } from '../../../kernel/base/loftRecords';
import { arcPointsFrom3Vertices } from '../../../kernel/geometry/sketch/arcPoints';

const LINES_PER_ARC = 48;
const LINES_PER_SPAN = 12;

function pointsOf({ type, vertices }: LoftCurve): Vector3[] {
  const points = vertices.map(({ x, y, z }) => new Vector3(x, y, z));
  if (type === 'arc' && points.length === 3) {
    const [start, through, end] = points;
    return arcPointsFrom3Vertices(start, through, end, LINES_PER_ARC).map((point) => point.clone());
  }
  if (type === 'line' || points.length < 3) return points;
  const isClosed = points[0].distanceTo(points[points.length - 1]) === 0;
  const curve = new CatmullRomCurve3(isClosed ? points.slice(0, -1) : points, isClosed);
  return curve.getPoints((points.length - 1) * LINES_PER_SPAN);
}

/** Both ends of every line that draws the curves. */
export const drawCurves = (curves: readonly LoftCurve[]): Vector3[] =>
  curves.flatMap((curve) => pointsOf(curve).flatMap((point, at, all) => (at === 0 ? [] : [all[at - 1], point])));
