/** The corners of the hull, counter-clockwise; `points` holds two numbers for each. */
function findHull(points: Float64Array): number[] {
  const order = Array.from({ length: points.length / 2 }, (_, point) => point);
  // By x, then y; the walks rely on this order, which also puts equal points side by side.
  order.sort((a, b) => points[a * 2] - points[b * 2] || points[a * 2 + 1] - points[b * 2 + 1]);
  // Positive for a left turn at b: (0,0), (1,0), (1,1) gives 1.
  const turns = (a: number, b: number, c: number) =>
    (points[b * 2] - points[a * 2]) * (points[c * 2 + 1] - points[a * 2 + 1]) -
    (points[b * 2 + 1] - points[a * 2 + 1]) * (points[c * 2] - points[a * 2]);
  const walk = (along: readonly number[]) => {
    const chain: number[] = [];
    for (const point of along) {
      // Zero counts as no turn, so doubled points and points along a straight edge drop out.
      while (chain.length > 1 && turns(chain[chain.length - 2], chain[chain.length - 1], point) <= 0) chain.pop();
      chain.push(point);
    }
    // The last point begins the other chain. A single point thus leaves the hull empty, and no
    // turn is tried for it.
    return chain.slice(0, -1);
  };
  return [...walk(order), ...walk(order.toReversed())];
}

export interface Box {
  x: number;
  y: number;
  width: number;
  height: number;
}

/**
 * Without points, width and height are both negative infinity.
 */
export function findBox(points: Float64Array): Box {
  const low = [Number.POSITIVE_INFINITY, Number.POSITIVE_INFINITY];
  const high = [Number.NEGATIVE_INFINITY, Number.NEGATIVE_INFINITY];
  for (let at = 0; at < points.length; at++) {
    low[at % 2] = Math.min(low[at % 2], points[at]);
    high[at % 2] = Math.max(high[at % 2], points[at]);
  }
  return { x: low[0], y: low[1], width: high[0] - low[0], height: high[1] - low[1] };
}

/**
 * Brings the direction (cos, sin) onto the x axis: with cos 0 and sin 1, (0,1) becomes (1,0).
 */
function turn(points: Float64Array, cos: number, sin: number): Float64Array {
  const turned = new Float64Array(points.length);
  for (let at = 0; at < points.length; at += 2) {
    turned[at] = cos * points[at] + sin * points[at + 1];
    turned[at + 1] = cos * points[at + 1] - sin * points[at];
  }
  return turned;
}

/** A turn that gains less than this share of the area is left out: a square stays as it lies. */
const SLIGHT_GAIN = 1e-6;

/** Turned, never mirrored, so that the box round the points is the smallest, and no wider than it is high. */
export function turnToSmallestBox(points: Float64Array): Float64Array {
  const hull = findHull(points);
  const hullPoints = Float64Array.from(hull.flatMap((point) => [points[point * 2], points[point * 2 + 1]]));
  const areaOf = ({ width, height }: Box) => width * height;
  let best = { cos: 1, sin: 0, area: areaOf(findBox(points)) };
  // A smallest box has a side along an edge of the hull, so trying each edge's direction is
  // enough.
  for (let at = 0; at < hullPoints.length; at += 2) {
    const next = (at + 2) % hullPoints.length;
    const [x, y] = [hullPoints[next] - hullPoints[at], hullPoints[next + 1] - hullPoints[at + 1]];
    const length = Math.hypot(x, y);
    if (!(length > 0)) continue;
    const [cos, sin] = [x / length, y / length];
    const area = areaOf(findBox(turn(hullPoints, cos, sin)));
    // From an area of 100, a turn must get below 99.9999 to be taken.
    if (area < best.area * (1 - SLIGHT_GAIN)) best = { cos, sin, area };
  }
  // Without a turn this is the caller's own array, not a copy.
  const turned = best.sin === 0 && best.cos === 1 ? points : turn(points, best.cos, best.sin);
  const { width, height } = findBox(turned);
  // A quarter turn swaps the sides: a box 4 wide and 2 high becomes 2 wide and 4 high.
  return width > height * (1 + SLIGHT_GAIN) ? turn(turned, 0, 1) : turned;
}
