import { Line3, Triangle, Vector3 } from 'three';
import { GEOM_TOLERANCE } from '../../base/constants';
import type { SceneObject } from '../../geometry/contracts';
import { placeInScene } from '../../geometry/meshElements';
import { type HoverRecord, isSceneObject } from './hoverSnap';

/** A spot of an object as shares of some of its vertices: it goes along wherever these are moved. */
export interface SurfaceSpot {
  readonly vertices: readonly number[];
  readonly shares: readonly number[];
}

/** What the handles were placed on, and where. */
export interface Placement extends HoverRecord {
  object: SceneObject;
  spot: SurfaceSpot;
}

const corner = new Vector3();

/** `vertices` are those of the face or line that the point lies on. */
function findSurfaceSpot(object: SceneObject, vertices: readonly number[], point: Vector3): SurfaceSpot {
  const places = vertices.map((vertex) => placeInScene(object, vertex));
  const spots = vertices.slice(2).flatMap((_, at): SurfaceSpot[] => {
    const corners = [0, at + 1, at + 2];
    const [a, b, c] = corners.map((place) => places[place]);
    const shares = Triangle.getBarycoord(point, a, b, c, new Vector3());
    return shares ? [{ vertices: corners.map((place) => vertices[place]), shares: shares.toArray() }] : [];
  });
  const [first, last] = [places[0], places[places.length - 1]];
  const share = first === last ? 0 : new Line3(first, last).closestPointToPointParameter(point, true);
  const onLine = { vertices: [vertices[0], vertices[vertices.length - 1]], shares: [1 - share, share] };
  // The triangle that the point lies in, or misses by the least.
  return spots.sort((one, other) => Math.min(...other.shares) - Math.min(...one.shares))[0] ?? onLine;
}

export function placeOfSpot(object: SceneObject, { vertices, shares }: SurfaceSpot): Vector3 {
  const place = new Vector3();
  for (const [at, vertex] of vertices.entries()) {
    place.addScaledVector(placeInScene(object, vertex, corner), shares[at]);
  }
  return place;
}

/** Nothing where the point is not what was hovered last. */
export function describePlacement(hovered: HoverRecord | undefined, point: Vector3): Placement | undefined {
  if (!hovered || hovered.point.distanceTo(point) > GEOM_TOLERANCE) return undefined;
  const { object, vertexId } = hovered;
  const vertices = vertexId >= 0 ? [vertexId] : hovered.vertices;
  if (!vertices?.length || !isSceneObject(object)) return undefined;
  return { ...hovered, object, spot: findSurfaceSpot(object, vertices, point) };
}
