/*
 * Divides the lines of a sketch by a plane and records which pieces lie in front of it. A splitter
 * copies the vertices of the source, then takes edges, arcs and splines in turn, adding each piece
 * together with its flag so that both lists keep the same indexes. Edges are cut on their straight
 * line, arcs by angle on their circle, and splines along the points that were drawn for them, so
 * the source has to be drawn beforehand. The new geometry is drawn once all pieces are in place.
 */
import { Vector3 } from 'three';
import type { ProfileArc, ProfileEdge, ProfileGeometry, ProfileSpline } from '../../geometry/contracts';
import type { IntersectionPlane } from '../../geometry/intersectionPlane';
import { ProfileGeometry as NewProfileGeometry } from '../../geometry/sketch/profileGeometry';
import { append, appendEdge, appendVertex, type Curve, copyParts } from '../profileBuilder';

/** One flag for each edge, each spline and each arc. */
export type LineFlags = [edges: boolean[], splines: boolean[], arcs: boolean[]];

export interface PlaneSplit {
  /** Drawn. */
  geometry: ProfileGeometry;
  /** True for what was flagged before and doesn't lie behind the plane. */
  flags: LineFlags;
  /**
   * Ids of vertices in the new geometry: source vertices on the plane, new crossings and the curve
   * vertices that stand in for a crossing.
   */
  onPlane: number[];
}

/**
 * The sides that `classifyPointSide` is compared with; another answer counts as in front.
 */
const [BEHIND, ON_PLANE] = [0, -1];
/** In millimetres: a crossing this near to a vertex of the curve is that vertex. */
const SAME_PLACE = 0.1;
/** What is drawn is kept in single precision. */
const DRAWN_TOLERANCE = 1e-4;
/**
 * New crossings are rounded to four decimals, for instance 3.14159 to 3.1416.
 */
const ROUNDING = 10_000;
const TURN = 2 * Math.PI;

export const flagAllLines = (profile: ProfileGeometry): LineFlags => [
  profile.getEdges().map(() => true),
  profile.getSplines().map(() => true),
  profile.getArcs().map(() => true),
];

/** The circle of an arc; angles count from its start towards its middle. */
class Circle {
  readonly radius: number;
  readonly #center: Vector3;
  readonly #first: Vector3;
  readonly #second: Vector3;

  constructor(center: Vector3, [start, middle, end]: readonly Vector3[]) {
    // The normal follows the turn from start over middle to end, so angles grow in the direction
    // of the arc. For points in a line the cross product is zero, and with it the second axis.
    const normal = middle.clone().sub(start).cross(end.clone().sub(middle)).normalize();
    this.#center = center;
    this.#first = start.clone().sub(center);
    this.#second = normal.cross(this.#first);
    this.radius = this.#first.length();
  }

  /** Three points in a line lie on none. */
  get exists(): boolean {
    return this.#second.lengthSq() > 0;
  }

