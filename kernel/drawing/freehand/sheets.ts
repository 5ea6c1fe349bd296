import type { Vector3 } from 'three';
import type { ProfileEdge, ProfileSpline, ProfileVertex } from '../../geometry/contracts';
import { IntersectionPlane } from '../../geometry/intersectionPlane';
import { sampleSpline } from '../../geometry/sketch/profileCurves';
import type { PathSet } from '../../profile/outlines/paths';

/** In millimetres; over the width of a workspace, a tilt by the other moves a plane about as far. */
const SAME_PLACE = 0.05;
const SAME_DIRECTION = 1e-8;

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

/** Whether both lie in one place, whichever way they look; plates a tenth of a millimetre apart are two. */
export const isSamePlane = (one: IntersectionPlane, other: IntersectionPlane): boolean =>
  one.distanceToVector(other._center) < SAME_PLACE && Math.abs(one._normal.dot(other._normal)) > 1 - SAME_DIRECTION;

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
