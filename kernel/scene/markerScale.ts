import type { Object3D } from 'three';
import type { ViewCamera } from './viewCamera';

const REFERENCE_SIZE = 700;

/** What the preference for the size of helpers multiplies them by. */
export function helperSizeFactor(size: string): number {
  return { small: 1, medium: 1.5 }[size] ?? 2;
}

/**
 * The scale at which a marker keeps its apparent size, up to a cap that follows the workspace.
 * `distancePerUnit` is the distance at which it has scale 1 in perspective; while it is 0 only the cap counts.
 */
export function markerScale(camera: ViewCamera, marker: Object3D, distancePerUnit: number): number {
  const workspace = camera._workspaceSize / REFERENCE_SIZE;
  if (camera.inPerspectiveMode) {
    const distance = camera.position.distanceTo(marker.position);
    return Math.min(2.5 * workspace, distancePerUnit > 0 ? distance / distancePerUnit : Number.POSITIVE_INFINITY);
  }
  const scale = Math.min(6 * workspace, (workspace * 500) / (180 * camera.zoom));
  return scale < 1 ? scale ** 3 : scale;
}
