import { Vector3 } from 'three';
import type { Profile } from '../../kernel/geometry/contracts';
import { IntersectionPlane } from '../../kernel/geometry/intersectionPlane';
import { type LineIds, linesOf, mapLineKinds } from '../../kernel/region/elements';
import { type Frustum, touchesLine } from '../../kernel/region/frustum';
import { Services } from '../core/services';

/** Two opposite corners, in pixels of the whole canvas. */
export type Corners = [x1: number, y1: number, x2: number, y2: number];

/** By the uuid of a sketch; only those with a hit are there. */
export type ProfileHits = Record<string, LineIds>;

/** What lies behind a rectangle on the screen. */
interface FrustumSelectionService {
  /** Left, bottom, right and top; the next call writes over them. */
  initPlanes(...corners: Corners): Frustum;
  /** Answers before it returns. */
  frustumCheckForProfiles(...args: [...Corners, profiles: readonly Profile[], done: (hits: ProfileHits) => void]): void;
}

declare module '../core/services' {
  interface ServiceMap {
    frustumSelectionService: FrustumSelectionService;
  }
}

/** In pixels: a rectangle without width would have sides without a direction. */
const LEAST_EXTENT = 0.01;

const planes = Array.from({ length: 4 }, () => new IntersectionPlane(false));
const along = new Vector3();
const across = new Vector3();

export const orderCorners = (...[x1, y1, x2, y2]: Corners): Corners => [
  Math.min(x1, x2),
  Math.min(y1, y2),
  Math.max(x1, x2),
  Math.max(y1, y2),
];

export const hasExtent = (...[x1, y1, x2, y2]: Corners): boolean => x1 !== x2 || y1 !== y2;

function initPlanes(...corners: Corners): Frustum {
  const camera = Services.cameraService.getCamera();
  const { offsetWidth: width, offsetHeight: height } = Services.rendererService.canvas;
  const [left, top, x2, y2] = orderCorners(...corners);
  const [right, bottom] = [Math.max(x2, left + LEAST_EXTENT), Math.max(y2, top + LEAST_EXTENT)];
  const depth = camera.inPerspectiveMode ? 0.5 : (camera.near + camera.far) / (camera.near - camera.far);
  const place = (x: number, y: number) =>
    new Vector3((2 * x) / width - 1, 1 - (2 * y) / height, depth).unproject(camera);
  const points = [place(left, top), place(left, bottom), place(right, bottom), place(right, top)];
  for (const [index, point] of points.entries()) {
    if (camera.inPerspectiveMode) along.subVectors(point, camera.position);
    else camera.getWorldDirection(along);
    across.subVectors(points[(index + 1) % points.length], point);
    planes[index].setFromPointAndNormal(point, along.cross(across).normalize());
  }
  return planes;
}

function findProfileHits(frustum: Frustum, profiles: readonly Profile[]): ProfileHits {
  const hits: ProfileHits = {};
  for (const profile of profiles) {
    const lines = mapLineKinds((kind) =>
      linesOf(profile.geometry, kind).flatMap((line, id) => (touchesLine(frustum, profile, line) ? id : [])),
    );
    if (lines.some((ids) => ids.length > 0)) hits[profile.uuid] = lines;
  }
  return hits;
}

Services.addFactory(
  'frustumSelectionService',
  (): FrustumSelectionService => ({
    initPlanes,
    frustumCheckForProfiles: (x1, y1, x2, y2, profiles, done) =>
      done(hasExtent(x1, y1, x2, y2) ? findProfileHits(initPlanes(x1, y1, x2, y2), profiles) : {}),
  }),
);
