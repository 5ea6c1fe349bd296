import { Box3, CatmullRomCurve3, MathUtils, Vector3 } from 'three';
import { EPSILON } from '../../../kernel/base/constants';
import { arcPointsFrom3Vertices } from '../../../kernel/geometry/sketch/arcPoints';
import { pointToLineDistance } from '../../../kernel/mesh/orientation';
import { centroidOf } from '../../../kernel/profile/planes/planeFrames';

/** The points of a path in the coordinates of its plane, with z at 0. */
export type FlatPath = readonly Vector3[];

/** Where the points of a path go, and what the labels show. Without an answer a shape is undefined. */
export interface Shape {
  targets: FlatPath;
  measures: number[];
}

/** The bulge of an arc that is made of a nearly straight path. */
const PLAIN_BULGE = 10;

export const lastOf = <Item>(items: readonly Item[]): Item => items[items.length - 1];

/** For each point the length of the path up to it. */
function distancesAlong(path: FlatPath): number[] {
  let sum = 0;
  return path.map((point, at) => {
    sum += at === 0 ? 0 : point.distanceTo(path[at - 1]);
    return sum;
  });
}

/** From start towards end, as long as given or as their distance; the points keep their shares of the path's length. */
export function layOnLine(path: FlatPath, start: Vector3, end: Vector3, length?: number): Shape | undefined {
  const distances = distancesAlong(path);
  const chord = start.distanceTo(end);
  if (Math.min(chord, lastOf(distances)) < EPSILON) return undefined;
  const scale = (length || chord) / chord / lastOf(distances);
  const targets = distances.map((distance) => new Vector3().lerpVectors(start, end, distance * scale));
  return { targets, measures: [length || chord] };
}

/** It tells the length that the path had before. */
export function fitLine(path: FlatPath): Shape | undefined {
  const line = layOnLine(path, path[0], lastOf(path));
  return line && { targets: line.targets, measures: [lastOf(distancesAlong(path))] };
}

/** So many points at equal distances along the curve through the given ones. */
export function spreadAlongSpline(points: readonly Vector3[], amount: number): Vector3[] {
  const curve = new CatmullRomCurve3([...points]);
  curve.arcLengthDivisions = Math.max(200, points.length * 10);
  if (curve.getLength() < EPSILON) return Array.from({ length: amount }, () => points[0].clone());
  return curve.getSpacedPoints(amount - 1);
}

export function fitSpline(path: FlatPath, controlPoints: number): Shape | undefined {
  if (path.length < 3) return undefined;
  return { targets: spreadAlongSpline(spreadAlongSpline(path, controlPoints), path.length), measures: [] };
}

/** From the first point to the last through `through`, or bulging by the given amount in its direction. */
export function layOnArc(path: FlatPath, through: Vector3, bulge?: number): Shape | undefined {
  const [start, end] = [path[0], lastOf(path)];
  const halfWay = new Vector3().lerpVectors(start, end, 0.5);
  const middle = bulge ? through.clone().sub(halfWay).setLength(bulge).add(halfWay) : through;
  const height = pointToLineDistance(middle, start, end);
  if (height < EPSILON || start.distanceTo(end) < EPSILON) return undefined;
  const targets = arcPointsFrom3Vertices(start, middle, end, path.length - 1).map((point) => point.clone());
  return { targets, measures: [bulge || height] };
}

export function fitArc(path: FlatPath): Shape | undefined {
  if (path.length < 3) return undefined;
  const [start, end] = [path[0], lastOf(path)];
  const half = path.reduce((most, point) => Math.max(most, pointToLineDistance(point, start, end)), 0) / 2;
  const across = new Vector3(start.y - end.y, end.x - start.x, 0).normalize();
  if (centroidOf(path).sub(start).dot(across) < -EPSILON) across.negate();
  return layOnArc(path, across.add(new Vector3().lerpVectors(start, end, 0.5)), half < 1 ? PLAIN_BULGE : half);
}

/** How many points each side gets, in walking order. From four points on, every side gets its corner. */
function shareOutSides(count: number, length: number, width: number): number[] {
  const wanted = Math.ceil((count * length) / (length + width) - EPSILON);
  const along = count < 4 ? wanted : MathUtils.clamp(wanted, 2, count - 2);
  const across = count - along;
  return [Math.floor(along / 2), Math.floor(across / 2), Math.ceil(along / 2), Math.ceil(across / 2)];
}

/** Round the box, or round a rectangle of the given sides in its middle. */
export function layOnRectangle(
  path: FlatPath,
  box: Box3,
  givenLength?: number,
  givenWidth?: number,
): Shape | undefined {
  const size = box.getSize(new Vector3());
  const [length, width] = [givenLength || size.x, givenWidth || size.y];
  if (Math.abs(length * width) < EPSILON) return undefined;
  const middle = box.getCenter(new Vector3());
  const corners = [-1, 1, 1, -1].map((x, at) =>
    new Vector3(x * length, at < 2 ? -width : width, 0).divideScalar(2).add(middle),
  );
  const outline = shareOutSides(path.length, Math.abs(length), Math.abs(width)).flatMap((count, side) =>
    Array.from({ length: count }, (_, at) =>
      new Vector3().lerpVectors(corners[side], corners[(side + 1) % 4], at / count),
    ),
  );
  const start = path.reduce(
    (best, point, at) => (point.distanceTo(box.min) < path[best].distanceTo(box.min) ? at : best),
    0,
  );
  return { targets: path.map((_, at) => outline[(at - start + path.length) % path.length]), measures: [length, width] };
}

export const boxOf = (path: FlatPath): Box3 => new Box3().setFromPoints([...path]);

export const fitRectangle = (path: FlatPath): Shape | undefined =>
  path.length < 3 ? undefined : layOnRectangle(path, boxOf(path));

/** Evenly round the path's middle, from the direction of its first point on. */
export function layOnCircle(path: FlatPath, radius: number): Shape | undefined {
  if (path.length < 3 || Math.abs(radius) < EPSILON) return undefined;
  const middle = centroidOf(path);
  const [first, second] = [path[0].clone().sub(middle), path[1].clone().sub(middle)];
  const step = ((first.x * second.y < first.y * second.x ? -2 : 2) * Math.PI) / path.length;
  const angles = path.map((_, at) => Math.atan2(first.y, first.x) + at * step);
  const targets = angles.map((angle) =>
    new Vector3(Math.cos(angle), Math.sin(angle), 0).multiplyScalar(radius).add(middle),
  );
  return { targets, measures: [radius] };
}

export function fitCircle(path: FlatPath): Shape | undefined {
  const middle = centroidOf(path);
  const radius = path.reduce((most, { x, y }) => Math.max(most, Math.abs(x - middle.x), Math.abs(y - middle.y)), 0);
  return layOnCircle(path, radius);
}
