import { Quaternion, Vector3 } from 'three';
import type { ProfileGeometry } from '../../geometry/contracts';
import { readVertex } from '../../geometry/meshElements';
import { ImprovedFranetFrames, measureDistances, type PathFrames } from '../../mesh/paths/pathFrames';
import { findEdgePath } from '../../profile/edgePaths';
import { createPathObject, type PathObject } from '../pathObject';

/** Equal places would make a leg without length, which has no direction. */
const SAME_PLACE = 1e-6;
/** The cosine of a bend that is none. */
const STRAIGHT = 1 - 1e-5;

/** Every chain of straight edges, from its first edge on. */
export function listPathObjects(raw: ProfileGeometry): PathObject[] {
  const edges = raw.getEdges();
  const isTaken = new Uint8Array(edges.length);
  const paths: PathObject[] = [];
  for (let start = 0; start < edges.length; start++) {
    if (isTaken[start] === 1) continue;
    const chain = findEdgePath(raw, start);
    for (const edge of chain) isTaken[edge] = 1;
    const [first, second] = chain.map((id) => edges[id]);
    const isShared = (vertex: number) => second?.a === vertex || second?.b === vertex;
    const ids = [isShared(first.a) && !isShared(first.b) ? first.b : first.a];
    for (const { a, b } of chain.map((id) => edges[id])) ids.push(a === ids.at(-1) ? b : a);
    const closed = ids.length > 2 && ids.at(-1) === ids[0];
    const points = ids.slice(0, closed ? -1 : undefined).map((id) => readVertex(raw, id));
    const path = createPathObject(points, closed);
    path.centroid = points.reduce((sum, point) => sum.add(point), new Vector3()).divideScalar(points.length);
    if (path.totalDistance > SAME_PLACE) paths.push(path);
  }
  return paths;
}

/** A place on a path and the way on from there. */
interface PathPlace {
  point: Vector3;
  /** Unit length. */
  direction: Vector3;
}

/** A path as objects are laid along it: from the end, or the point of a ring, that lies nearest to a place. */
export class PathWalk {
  readonly length: number;
  readonly #points: Vector3[];
  readonly #distances: number[];

  constructor({ points, closedPath }: PathObject, near: Vector3) {
    const distances = points.map((point) => point.distanceTo(near));
    let ordered = [...points];
    if (closedPath) {
      const first = distances.indexOf(Math.min(...distances));
      ordered = [...points.slice(first), ...points.slice(0, first)];
      ordered = [ordered[0], ...ordered.slice(1).reverse(), ordered[0]];
    } else if (distances[distances.length - 1] < distances[0]) ordered.reverse();
    this.#points = ordered.filter((point, at) => at === 0 || point.distanceTo(ordered[at - 1]) > SAME_PLACE);
    this.#distances = measureDistances(this.#points);
    this.length = this.#distances[this.#distances.length - 1];
  }

  /** Beyond its ends the path has no more places: the last one counts. */
  at(distance: number): PathPlace {
    const wanted = Math.min(distance, this.length) - SAME_PLACE;
    const next = Math.max(
      1,
      this.#distances.findIndex((reached) => reached > wanted),
    );
    const [from, to] = [this.#points[next - 1], this.#points[next]];
    const share = (distance - this.#distances[next - 1]) / (this.#distances[next] - this.#distances[next - 1]);
    return {
      point: from.clone().lerp(to, Math.min(1, Math.max(0, share))),
      direction: to.clone().sub(from).normalize(),
    };
  }

  /**
   * Frames at rising distances, which turn with the path or all stand like the first. Those that turn begin with the
   * binormal across the first bend, so that a solid bends the same way on the floor and over an arch.
   */
  framesAt(distances: readonly number[], follow: boolean): PathFrames & { points: Vector3[] } {
    const points = distances.map((distance) => this.at(distance).point);
    return { ...ImprovedFranetFrames(points, false, follow, follow ? this.#upAt(distances[0]) : undefined), points };
  }

  /** What is up where the path begins, carried along it. */
  #upAt(distance: number): Vector3 | undefined {
    const legs = this.#points.slice(1).map((point, leg) => point.clone().sub(this.#points[leg]).normalize());
    const bend = legs.find((leg) => Math.abs(leg.dot(legs[0])) < STRAIGHT);
    if (!bend) return undefined;
    const up = legs[0].clone().cross(bend).normalize();
    if (up.y < -SAME_PLACE) up.negate();
    const turn = new Quaternion();
    for (let leg = 1; leg < legs.length && this.#distances[leg] < distance + SAME_PLACE; leg++)
      up.applyQuaternion(turn.setFromUnitVectors(legs[leg - 1], legs[leg]));
    return up;
  }
}
