import { listPathObjects } from '../../../kernel/algorithms/followPath/pathWalk';
import type { PathObject } from '../../../kernel/algorithms/pathObject';
import type { SceneObject } from '../../../kernel/geometry/contracts';
import { isMesh } from '../../../kernel/geometry/isMesh';
import { createRawProfileGeometry } from '../../../kernel/profile/rawProfile';

/** The object that moves and the paths that it follows. */
export interface FollowPathTask {
  moved: SceneObject;
  isSolid: boolean;
  /** In the scene. */
  paths: PathObject[];
  shortest: number;
  hasOpenPath: boolean;
}

/** Of two sketches the first moves; beside a solid the sketch is the path. */
export function findTask([first, second]: readonly SceneObject[]): FollowPathTask {
  const [moved, path] = !isMesh(first) && isMesh(second) ? [second, first] : [first, second];
  if (isMesh(path)) throw new Error(`"${path.name}" is no sketch to follow.`);
  const raw = createRawProfileGeometry(path.geometry);
  path.updateMatrix();
  for (const vertex of raw.getVertices()) vertex.applyMatrix4(path.matrix);
  const paths = listPathObjects(raw);
  return {
    moved,
    isSolid: isMesh(moved),
    paths,
    shortest: Math.min(...paths.map(({ totalDistance }) => totalDistance)),
    hasOpenPath: paths.some(({ closedPath }) => !closedPath),
  };
}
