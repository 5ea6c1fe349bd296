import { Box3, Vector3 } from 'three';
import { BoxGrid } from '../../base/boxGrid';
import { makeAxesExact } from '../../drawing/drawingPlane';
import type { Geometry } from '../../geometry/contracts';
import { IntersectionPlane } from '../../geometry/intersectionPlane';
import { cornersOfFace, readVertex } from '../../geometry/meshElements';
import type { Point2 } from '../fill/triangulate';
import { areaVectorOf, flatten } from '../planes/planeFrames';
import type { Blend } from './cutVertices';

/** The corners of a face that make its first and its second triangle. */
const HALVES = [
  [0, 1, 2],
  [0, 2, 3],
];
/** A point on the line between two triangles belongs to either. */
const ON_SIDE = -1e-9;

const box = new Box3();
const corner = new Vector3();

export function boxAround(points: readonly Point2[], margin = 0): Box3 {
  box.makeEmpty();
  for (const [x, y] of points) box.expandByPoint(corner.set(x, y, 0));
  return box.expandByScalar(margin);
}

/** Twice the area of the triangle; positive when the point lies left of the line from a to b. */
export const sideOf = (a: Point2, b: Point2, [x, y]: Point2): number =>
  (b[0] - a[0]) * (y - a[1]) - (b[1] - a[1]) * (x - a[0]);

/** A triangle of a face, in plane coordinates: it tells what the face has at any point of the plane. */
class FaceHalf {
  constructor(
    readonly face: number,
    private readonly corners: readonly number[],
    private readonly vertices: readonly number[],
    readonly points: readonly Point2[],
  ) {}

  weightsAt(point: Point2): number[] {
    const [a, b, c] = this.points;
    const whole = sideOf(a, b, c);
    return [sideOf(b, c, point) / whole, sideOf(c, a, point) / whole, sideOf(a, b, point) / whole];
  }

  blendAt(point: Point2): Blend {
    return this.weightsAt(point).map((weight, at) => [this.vertices[at], weight]);
  }

  uvAt(point: Point2, faceUVs: Float32Array): number[] {
    const weights = this.weightsAt(point);
    return [0, 1].map((axis) =>
      this.corners.reduce((sum, corner, at) => sum + faceUVs[this.face * 8 + corner * 2 + axis] * weights[at], 0),
    );
  }
}

/** Faces of a mesh in the plane that they look along. */
export class FacePatch {
  readonly plane = new IntersectionPlane(false);
  readonly #corners: { vertices: number[]; points: Vector3[] }[];
  #halves?: FaceHalf[];
  readonly #grid = new BoxGrid();

  constructor(
    geometry: Geometry,
    private readonly faceIds: readonly number[],
  ) {
    this.#corners = faceIds.map((face) => {
      const vertices = Array.from(cornersOfFace(geometry, face));
      return { vertices, points: vertices.map((vertex) => readVertex(geometry, vertex)) };
    });
    const normal = this.#corners.reduce((sum, { points }) => sum.add(areaVectorOf(points, corner)), new Vector3());
    makeAxesExact(this.plane.setFromPointAndNormal(this.#corners[0].points[0], normal.normalize()));
  }

  holds(point: Vector3, tolerance: number): boolean {
    return this.plane.classifyPointSide(point, tolerance) === -1;
  }

  isFlat(tolerance: number): boolean {
    const hasArea = this.plane._normal.lengthSq() > 0;
    return hasArea && this.#corners.every(({ points }) => points.every((point) => this.holds(point, tolerance)));
  }

  /** The triangle that covers a point of the plane. */
  halfAt(point: Point2): FaceHalf | undefined {
    this.#halves ??= this.#makeHalves();
    const halves = this.#halves;
    const near = this.#grid.find(boxAround([point], 1e-6)).map((id) => halves[id]);
    return near.find((half) => half.weightsAt(point).every((weight) => weight >= ON_SIDE && Number.isFinite(weight)));
  }

  #makeHalves(): FaceHalf[] {
    return this.#corners.flatMap(({ vertices, points }, place) =>
      HALVES.slice(0, vertices.length - 2).map((corners) => {
        const flat = corners.map((at) => flatten(points[at], this.plane));
        this.#grid.add(boxAround(flat));
        const ids = corners.map((at) => vertices[at]);
        return new FaceHalf(this.faceIds[place], corners, ids, flat);
      }),
    );
  }
}
