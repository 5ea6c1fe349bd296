import { Line3, Ray, Vector3 } from 'three';

/** Of the cosine between two lines; over 1000 mm they part by some hundredths. */
const SAME_DIRECTION = 1 - 1e-10;

/** A straight line that cuts others: a half-line, and how far along it the segment reaches. */
export class CuttingSegment {
  length = 0;
  readonly #ray = new Ray();
  readonly #line = new Line3();
  readonly #other = new Vector3();
  readonly #onOther = new Vector3();

  set(from: Vector3, to: Vector3): this {
    this.#ray.origin.copy(from);
    this.#ray.direction.subVectors(to, from).normalize();
    this.length = from.distanceTo(to);
    return this;
  }

  /** The squared distance of the half-line from another segment, and the nearest points of both. */
  distanceSquaredTo(from: Vector3, to: Vector3, nearest: Vector3, onOther = this.#onOther): number {
    if (this.parallelism(from, to) < SAME_DIRECTION)
      return Math.abs(this.#ray.distanceSqToSegment(from, to, nearest, onOther));
    // Side by side, rounding would put the nearest points far off.
    nearest.copy(this.#ray.origin);
    this.#line.set(from, to).closestPointToPoint(nearest, true, onOther);
    for (const end of [from, to]) {
      const foot = this.#ray.closestPointToPoint(end, this.#other);
      if (foot.distanceToSquared(end) >= nearest.distanceToSquared(onOther)) continue;
      nearest.copy(foot);
      onOther.copy(end);
    }
    return nearest.distanceToSquared(onOther);
  }

  /** 1 for a parallel segment, 0 for one at a right angle. */
  parallelism(from: Vector3, to: Vector3): number {
    return Math.abs(this.#other.subVectors(to, from).normalize().dot(this.#ray.direction));
  }

  /** How far a point of the half-line lies behind the end of the segment. */
  overshoot(point: Vector3): number {
    return point.distanceTo(this.#ray.origin) - this.length;
  }
}

/** Where a vertex belongs among those along a cutting edge, by its distance from the first one; 0 when it isn't new there. */
export function placeInPath(path: readonly number[], vertex: number, vertices: readonly Vector3[]): number {
  if (path.includes(vertex)) return 0;
  const distanceOf = (id: number) => vertices[id].distanceTo(vertices[path[0]]);
  const distance = distanceOf(vertex);
  const place = path.findIndex((id, at) => at > 0 && distance < distanceOf(id) && distance > distanceOf(path[at - 1]));
  return Math.max(place, 0);
}

export function enterIntoPath(path: number[], vertex: number, vertices: readonly Vector3[]): void {
  const place = placeInPath(path, vertex, vertices);
  if (place > 0) path.splice(place, 0, vertex);
}
