import type { Vector3 } from 'three';
import type { ProfileEdge, ProfileSpline, ProfileVertex } from '../../geometry/contracts';
import { IntersectionPlane } from '../../geometry/intersectionPlane';
import { sampleSpline } from '../../geometry/sketch/profileCurves';
import type { PathSet } from '../../profile/outlines/paths';

/** Lines of one kind on a plane. Their vertices lie in the scene. */
export interface Lines {
  vertices: ProfileVertex[];
  edges: ProfileEdge[];
  splines: ProfileSpline[];
}

/** What is drawn on one plane. The paths are outlines and holes, in the plane's coordinates. */
export interface Sheet {
  readonly plane: IntersectionPlane;
  paths: PathSet;
  readonly drawn: Lines;
  /** Lines whose regions are cut out when the drawing is finished. */
  readonly erasing: Lines;
}

export const makeLines = (): Lines => ({ vertices: [], edges: [], splines: [] });

export const makeSheet = (plane: IntersectionPlane): Sheet => ({
  plane: new IntersectionPlane(false).copy(plane),
  paths: [],
  drawn: makeLines(),
  erasing: makeLines(),
});

const roundHalfUp = (value: number) => Math.round(value) + 0;

/** Planes that share a key are one plane to the user, whichever way they look. */
export function keysOfPlane({ _constant: constant, _normal: { x, y, z } }: IntersectionPlane): [string, string] {
  const key = (side: number) =>
    [constant * 0.1, x * 10, y * 10, z * 10].map((value) => roundHalfUp(value * side)).join(';');
  return [key(1), key(-1)];
}

interface Sampled {
  vertexIds: string;
  smoothness: number;
  points: Vector3[];
}

/** Keeps the points of each curve until that curve changes. */
export class SplineSamples {
  #samples = new WeakMap<ProfileSpline, Sampled>();

  /** In the scene; a curve of one vertex has none yet. */
  read(spline: ProfileSpline, { vertices }: Lines): Vector3[] {
    if (spline.vertexIds.length < 2) return [];
    const [vertexIds, { smoothness }] = [spline.vertexIds.join(), spline];
    const kept = this.#samples.get(spline);
    if (kept?.vertexIds === vertexIds && kept.smoothness === smoothness) return kept.points;
    const points = sampleSpline(spline, vertices);
    this.#samples.set(spline, { vertexIds, smoothness, points });
    return points;
  }

  /** Vertices have moved. */
  forget(): void {
    this.#samples = new WeakMap();
  }
}
