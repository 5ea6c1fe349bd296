import { CatmullRomCurve3, type Vector3 } from 'three';
import type { ProfileSpline } from '../contracts';

const LENGTH_DIVISIONS = 1000;
/** Only a damaged file has a spline that asks for more. */
const MOST_DIVISIONS = 100_000;

const curve = new CatmullRomCurve3();
curve.arcLengthDivisions = LENGTH_DIVISIONS;

function isClosed({ vertexIds }: ProfileSpline): boolean {
  return vertexIds.length > 2 && vertexIds[0] === vertexIds[vertexIds.length - 1];
}

/** The curve through the spline's vertices; the next call reuses it. */
function prepareCurve(spline: ProfileSpline, vertices: readonly Vector3[]): CatmullRomCurve3 {
  curve.closed = isClosed(spline);
  const ids = curve.closed ? spline.vertexIds.slice(0, -1) : spline.vertexIds;
  curve.points = ids.map((id) => vertices[id]);
  curve.updateArcLengths();
  return curve;
}

/** How many segments draw a spline: longer curves and more vertices take more. */
function countDivisions({ smoothness }: ProfileSpline, { points, getLength }: CatmullRomCurve3): number {
  const share = points.length / 5;
  const stretch = getLength.call(curve) / points.length / 5;
  return Math.min(Math.max(1, Math.round(smoothness * share * Math.max(1, stretch))), MOST_DIVISIONS);
}

function nearestPoint(points: readonly Vector3[], vertex: Vector3, from: number, to: number): number {
  let nearest = -1;
  let least = Number.POSITIVE_INFINITY;
  for (let index = from; index < to; index++) {
    const distance = points[index].distanceToSquared(vertex);
    if (distance >= least) continue;
    least = distance;
    nearest = index;
  }
  return nearest;
}

/** Moves the point nearest to each vertex onto it, so that neighbouring lines meet. The ends belong to the ends. */
export function snapToVertices(points: Vector3[], vertexIds: readonly number[], vertices: readonly Vector3[]): void {
  const last = vertexIds.length - 1;
  for (const [index, id] of vertexIds.entries()) {
    const inner = nearestPoint(points, vertices[id], 1, points.length - 1);
    const place = index === 0 ? 0 : index === last || inner < 0 ? points.length - 1 : inner;
    points[place].copy(vertices[id]);
  }
}

/** The points of a new drawing of the spline; its length decides how many. */
export function sampleSpline(spline: ProfileSpline, vertices: readonly Vector3[]): Vector3[] {
  if (spline.vertexIds.length < 3) return spline.vertexIds.map((id) => vertices[id].clone());
  const prepared = prepareCurve(spline, vertices);
  const points = prepared.getSpacedPoints(countDivisions(spline, prepared));
  snapToVertices(points, spline.vertexIds, vertices);
  if (prepared.closed) points[points.length - 1].copy(points[0]);
  return points;
}

/** The points of a spline that is drawn already: their number stays. */
export function resampleSpline(spline: ProfileSpline, vertices: readonly Vector3[], divisions: number): Vector3[] {
  if (spline.vertexIds.length < 3) return spline.vertexIds.map((id) => vertices[id].clone());
  const points = prepareCurve(spline, vertices).getSpacedPoints(divisions);
  snapToVertices(points, spline.vertexIds, vertices);
  return points;
}
