import { type Box3, DoubleSide, Matrix4, Ray, Vector3 } from 'three';
import type { MeshBVH } from 'three-mesh-bvh';
import { pickTreeOf } from '../base/pickTree';
import type { Geometry, Mesh } from '../geometry/contracts';
import { faceOfTriangle } from '../geometry/drawn/faceHits';
import { cornerCountOf, NUMBERS_PER_FACE } from '../geometry/layout';
import { HUNDREDTHS, roundPoint } from './measurements';

/** Crossings this close to an end of a line are that end. */
const END_REACH = 0.05;
/** Faces that turn their edge to the drawing take no part. */
const EDGE_ON = 0.5e-4;
/** Of the height above the drawing at which a line meets the surface twice. */
const SAME_HEIGHT = 0.02;
const ROUNDING = 1e-9;

interface Crossing {
  point: Vector3;
  /** The place along the line, from 0 to 1. */
  along: number;
  height: number;
}

const corners = [new Vector3(), new Vector3(), new Vector3(), new Vector3()];
const center = new Vector3();
const extent = new Vector3();
const offset = new Vector3();
const ray = new Ray();

/** The band that a line sweeps when it moves along a direction without end. */
class Band {
  readonly across: Vector3;
  readonly #side: Vector3;
  readonly #from: number;
  readonly #to: number;

