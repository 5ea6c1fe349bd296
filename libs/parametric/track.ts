import { CatmullRomCurve3, Vector3 } from 'three';
import type { LoftCurve } from '../../kernel/base/loftRecords';

/** So many that the finest loft still finds a curve where it asks for one. */
const SAMPLES_PER_ARC = 1024;
const SAMPLES_PER_SPAN = 128;
const SAME_PLACE = 1e-4;
/** A turn of two degrees: less is only the sampling. */
const STRAIGHT = Math.cos(Math.PI / 90);
/** Of the whole length. */
const SNAP = 1e-5;

const arm = new Vector3();
const before = new Vector3();
const after = new Vector3();

interface Sampled {
  points: Vector3[];
  /** Where the curve's own vertices are among the samples. */
  stops: number[];
}

/** Every vertex stands among the samples. */
function sampleArc(vertices: Vector3[]): Sampled {
  const [start, through, end] = vertices;
  const [toThrough, toEnd] = [through.clone().sub(start), end.clone().sub(start)];
  const normal = toThrough.clone().cross(toEnd);
  const doubled = 2 * normal.lengthSq();
  if (normal.length() <= 1e-9 * toThrough.length() * toEnd.length()) return { points: vertices, stops: [0, 1, 2] };
  const center = toThrough.clone().multiplyScalar(toEnd.lengthSq());
  center.addScaledVector(toEnd, -toThrough.lengthSq()).cross(normal).divideScalar(-doubled).add(start);
  normal.normalize();
  const first = start.clone().sub(center);
  const side = normal.clone().cross(first);
  const angleOf = (point: Vector3) => {
    arm.copy(point).sub(center);
    const angle = Math.atan2(arm.dot(side), arm.dot(first));
    return angle < 0 ? angle + 2 * Math.PI : angle;
  };
  const [middle, sweep] = [angleOf(through), angleOf(end)];
  const half = SAMPLES_PER_ARC / 2;
  const points = Array.from({ length: SAMPLES_PER_ARC + 1 }, (_, at) => {
    const angle = at < half ? (middle * at) / half : middle + ((sweep - middle) * (at - half)) / half;
    return center.clone().addScaledVector(first, Math.cos(angle)).addScaledVector(side, Math.sin(angle));
  });
  return { points, stops: [0, half, SAMPLES_PER_ARC] };
}

function sampleSpline(vertices: Vector3[]): Sampled {
  const isClosed = vertices.length > 3 && vertices[0].distanceTo(vertices[vertices.length - 1]) < SAME_PLACE;
  const curve = new CatmullRomCurve3(isClosed ? vertices.slice(0, -1) : vertices, isClosed);
  const samples = (vertices.length - 1) * SAMPLES_PER_SPAN;
  return {
    points: Array.from({ length: samples + 1 }, (_, at) => curve.getPoint(at / samples)),
    stops: vertices.map((_, vertex) => vertex * SAMPLES_PER_SPAN),
  };
}

function sampleCurve({ type, vertices }: LoftCurve): Sampled {
  const points = vertices.map(({ x, y, z }) => new Vector3(x, y, z));
  const sampled =
    type === 'arc' && points.length === 3
      ? sampleArc(points)
      : type === 'spline' && points.length > 2
        ? sampleSpline(points)
        : { points, stops: [...points.keys()] };
  for (const [vertex, stop] of sampled.stops.entries()) sampled.points[stop].copy(points[vertex]);
  return sampled;
}

/** Joined curves, measured along their length. */
export class Track {
  readonly length: number;
  readonly isClosed: boolean;
  /** Where curves meet, as distances from the start; a closed track's start is one of them. */
  readonly joints: number[] = [];
  /** The joints at which the track turns. */
  readonly corners: number[] = [];
  readonly #points: Vector3[] = [];
  readonly #distances: number[] = [];
  /** Per curve the sample of each vertex. */
  readonly #stops: number[][] = [];

  constructor(curves: readonly LoftCurve[]) {
    const starts: number[] = [];
    for (const curve of curves) {
      const { points, stops } = sampleCurve(curve);
      const first = Math.max(0, this.#points.length - 1);
      starts.push(first);
      this.#stops.push(stops.map((stop) => first + stop));
      // One by one: a long spline has more samples than a call can take.
      for (const point of this.#points.length === 0 ? points : points.slice(1)) this.#points.push(point);
    }
    let length = 0;
    for (const [at, point] of this.#points.entries()) {
      if (at > 0) length += point.distanceTo(this.#points[at - 1]);
      this.#distances.push(length);
    }
    this.length = length;
    if (!Number.isFinite(length)) throw new Error('An outline has a point that is not finite.');
    this.isClosed =
      length > SAME_PLACE && this.#points[0].distanceTo(this.#points.at(-1) ?? this.#points[0]) < SAME_PLACE;
    for (const start of this.isClosed ? starts : starts.slice(1)) {
      this.joints.push(this.#distances[start]);
      if (this.#turnsAt(start)) this.corners.push(this.#distances[start]);
    }
  }

  /** The distance of a curve's vertex from the start. */
  distanceOf([curve, vertex]: readonly [number, number]): number {
    return this.#distances[this.#stops[curve][vertex]];
  }

  /** Beyond its ends a closed track goes on, an open one stays. What is next to a joint is the joint. */
  at(distance: number, out = new Vector3()): Vector3 {
    const { length } = this;
    let wanted = this.isClosed ? ((distance % length) + length) % length : Math.min(length, Math.max(0, distance));
    if (this.isClosed && length - wanted < SNAP * length) wanted = 0;
    wanted = this.joints.find((joint) => Math.abs(joint - wanted) < SNAP * length) ?? wanted;
    const next = this.#after(wanted);
    const [from, to] = [this.#distances[next - 1], this.#distances[next]];
    return out.lerpVectors(this.#points[next - 1], this.#points[next], to > from ? (wanted - from) / (to - from) : 0);
  }

  /** The first sample beyond the distance. */
  #after(distance: number): number {
    let [low, high] = [1, this.#distances.length - 1];
    while (low < high) {
      const middle = (low + high) >> 1;
      if (this.#distances[middle] > distance) high = middle;
      else low = middle + 1;
    }
    return low;
  }

  #turnsAt(sample: number): boolean {
    const points = this.#points;
    const previous = points[sample === 0 ? points.length - 2 : sample - 1];
    before.subVectors(points[sample], previous).normalize();
    return (
      after
        .subVectors(points[sample + 1], points[sample])
        .normalize()
        .dot(before) < STRAIGHT
    );
  }
}
