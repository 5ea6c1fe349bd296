import { Vector3 } from 'three';
import type { IntersectionPlane } from '../../geometry/intersectionPlane';
import type { ViewCamera } from '../../scene/viewCamera';

type Steps = readonly [x: number, y: number, z: number];

/** In sizes of the source, from the middle of its bottom: where the copy goes, and the ends of the line that marks it. */
const TARGETS: readonly (readonly [place: Steps, from: Steps, to: Steps])[] = [
  [
    [1, 0, 0],
    [0.5, 0, 0.55],
    [0.5, 0, -0.55],
  ],
  [
    [-1, 0, 0],
    [-0.5, 0, 0.55],
    [-0.5, 0, -0.55],
  ],
  [
    [0, 0, 1],
    [0.55, 0, 0.5],
    [-0.55, 0, 0.5],
  ],
  [
    [0, 0, -1],
    [0.55, 0, -0.5],
    [-0.55, 0, -0.5],
  ],
  [
    [0, 1, 0],
    [0.55, 1, 0],
    [-0.55, 1, 0],
  ],
  [
    [0, -1, 0],
    [0.55, 0, 0],
    [-0.55, 0, 0],
  ],
  [
    [1, 0, 1],
    [1, 0, 0],
    [0, 0, 1],
  ],
  [
    [-1, 0, -1],
    [-1, 0, 0],
    [0, 0, -1],
  ],
  [
    [-1, 0, 1],
    [-1, 0, 0],
    [0, 0, 1],
  ],
  [
    [1, 0, -1],
    [1, 0, 0],
    [0, 0, -1],
  ],
];

interface CopyPlace {
  point: Vector3;
  /** It lies on an axis or a diagonal of the source. */
  isAligned: boolean;
  /** The side of the source against which the copy stands. */
  marker?: [Vector3, Vector3];
}

/** Where a copy goes that is dragged off a box: along its handle, against the box, or in line with it. */
export class CopySnapping {
  /** The middle of the box's bottom. */
  readonly start: Vector3;
  readonly #size: Vector3;
  readonly #direction: string | undefined;

  constructor(center: Vector3, size: Vector3, direction?: string) {
    this.start = center.clone().setY(center.y - size.y / 2);
    this.#size = size.clone();
    this.#direction = direction;
  }

  constrain(hit: Vector3, { _dx }: IntersectionPlane): Vector3 {
    const point = this.start.clone();
    // The plane's tilt, some micrometres, would lift the copy off the floor.
    if (!this.#direction) return point.set(hit.x, point.y, hit.z);
    if (this.#direction === 'X') return point.setX(hit.x);
    if (this.#direction === 'Y') return point.setY(hit.y);
    if (this.#direction === 'Z') return point.setZ(hit.z);
    if (this.#direction !== 'X+Z+' && this.#direction !== 'X+Z-') return hit.clone();
    return point.addScaledVector(_dx, hit.clone().sub(this.start).dot(_dx));
  }

  /** The farther away the view is, the farther the snapping reaches; never far for a small source. */
  reachAt(point: Vector3, camera: ViewCamera): number {
    const seen = camera.inPerspectiveMode
      ? camera.position.distanceTo(point) / 75
      : ((camera._workspaceSize / 700) * 500) / (camera.zoom * 30);
    const most = Math.min(Math.max((this.#size.x + this.#size.z) / 2 / 5, 1), 200);
    return Math.min(Math.max(seen, 1), most);
  }

  snap(wished: Vector3, reach: number): CopyPlace {
    const distances = TARGETS.map(([place]) => this.#placeOf(place).distanceTo(wished));
    const nearest = Math.min(...distances);
    if (nearest > reach) return this.#align(wished.clone(), reach);
    const [place, from, to] = TARGETS[distances.indexOf(nearest)];
    return { ...this.#align(this.#placeOf(place), reach), marker: [this.#placeOf(from), this.#placeOf(to)] };
  }

  #placeOf(steps: Steps): Vector3 {
    return new Vector3(...steps).multiply(this.#size).add(this.start);
  }

  #align(point: Vector3, reach: number): CopyPlace {
    const { start } = this;
    if (this.#direction === 'Y') {
      const isAligned = Math.abs(point.x - start.x) < reach && Math.abs(point.z - start.z) < reach;
      return { point: isAligned ? point.set(start.x, point.y, start.z) : point, isAligned };
    }
    const halves = this.#size.toArray().flatMap((extent) => (extent > 0 ? extent / 2 : []));
    const near = Math.min(reach, ...halves);
    const onDiagonal = this.#direction ? undefined : this.#findOnDiagonal(point, near);
    if (onDiagonal) return { point: onDiagonal, isAligned: true };
    const axes = (['x', 'z'] as const).filter((axis) => Math.abs(point[axis] - start[axis]) < near);
    for (const axis of axes) point[axis] = start[axis];
    return { point, isAligned: axes.length > 0 };
  }

  /** As far from the source as the point is. */
  #findOnDiagonal(point: Vector3, near: number): Vector3 | undefined {
    const way = point.clone().sub(this.start);
    for (const sign of [-1, 1]) {
      const diagonal = new Vector3(this.#size.x, 0, sign * this.#size.z).normalize();
      const along = way.dot(diagonal);
      if (along === 0 || diagonal.clone().multiplyScalar(along).distanceTo(way) >= near) continue;
      return diagonal.multiplyScalar(Math.sign(along) * way.length()).add(this.start);
    }
    return undefined;
  }
}
