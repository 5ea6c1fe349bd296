import { Vector2 } from 'three';
import { EPSILON, GEOM_TOLERANCE } from '../base/constants';
import { THREEkv } from '../base/namespace';

declare module '../base/namespace' {
  interface KernelMembers {
    DrawingVertex: typeof DrawingVertex;
    DrawingEdge: typeof DrawingEdge;
  }
}

/** A point of a drawing plane. */
export class DrawingVertex extends Vector2 {
  edgeIds: number[] = [];

  override equals(other: Vector2, tolerance = 0): boolean {
    return Math.abs(this.x - other.x) <= tolerance && Math.abs(this.y - other.y) <= tolerance;
  }
}

const cross = (u: Vector2, v: Vector2) => u.x * v.y - u.y * v.x;

/** On the other one, places along the direction may be nothing but rounding errors. */
const longerAxisOf = ({ x, y }: Vector2) => (Math.abs(x) >= Math.abs(y) ? 'x' : 'y');

const d1 = new Vector2();
const d2 = new Vector2();
const apart = new Vector2();
const farEnd = new Vector2();

/** Whether the value lies between the ends and not on them. */
const isWithin = (value: number, a: number, b: number) =>
  value > Math.min(a, b) + EPSILON && value < Math.max(a, b) - EPSILON;

export class DrawingEdge {
  /** End positions, for the tests between single edges. */
  start = new DrawingVertex();
  end = new DrawingVertex();
  /** Vertices where other edges cross it, until it is cut there. */
  ints: number[] = [];
  _ID = -1;
  isCycle = false;

  constructor(
    public a = -1,
    public b = -1,
  ) {}

  static between(start: Vector2, end: Vector2): DrawingEdge {
    const edge = new DrawingEdge();
    edge.start.copy(start);
    edge.end.copy(end);
    return edge;
  }

  containsPoint(point: Vector2, tolerance = GEOM_TOLERANCE): boolean {
    const { start, end } = this;
    if (start.equals(end, tolerance)) return start.equals(point, tolerance);
    d1.subVectors(end, start);
    if (Math.abs(cross(d1, apart.subVectors(point, start))) >= tolerance) return false;
    const axis = longerAxisOf(d1);
    return isWithin(point[axis], start[axis], end[axis]);
  }

  /** Where the edges cross: nowhere, in one point, or along a stretch between two. */
  intersect(other: DrawingEdge | null | undefined): DrawingVertex[] {
    if (!other) return [];
    d1.subVectors(other.end, other.start);
    d2.subVectors(this.end, this.start);
    apart.subVectors(other.start, this.start);
    const denominator = cross(d1, d2);
    if (Math.abs(denominator) < GEOM_TOLERANCE) return this.#meetParallel(other);

    const onOther = cross(d2, apart) / denominator;
    const onThis = cross(d1, apart) / denominator;
    if (onOther < 0 || onOther > 1 || onThis < 0 || onThis > 1) return [];
    const point = new DrawingVertex().copy(other.start).addScaledVector(d1, onOther);
    const isAtEndOf = ({ start, end }: DrawingEdge) =>
      point.distanceTo(start) < GEOM_TOLERANCE || point.distanceTo(end) < GEOM_TOLERANCE;
    return isAtEndOf(this) && isAtEndOf(other) ? [] : [point];
  }

  /** The pieces between the given points; none when no point lies inside the edge. */
  split(points: readonly Vector2[], tolerance = GEOM_TOLERANCE): DrawingEdge[] {
    const inside = points.filter((point) => this.containsPoint(point, tolerance));
    if (inside.length === 0) return [];
    inside.sort((a, b) => a.distanceToSquared(this.start) - b.distanceToSquared(this.start));
    const stops = [this.start, ...inside, this.end];
    return stops.slice(1).map((stop, index) => DrawingEdge.between(stops[index], stop));
  }

  #meetParallel(other: DrawingEdge): DrawingVertex[] {
    if (Math.abs(cross(d1, apart)) > EPSILON || Math.abs(cross(d2, apart)) > EPSILON) return [];
    const [otherIsPoint, thisIsPoint] = [d1.lengthSq() < EPSILON, d2.lengthSq() < EPSILON];
    if (otherIsPoint && thisIsPoint) return other.start.equals(this.start) ? [other.start.clone()] : [];
    if (otherIsPoint) return this.containsPoint(other.start) ? [other.start.clone()] : [];
    if (thisIsPoint) return other.containsPoint(this.start) ? [this.start.clone()] : [];

    const along = new Vector2().copy(d2);
    const axis = longerAxisOf(along);
    const places = [apart[axis] / along[axis], farEnd.subVectors(other.end, this.start)[axis] / along[axis]];
    const [first, last] = [Math.min(...places), Math.max(...places)];
    if (first > 1 + EPSILON || last < -EPSILON) return [];
    const [from, to] = [Math.max(first, 0), Math.min(last, 1)];
    const at = (place: number) => new DrawingVertex().copy(this.start).addScaledVector(along, place);
    return Math.abs(from - to) < EPSILON ? [at(from)] : [at(from), at(to)];
  }
}

Object.assign(THREEkv, { DrawingVertex, DrawingEdge });
