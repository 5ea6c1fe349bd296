import { Vector3 } from 'three';
import type { MaterialDescription } from '../texts/sceneDescription';
import { dielectricFresnel } from './directions';
import { COUNT_BITS, DEEPEST, LINKS, type Tree } from './tree';
import { areaNormal, type Triangles } from './triangles';

/** Keeps flat boxes from being missed by a rounding. */
const WIDENING = 1 + 1e-12;
const invert = (value: number) => 1 / (Math.abs(value) < 1e-30 ? 1e-30 : value);

/** Is told of the triangles that a ray passes; it shortens `far` as it learns, and ends the walk by setting it to -1. */
interface Visitor {
  visit(walker: TreeWalker): void;
}

class TreeWalker {
  readonly origin = new Vector3();
  readonly direction = new Vector3();
  near = 0.5;
  far = 0.5;
  /** The triangle that is being visited, and where. */
  triangle = 0;
  distance = 0.5;
  u = 0.5;
  v = 0.5;
  readonly #tree: Tree;
  readonly #waiting = new Int32Array(DEEPEST);

  constructor(tree: Tree) {
    this.#tree = tree;
  }

  /** The innermost loop of the program: both boxes are written out, since a call would box its numbers. */
  walk(visitor: Visitor): void {
    const { boxes, links } = this.#tree;
    const waiting = this.#waiting;
    const { x, y, z } = this.origin;
    const perX = invert(this.direction.x);
    const perY = invert(this.direction.y);
    const perZ = invert(this.direction.z);
    const inX = perX < 0 ? 3 : 0;
    const inY = perY < 0 ? 4 : 1;
    const inZ = perZ < 0 ? 5 : 2;
    const outX = 3 - inX;
    const outY = 5 - inY;
    const outZ = 7 - inZ;
    let far = this.far;
    let count = 0;
    for (let node = 0; ; ) {
      if (node >= 0) {
        const next = node + 6;
        const enterA = Math.max(
          (boxes[node + inX] - x) * perX,
          (boxes[node + inY] - y) * perY,
          (boxes[node + inZ] - z) * perZ,
        );
        const leaveA = Math.min(
          (boxes[node + outX] - x) * perX,
          (boxes[node + outY] - y) * perY,
          (boxes[node + outZ] - z) * perZ,
        );
        const enterB = Math.max(
          (boxes[next + inX] - x) * perX,
          (boxes[next + inY] - y) * perY,
          (boxes[next + inZ] - z) * perZ,
        );
        const leaveB = Math.min(
          (boxes[next + outX] - x) * perX,
          (boxes[next + outY] - y) * perY,
          (boxes[next + outZ] - z) * perZ,
        );
        const meetsA = enterA <= leaveA * WIDENING && leaveA >= 0 && enterA <= far;
        const meetsB = enterB <= leaveB * WIDENING && leaveB >= 0 && enterB <= far;
        if (meetsA || meetsB) {
          const side = meetsA && (!meetsB || enterA <= enterB) ? 0 : 1;
          if (meetsA && meetsB) waiting[count++] = links[node + LINKS + 1 - side];
          node = links[node + LINKS + side];
          continue;
        }
      } else {
        this.#visitLeaf(~node, visitor);
        far = this.far;
      }
      if (count === 0 || far < 0) return;
      node = waiting[--count];
    }
  }

  #visitLeaf(leaf: number, visitor: Visitor): void {
    const first = leaf >>> COUNT_BITS;
    const end = first + leaf - (first << COUNT_BITS);
    for (let slot = first; slot < end; slot++) {
      if (!this.#meets(slot * 9)) continue;
      this.triangle = this.#tree.slotToTriangle[slot];
      visitor.visit(this);
    }
  }