  pointAt(angle: number): Vector3 {
    return this.#center
      .clone()
      .addScaledVector(this.#first, Math.cos(angle))
      .addScaledVector(this.#second, Math.sin(angle));
  }

  angleOf(point: Vector3): number {
    const arm = point.clone().sub(this.#center);
    // `atan2` answers between -π and π; this moves it to the range from 0 up to a full turn, so
    // -π/2 becomes 3π/2.
    return (Math.atan2(arm.dot(this.#second), arm.dot(this.#first)) + TURN) % TURN;
  }

  /** In rising order; a plane that only touches crosses nothing. */
  crossings(plane: IntersectionPlane): number[] {
    // The signed distance of the circle's point at angle t is `distance` + x·cos t + y·sin t.
    const [x, y] = [this.#first.dot(plane._normal), this.#second.dot(plane._normal)];
    const distance = plane.distanceToVectorWithoutAbs(this.#center);
    // Past this check the radius of the swing is above zero and larger than the distance, which
    // keeps the argument of `acos` between -1 and 1.
    if (Math.hypot(x, y) - Math.abs(distance) < DRAWN_TOLERANCE) return [];
    // An arc from (-50, 0, 0) over (0, 0, 50) and a plane at x = -30 facing +x give x = -50, y = 0
    // and distance 30. The spread is acos(-0.6), about 126.9°, and the crossings are at 53.1° and
    // 306.9°.
    const spread = Math.acos(-distance / Math.hypot(x, y));
    return [-spread, spread].map((turn) => (Math.atan2(y, x) + turn + TURN) % TURN).sort((one, other) => one - other);
  }
}

/** A vertex along a curve. */
interface Stop {
  /** An angle, or a place among the drawn points. */
  at: number;
  vertex: number;
}

class Splitter {
  readonly geometry: ProfileGeometry;
  readonly flags: LineFlags = [[], [], []];
  readonly onPlane = new Set<number>();
  readonly #source: ProfileGeometry;
  readonly #plane: IntersectionPlane;

  constructor(source: ProfileGeometry, plane: IntersectionPlane) {
    this.#source = source;
    this.#plane = plane;
    this.geometry = copyParts(source, new NewProfileGeometry());
    this.geometry.setColor(source.getColor().clone());
    // Copied first and in order, because the pieces go on using the vertex ids of the source; new
    // vertices follow after them.
    for (const vertex of source.getVertices()) {
      const id = appendVertex(this.geometry.getVertices(), vertex);
      if (plane.classifyPointSide(vertex) === ON_PLANE) this.onPlane.add(id);
    }
  }

  addEdge({ a, b, _groupID }: ProfileEdge, isFlagged: boolean, splits: boolean): void {
    const [from, to] = [this.#source.getVertices()[a], this.#source.getVertices()[b]];
    const [first, second] = [this.#plane.classifyPointSide(from), this.#plane.classifyPointSide(to)];
    const emit = (start: number, end: number, isInFront: boolean) => {
      appendEdge(this.geometry.getEdges(), start, end, _groupID);
      this.flags[0].push(isFlagged && isInFront);
    };
    // An edge that touches the plane with an end is not cut, but one end behind is enough to lose
    // the flag.
    if (!splits || first === second || first === ON_PLANE || second === ON_PLANE) {
      emit(a, b, first !== BEHIND && second !== BEHIND);
      return;
    }
    const crossing = this.#addCrossing(this.#between(from, to));
    emit(a, crossing, first !== BEHIND);
    emit(crossing, b, second !== BEHIND);
  }

  addArc(arc: ProfileArc, isFlagged: boolean, splits: boolean): void {
    const [start, middle, end] = arc.vertexIds;
    // Such an arc is left out along with its flag, so later arcs move up in both lists.
    if (start === middle || middle === end) return;
    const points = arc.vertexIds.map((id) => this.#source.getVertices()[id]);
    const circle = new Circle(arc._center, points);
    const emit = (vertexIds: number[], isInFront: boolean) => {
      append(this.geometry.getArcs(), Object.assign(arc.clone(), { vertexIds, _selected: false }));
      this.flags[2].push(isFlagged && isInFront);
    };
    if (!splits || !circle.exists) {
      emit([...arc.vertexIds], this.#isWhollyInFront(arc));
      return;
    }
    const own: Stop = { at: circle.angleOf(points[1]), vertex: middle };
    const last: Stop = { at: circle.angleOf(points[2]), vertex: end };
    const stops = [{ at: 0, vertex: start }, ...this.#cutCircle(circle, own, last.at), last];
    for (const [place, to] of stops.slice(1).entries()) {
      const from = stops[place];
      const halfWay = circle.pointAt((from.at + to.at) / 2);
      // Each piece needs a vertex between its ends. The old middle serves the piece that contains
      // it, and the others get a new one halfway.
      const through = from.at < own.at && own.at < to.at ? middle : appendVertex(this.geometry.getVertices(), halfWay);
      // The ends of a piece may lie on the plane, so its side is judged halfway between them.
      emit([from.vertex, through, to.vertex], this.#plane.classifyPointSide(halfWay, DRAWN_TOLERANCE) !== BEHIND);
    }
  }

  addSpline(spline: ProfileSpline, isFlagged: boolean, splits: boolean): void {
    const emit = (vertexIds: number[], isInFront: boolean) => {
      append(this.geometry.getSplines(), Object.assign(spline.clone(), { vertexIds, _selected: false }));
      this.flags[1].push(isFlagged && isInFront);
    };
    const drawn = this.#readDrawn(spline);
    if (!splits || drawn.length === 0) {
      emit([...spline.vertexIds], this.#isWhollyInFront(spline));
      return;
    }
    const stops = this.#placeVertices(spline, drawn);
    const cuts = this.#cutPolyline(drawn, stops);
    const ends = [stops[0], ...cuts, stops[stops.length - 1]];
    for (const [place, to] of ends.slice(1).entries()) {
      const from = ends[place];
      const inner = stops.filter(({ at }) => from.at < at && at < to.at);
      // The point halfway is always among the probes, so the average below never divides by zero
      // even if a piece spans no drawn point.
      const probes = [this.#alongPolyline(drawn, (from.at + to.at) / 2), ...drawn.slice(Math.ceil(from.at), to.at)];
      const distance = probes.reduce((sum, point) => sum + this.#plane.distanceToVectorWithoutAbs(point), 0);
      const vertexIds = [from, ...inner, to].map(({ vertex }) => vertex);
      emit(vertexIds, distance / probes.length > -DRAWN_TOLERANCE);
    }
  }

  #cutCircle(circle: Circle, middle: Stop, endAngle: number): Stop[] {
    // The distance as an angle: on a radius of 50, 0.1 becomes 0.002.
    const near = SAME_PLACE / circle.radius;
    const inside = circle.crossings(this.#plane).filter((at) => at > near && at < endAngle - near);
    const stops = inside.map((at) =>
      Math.abs(at - middle.at) < near ? middle : { at, vertex: this.#addCrossing(circle.pointAt(at)) },
    );
    if (stops.includes(middle)) this.onPlane.add(middle.vertex);
    // Two crossings close to the middle both yield the same stop object, which the set reduces to
    // one.
    return [...new Set(stops)];
  }

  /** Each vertex of a spline is one of its drawn points. */
  #placeVertices({ vertexIds }: ProfileSpline, drawn: readonly Vector3[]): Stop[] {
    // The search goes on from the place of the previous vertex, so places never run backwards.
    // First and last vertex are tied to the two ends of the drawing, which keeps them apart even
    // where a spline closes on itself.
    let at = 0;
    return vertexIds.map((vertex, place) => {
      const point = this.#source.getVertices()[vertex];
      if (place === vertexIds.length - 1) at = drawn.length - 1;
      else if (place > 0) {
        for (let other = at + 1; other < drawn.length - 1; other++) {
          if (drawn[other].distanceToSquared(point) < drawn[at].distanceToSquared(point)) at = other;
        }
      }
      return { at, vertex };
    });
  }

  #cutPolyline(drawn: readonly Vector3[], stops: readonly Stop[]): Stop[] {
    const cuts = new Set<Stop>();
    let lastSide = ON_PLANE;
    for (const [place, point] of drawn.entries()) {
      const side = this.#plane.classifyPointSide(point, DRAWN_TOLERANCE);
      // Points on the plane are passed over, so a curve that touches it and turns back isn't cut,
      // while one that goes through is noticed at the next point off the plane.
      if (side === ON_PLANE) continue;
      if (lastSide !== ON_PLANE && side !== lastSide) {
        const crossing = this.#between(drawn[place - 1], point);
        // A fractional place: a crossing a quarter of the way from point 2 to point 3 is at 3 -
        // 0.75 = 2.25.
        const at = place - crossing.distanceTo(point) / drawn[place - 1].distanceTo(point);
        const near = stops.find(
          (stop) => Math.abs(stop.at - at) <= 1 && drawn[stop.at].distanceTo(crossing) < SAME_PLACE,
        );
        if (near) this.onPlane.add(near.vertex);
        cuts.add(near ?? { at, vertex: this.#addCrossing(crossing) });
      }
      lastSide = side;
    }
    // A cut at either end would leave a piece without length.
    return [...cuts].filter(({ at }) => at > 0 && at < drawn.length - 1);
  }

  #alongPolyline(drawn: readonly Vector3[], at: number): Vector3 {
    return drawn[Math.floor(at)].clone().lerp(drawn[Math.ceil(at)], at % 1);
  }

  #readDrawn({ _bufferIndexes: segments }: Curve): Vector3[] {
    const read = (at: number) => new Vector3().fromArray(this.#source.getPositions(), at);
    // A drawn segment takes six numbers, two points of three. The start of the first and the end
    // of each are read, so n segments give n + 1 points.
    return segments.length === 0 ? [] : [read(segments[0] * 6), ...segments.map((segment) => read(segment * 6 + 3))];
  }

  #isWhollyInFront(curve: Curve): boolean {
    // A curve without drawn points passes as in front, since `every` holds for an empty list.
    return this.#readDrawn(curve).every((point) => this.#plane.classifyPointSide(point, DRAWN_TOLERANCE) !== BEHIND);
  }

  #between(from: Vector3, to: Vector3): Vector3 {
    const [near, far] = [this.#plane.distanceToVector(from), this.#plane.distanceToVector(to)];
    // Distances of 4 and 6 put the crossing at 0.4 of the way. Callers pass at least one point off
    // the plane, so the sum isn't zero.
    return new Vector3().lerpVectors(from, to, near / (near + far));
  }

  #addCrossing(point: Vector3): number {
    // Rounds the given vector in place, so callers hand over one they no longer need.
    const id = appendVertex(this.geometry.getVertices(), point.multiplyScalar(ROUNDING).round().divideScalar(ROUNDING));
    this.onPlane.add(id);
    return id;
  }
}

/**
 * Sorts the lines of a drawn sketch by a plane in its frame. With `splits`, those that cross it are cut there, arcs
 * on their circle; without, they count as behind it.
 */
export function splitProfileByPlane(
  source: ProfileGeometry,
  plane: IntersectionPlane,
  splits: boolean,
  flags = flagAllLines(source),
): PlaneSplit {
  const splitter = new Splitter(source, plane);
  for (const [id, edge] of source.getEdges().entries()) splitter.addEdge(edge, flags[0][id], splits);
  for (const [id, arc] of source.getArcs().entries()) splitter.addArc(arc, flags[2][id], splits);
  for (const [id, spline] of source.getSplines().entries()) splitter.addSpline(spline, flags[1][id], splits);
  splitter.geometry.drawGeometry();
  splitter.geometry.computeVertexRings();
  return { geometry: splitter.geometry, flags: splitter.flags, onPlane: [...splitter.onPlane] };
}