  constructor(
    readonly start: Vector3,
    readonly end: Vector3,
    readonly direction: Vector3,
  ) {
    this.across = new Vector3().subVectors(end, start).cross(direction);
    this.#side = new Vector3().crossVectors(direction, this.across);
    const ends = [start.dot(this.#side), end.dot(this.#side)];
    this.#from = Math.min(...ends);
    this.#to = Math.max(...ends);
  }

  meetsBox(box: Box3): boolean {
    box.getCenter(center);
    box.getSize(extent).multiplyScalar(0.5);
    const reachOf = ({ x, y, z }: Vector3) =>
      Math.abs(x) * extent.x + Math.abs(y) * extent.y + Math.abs(z) * extent.z + ROUNDING;
    if (Math.abs(offset.subVectors(center, this.start).dot(this.across)) > reachOf(this.across)) return false;
    const [place, reach] = [center.dot(this.#side), reachOf(this.#side)];
    return place + reach >= this.#from && place - reach <= this.#to;
  }

  /** Where the edge passes through; edges that lie in the band end in others that cross it. */
  cross(a: Vector3, b: Vector3): Crossing | undefined {
    const [heightA, heightB] = [a, b].map((corner) => offset.subVectors(corner, this.start).dot(this.across));
    if (heightA === heightB || heightA * heightB > 0) return undefined;
    const point = new Vector3().lerpVectors(a, b, heightA / (heightA - heightB));
    const along = (point.dot(this.#side) - this.start.dot(this.#side)) / (this.#sideLength || 1);
    const drawn = offset.lerpVectors(this.start, this.end, along);
    return { point, along, height: drawn.sub(point).dot(this.direction) / -this.direction.lengthSq() };
  }

  get #sideLength(): number {
    return offset.subVectors(this.end, this.start).dot(this.#side);
  }
}

/** Lays points and lines onto the faces of a mesh that look the way of a normal; points come and go in the scene. */
class Surface {
  readonly #geometry: Geometry;
  readonly #tree: MeshBVH;
  readonly #toLocal: Matrix4;
  /** The normal as the mesh sees it: in its frame it is one unit of the scene long. */
  readonly #direction: Vector3;

  constructor(
    private readonly mesh: Mesh,
    normal: Vector3,
    /** Of a unit, to which points are rounded. */
    private readonly parts: number,
  ) {
    this.#geometry = mesh.geometry;
    this.#tree = pickTreeOf(mesh.geometry);
    this.#toLocal = new Matrix4().copy(mesh.matrix).invert();
    const origin = new Vector3().applyMatrix4(this.#toLocal);
    this.#direction = new Vector3().copy(normal).normalize().applyMatrix4(this.#toLocal).sub(origin);
  }

  /** The nearest place above or below the point; none where the mesh isn't. */
  project(point: Vector3): Vector3 | undefined {
    const local = new Vector3().copy(point).applyMatrix4(this.#toLocal);
    const height = this.#heightAt(local);
    return height === undefined ? undefined : this.#toScene(local.addScaledVector(this.#direction, height));
  }

  /** Where a line, laid onto the surface, passes from face to face, in its order and without its ends. */
  findCrossings(start: Vector3, end: Vector3): Vector3[] {
    const reach = END_REACH / start.distanceTo(end);
    if (!(reach < 0.5)) return [];
    const [from, to] = [start, end].map((point) => new Vector3().copy(point).applyMatrix4(this.#toLocal));
    const found = this.#cutEdges(new Band(from, to, this.#direction))
      .filter(({ along }) => along > reach && along < 1 - reach)
      .sort((one, other) => one.along - other.along);
    const visible = found.filter(({ along, height }) => this.#isNearest(offset.lerpVectors(from, to, along), height));
    const points = visible.map(({ point }) => this.#toScene(point));
    return points.filter((point, index) => index === 0 || point.distanceTo(points[index - 1]) > SAME_HEIGHT);
  }

  #toScene(point: Vector3): Vector3 {
    return roundPoint(point.applyMatrix4(this.mesh.matrix), this.parts);
  }

  #isNearest(drawn: Vector3, height: number): boolean {
    const nearest = this.#heightAt(new Vector3().copy(drawn));
    // At the rim of an open mesh the ray may just miss.
    return nearest === undefined || Math.abs(nearest) >= Math.abs(height) - SAME_HEIGHT;
  }

  #heightAt(local: Vector3): number | undefined {
    let best: number | undefined;
    for (const side of [1, -1]) {
      ray.origin.copy(local);
      ray.direction.copy(this.#direction).multiplyScalar(side).normalize();
      for (const { point, faceIndex } of this.#tree.raycast(ray, DoubleSide)) {
        if (!this.#looksUp(faceOfTriangle(this.#geometry, faceIndex ?? 0))) continue;
        const height = point.sub(local).dot(this.#direction) / this.#direction.lengthSq();
        if (best === undefined || Math.abs(height) < Math.abs(best)) best = height;
      }
    }
    return best;
  }

  #readCorners(face: number): number {
    const [faces, vertices] = [this.#geometry.getFaces(), this.#geometry.getVertices()];
    const count = cornerCountOf(faces, face);
    for (let corner = 0; corner < count; corner++)
      corners[corner].fromArray(vertices, faces[face * NUMBERS_PER_FACE + corner] * 3);
    return count;
  }

  #looksUp(face: number): boolean {
    const count = this.#readCorners(face);
    const [a, b, c] = corners;
    // Of a quad the diagonals, so that its normal stands for the whole of it.
    extent.subVectors(c, a).cross(count === 4 ? center.subVectors(corners[3], b) : center.subVectors(c, b));
    return extent.dot(this.#direction) > EDGE_ON * extent.length() * this.#direction.length();
  }

  #cutEdges(band: Band): Crossing[] {
    const crossings: Crossing[] = [];
    const seen = new Set<number>();
    this.#tree.shapecast({
      intersectsBounds: (box) => band.meetsBox(box),
      intersectsTriangle: (_, triangle) => {
        const face = faceOfTriangle(this.#geometry, triangle);
        if (seen.has(face)) return false;
        seen.add(face);
        if (!this.#looksUp(face)) return false;
        const count = this.#readCorners(face);
        for (let corner = 0; corner < count; corner++) {
          const crossing = band.cross(corners[corner], corners[(corner + 1) % count]);
          if (crossing) crossings.push(crossing);
        }
        return false;
      },
    });
    return crossings;
  }
}

/** Lays a line of points onto the mesh; what misses it stays where it was drawn. */
export function wrapLine(mesh: Mesh, points: readonly Vector3[], normal: Vector3, parts = HUNDREDTHS): Vector3[] {
  const surface = new Surface(mesh, normal, parts);
  return points.flatMap((point, index) => {
    const here = surface.project(point) ?? new Vector3().copy(point);
    return index === 0 ? [here] : [...surface.findCrossings(points[index - 1], point), here];
  });
}

export const wrapEdge = (mesh: Mesh, from: Vector3, to: Vector3, normal: Vector3): Vector3[] =>
  wrapLine(mesh, [from, to], normal);

/**
 * Lays closed outlines onto the mesh, each as a chain that ends in its first point. Where one leaves the mesh it
 * breaks into open chains.
 */
export function wrapOutlines(
  mesh: Mesh,
  outlines: readonly (readonly Vector3[])[],
  normal: Vector3,
  parts = HUNDREDTHS,
): Vector3[][] {
  const surface = new Surface(mesh, normal, parts);
  return outlines.flatMap((outline) => {
    const places = outline.flatMap((point, index) => [
      surface.project(point),
      ...surface.findCrossings(point, outline[(index + 1) % outline.length]),
    ]);
    const gap = places.indexOf(undefined);
    if (gap < 0) return [[...places, places[0]].filter((place) => place !== undefined)];
    const chains: Vector3[][] = [[]];
    for (const place of [...places.slice(gap), ...places.slice(0, gap)]) {
      if (place) chains[chains.length - 1].push(place);
      else chains.push([]);
    }
    return chains.filter(({ length }) => length > 1);
  });
}
