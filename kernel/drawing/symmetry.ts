import { Vector3 } from 'three';
import { IntersectionPlane } from '../geometry/intersectionPlane';
import { type PathSet, toPathPoint } from '../profile/outlines/paths';
import { placePathPoint } from '../profile/planes/planeUtils';
import type { DrawingSymmetrySettings } from './contracts';

export type Axis = DrawingSymmetrySettings['symmetryAxis'];

const place = new Vector3();

/** Mirrors what is drawn. The workspace stands on the floor, so heights mirror at its middle. */
export class Mirror {
  constructor(
    readonly axis: Axis,
    private readonly gridSize: number,
  ) {}

  /** A new vector. */
  getSymmetricalPoint(point: Vector3): Vector3 {
    const mirrored = this.#turnBack(new Vector3().copy(point));
    if (this.axis === 'y') mirrored.y += this.gridSize;
    return mirrored;
  }

  getSymmetricalPlane(plane: IntersectionPlane): IntersectionPlane {
    const mirrored = new IntersectionPlane(false).copy(plane);
    this.#turnBack(mirrored._dx);
    this.#turnBack(mirrored._dy);
    this.#turnBack(mirrored._normal);
    mirrored.updateCenter(this.getSymmetricalPoint(plane._center));
    return mirrored;
  }

  /** The mirror images of outlines that lie in a plane which is its own mirror image. */
  getSymetricalPaths(paths: PathSet, plane: IntersectionPlane): PathSet {
    return paths.map((path) =>
      path.map((point) => {
        const { x, y } = plane.projectPoint(this.getSymmetricalPoint(placePathPoint(point, plane, place)));
        return toPathPoint(x, y);
      }),
    );
  }

  /** Writes the mirror images of closed outlines as line segments of six numbers. */
  getSymetricalCoordsArrayFromPaths(segments: Float32Array, paths: PathSet, plane: IntersectionPlane): void {
    let at = 0;
    for (const path of paths.filter(({ length }) => length > 1)) {
      for (const [index, from] of path.entries()) {
        for (const point of [from, path[(index + 1) % path.length]]) {
          this.getSymmetricalPoint(placePathPoint(point, plane, place)).toArray(segments, at);
          at += 3;
        }
      }
    }
  }

  #turnBack(direction: Vector3): Vector3 {
    direction[this.axis] *= -1;
    return direction;
  }
}
