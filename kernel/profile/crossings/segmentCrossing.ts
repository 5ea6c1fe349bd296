import { Ray, Vector3 } from 'three';

/** A straight line that cuts others: a half-line, and how far along it the segment reaches. */
export class CuttingSegment {
  length = 0;
  readonly #ray = new Ray();
  readonly #other = new Vector3();

  set(from: Vector3, to: Vector3): this {
    this.#ray.origin.copy(from);
    this.#ray.direction.subVectors(to, from).normalize();
    this.length = from.distanceTo(to);
    return this;
  }

  /** The squared distance of the half-line from another segment; `nearest` is where on the half-line. */
  distanceSquaredTo(from: Vector3, to: Vector3, nearest: Vector3): number {
    return Math.abs(this.#ray.distanceSqToSegment(from, to, nearest));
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

/** Enters a vertex into the vertices along a cutting edge, where its distance from the first one puts it. */
export function enterIntoPath(path: number[], vertex: number, vertices: readonly Vector3[]): void {
  if (path.includes(vertex)) return;
  const distanceOf = (id: number) => vertices[id].distanceTo(vertices[path[0]]);
  const distance = distanceOf(vertex);
  const place = path.findIndex((id, at) => at > 0 && distance < distanceOf(id) && distance > distanceOf(path[at - 1]));
  if (place > 0) path.splice(place, 0, vertex);
}