  #meets(at: number): boolean {
    const { corners } = this.#tree;
    const { x, y, z } = this.direction;
    const ax = corners[at + 3] - corners[at];
    const ay = corners[at + 4] - corners[at + 1];
    const az = corners[at + 5] - corners[at + 2];
    const bx = corners[at + 6] - corners[at];
    const by = corners[at + 7] - corners[at + 1];
    const bz = corners[at + 8] - corners[at + 2];
    const px = y * bz - z * by;
    const py = z * bx - x * bz;
    const pz = x * by - y * bx;
    const perVolume = 1 / (ax * px + ay * py + az * pz);
    const sx = this.origin.x - corners[at];
    const sy = this.origin.y - corners[at + 1];
    const sz = this.origin.z - corners[at + 2];
    const u = (sx * px + sy * py + sz * pz) * perVolume;
    if (!(u >= 0 && u <= 1)) return false;
    const qx = sy * az - sz * ay;
    const qy = sz * ax - sx * az;
    const qz = sx * ay - sy * ax;
    const v = (x * qx + y * qy + z * qz) * perVolume;
    if (!(v >= 0 && u + v <= 1)) return false;
    const distance = (bx * qx + by * qy + bz * qz) * perVolume;
    if (!(distance > this.near && distance < this.far)) return false;
    this.distance = distance;
    this.u = u;
    this.v = v;
    return true;
  }
}

/** A place on a triangle: `u` and `v` are the weights of its second and third corner. */
export class Hit implements Visitor {
  triangle = -1;
  distance = 0.5;
  u = 0.5;
  v = 0.5;
  readonly #owners: Uint32Array;
  readonly #handicaps: Float64Array;

  /** A clear face that lies in another face yields to it, or glass standing on the floor would be speckled. */
  constructor({ owners, rayOffset }: Triangles, materials: readonly MaterialDescription[]) {
    this.#owners = owners;
    this.#handicaps = Float64Array.from(materials, ({ type, opacity }) =>
      type === 'glass' || opacity < 1 ? 8 * rayOffset : 0,
    );
  }

  visit(walker: TreeWalker): void {
    const rank = walker.distance + this.#handicaps[this.#owners[walker.triangle]];
    if (rank >= walker.far) return;
    walker.far = rank;
    this.triangle = walker.triangle;
    this.distance = walker.distance;
    this.u = walker.u;
    this.v = walker.v;
  }
}

class Shadow implements Visitor {
  passing = 0.5;
  passesGlass = false;
  readonly #triangles: Triangles;
  readonly #materials: readonly MaterialDescription[];
  readonly #normal = new Vector3();

  constructor(triangles: Triangles, materials: readonly MaterialDescription[]) {
    this.#triangles = triangles;
    this.#materials = materials;
  }

  visit(walker: TreeWalker): void {
    const { type, opacity, ior } = this.#materials[this.#triangles.owners[walker.triangle]];
    let stopped = opacity;
    if (this.passesGlass && type === 'glass') {
      const normal = areaNormal(this.#triangles.corners, walker.triangle, this.#normal).normalize();
      stopped *= dielectricFresnel(Math.abs(normal.dot(walker.direction)), ior);
    }
    this.passing *= 1 - stopped;
    if (this.passing === 0) walker.far = -1;
  }
}

/** What rays meet in a scene. One of them serves one thread. */
export class Rays {
  /** Holds until the next `cast`. */
  readonly hit: Hit;
  readonly #walker: TreeWalker;
  readonly #shadow: Shadow;

  constructor(tree: Tree, triangles: Triangles, materials: readonly MaterialDescription[]) {
    this.#walker = new TreeWalker(tree);
    this.hit = new Hit(triangles, materials);
    this.#shadow = new Shadow(triangles, materials);
  }

  cast(origin: Vector3, direction: Vector3, near: number): boolean {
    this.hit.triangle = -1;
    this.hit.distance = Infinity;
    this.#aim(origin, direction, near, Infinity).walk(this.hit);
    return this.hit.triangle >= 0;
  }

  /** The share of a light at that distance that arrives. Glass stops it, unless the light is one that passes glass. */
  findPassing(origin: Vector3, light: { direction: Vector3; distance: number; passesGlass: boolean }): number {
    this.#shadow.passing = 1;
    this.#shadow.passesGlass = light.passesGlass;
    this.#aim(origin, light.direction, 0, light.distance).walk(this.#shadow);
    return this.#shadow.passing;
  }

  #aim(origin: Vector3, direction: Vector3, near: number, far: number): TreeWalker {
    const walker = this.#walker;
    walker.origin.copy(origin);
    walker.direction.copy(direction);
    walker.near = near;
    walker.far = far;
    return walker;
  }
}
