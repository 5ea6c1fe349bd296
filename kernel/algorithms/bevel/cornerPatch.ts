import { Vector3 } from 'three';
import { sidesOfLoops, triangulateInside } from '../../base/delaunay';

/** A net of triangles over a regular polygon; each inner point is a mean of those on the border. */
interface Net {
  triangles: number[][];
  /** Per inner point the shares of the border points. */
  shares: Float64Array[];
}

const nets = new Map<string, Net>();
const ROW_HEIGHT = Math.sqrt(3) / 2;
/** Solving for many more takes seconds, then minutes. */
const MOST_INNER_POINTS = 500;
/** How far the radii of a ball may differ. */
const BALL_TOLERANCE = 0.25;

const innerPointsOf = (border: number): number => border ** 2 / (4 * Math.PI);

/** About how many faces a rounded corner gets, by the points on its border. */
export const countCornerFaces = (border: number): number =>
  Math.min(2 * innerPointsOf(border), border + 2 * MOST_INNER_POINTS);

/** How much farther apart inner points lie than those of the border: where dozens of edges meet, there would be too many. */
const spreadOf = (border: number): number => Math.sqrt(Math.max(1, innerPointsOf(border) / MOST_INNER_POINTS));

/** Points on ever smaller copies of the polygon, as far apart as those on its border. */
function layPoints(segments: readonly number[]): [number, number][] {
  const sides = segments.length;
  const most = Math.max(...segments);
  const border = segments.reduce((sum, amount) => sum + amount, 0);
  const spread = spreadOf(border);
  const loss = 2 * Math.tan(Math.PI / sides) * (sides === 4 ? 1 : ROW_HEIGHT) * spread;
  const corner = (at: number) => [Math.cos((2 * Math.PI * at) / sides), Math.sin((2 * Math.PI * at) / sides)];
  const points: [number, number][] = [];
  for (let ring = 0; ring * loss < most - 1e-9; ring++) {
    const scale = 1 - (ring * loss) / most;
    const lay = (along: number) => {
      const side = Math.floor(along);
      const [[ax, ay], [bx, by]] = [corner(side), corner(side + 1)];
      points.push([(ax + (bx - ax) * (along - side)) * scale, (ay + (by - ay) * (along - side)) * scale]);
    };
    if (ring > 0 && spread > 1) {
      // So many sides are nearly a circle, and a point for each would be too many.
      const steps = Math.max(1, Math.round((border * scale) / spread));
      for (let step = 0; step < steps; step++) lay((step * sides) / steps);
      continue;
    }
    for (const [side, amount] of segments.entries()) {
      const steps = ring === 0 ? amount : Math.max(1, Math.round(amount * scale));
      for (let step = 0; step < steps; step++) lay(side + step / steps);
    }
  }
  return points;
}

/** Solves the linear equations in place; the right sides follow the square part of each row. */
function solve(rows: Float64Array[]): void {
  for (const [at, row] of rows.entries()) {
    const pivot = row[at];
    for (let column = at; column < row.length; column++) row[column] /= pivot;
    for (const other of rows) {
      const factor = other[at];
      if (other === row || factor === 0) continue;
      for (let column = at; column < row.length; column++) other[column] -= factor * row[column];
    }
  }
}

function makeNet(segments: readonly number[]): Net {
  const points = layPoints(segments);
  const border = segments.reduce((sum, amount) => sum + amount, 0);
  const triangles = triangulateInside(points, sidesOfLoops([{ length: border }])).map((corners) => [...corners]);
  const rows = points.slice(border).map(() => new Float64Array(points.length));
  const place = (point: number) => (point < border ? points.length - border + point : point - border);
  for (const [a, b, c] of triangles) {
    // Each edge inside is met in both directions, once from either triangle.
    for (const [from, to] of [
      [a, b],
      [b, c],
      [c, a],
    ]) {
      if (from < border) continue;
      rows[from - border][place(from)] += 1;
      rows[from - border][place(to)] -= 1;
    }
  }
  solve(rows);
  const inner = points.length - border;
  return { triangles, shares: rows.map((row) => row.subarray(inner).map((value) => -value)) };
}

/** The centre of the ball on whose surface the points lie, more or less. */
function findCentre(points: readonly Vector3[]): Vector3 | undefined {
  const middle = points.reduce((sum, point) => sum.add(point), new Vector3()).divideScalar(points.length);
  const rows = [0, 1, 2].map(() => new Float64Array(4));
  for (const point of points) {
    const away = new Vector3().subVectors(point, middle);
    const numbers = away.toArray();
    for (const [axis, row] of rows.entries()) {
      for (const [other, value] of numbers.entries()) row[other] += 2 * numbers[axis] * value;
      row[3] += numbers[axis] * away.lengthSq();
    }
  }
  solve(rows);
  const centre = new Vector3(rows[0][3], rows[1][3], rows[2][3]).add(middle);
  const radii = points.map((point) => point.distanceTo(centre));
  const [least, most] = [Math.min(...radii), Math.max(...radii)];
  return most - least < least * BALL_TOLERANCE ? centre : undefined;
}

/**
 * A curved surface inside a loop of points, which is cut into sides at its corners. Answers the points inside, and triangles
 * that number the loop first, then those.
 */
export function roundCorner(loop: readonly Vector3[], segments: readonly number[]) {
  const key = segments.join(' ');
  const net = nets.get(key) ?? makeNet(segments);
  nets.set(key, net);
  const centre = findCentre(loop);
  const radii = loop.map((point) => (centre ? point.distanceTo(centre) : 0));
  const inner = net.shares.map((shares) => {
    const point = new Vector3();
    let radius = 0;
    for (const [at, share] of shares.entries()) {
      point.addScaledVector(loop[at], share);
      radius += radii[at] * share;
    }
    return centre ? point.sub(centre).setLength(radius).add(centre) : point;
  });
  return { inner, triangles: net.triangles };
}
