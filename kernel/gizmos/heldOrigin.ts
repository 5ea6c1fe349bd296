import { Vector3 } from 'three';
import { GEOM_TOLERANCE } from '../base/constants';
import type { SceneObject } from '../geometry/contracts';
import { placeInScene } from '../geometry/meshElements';
import { placeOfSpot } from './snapping/surfaceSpot';
import type { Transformations } from './transformations';

const candidate = new Vector3();

interface Foothold {
  object: SceneObject;
  vertex: number;
  place: Vector3;
}

function findNearestVertex(objects: readonly SceneObject[], point: Vector3): Foothold | undefined {
  let nearest: Foothold | undefined;
  let least = Number.POSITIVE_INFINITY;
  for (const object of objects) {
    for (let vertex = 0; vertex < object.geometry.getVertexAmount(); vertex++) {
      const distance = placeInScene(object, vertex, candidate).distanceToSquared(point);
      if (distance >= least) continue;
      least = distance;
      nearest = { object, vertex, place: candidate.clone() };
    }
  }
  return nearest;
}

/** Where the spot is now that the handles were placed on; an undo may have made its object anew. */
function refindPlace({ _placedOn }: Transformations, objects: readonly SceneObject[]): Vector3 | undefined {
  const object = objects.find(({ uuid }) => uuid === _placedOn?.object.uuid);
  if (!_placedOn || !object) return undefined;
  const isThere = _placedOn.spot.vertices.every((vertex) => vertex < object.geometry.getVertexAmount());
  return isThere ? placeOfSpot(object, _placedOn.spot) : undefined;
}

function standsOnOther(controller: Transformations, objects: readonly SceneObject[]): boolean {
  const { _placedOn, _origin } = controller;
  if (!_placedOn || objects.some(({ uuid }) => uuid === _placedOn.object.uuid)) return false;
  const place = refindPlace(controller, [_placedOn.object]);
  return !!place && place.distanceTo(_origin) < GEOM_TOLERANCE;
}

function bringOrigin(controller: Transformations, place: Vector3): void {
  controller.keepManualOrigin(place);
  controller.updatePivotPosition();
}

/**
 * Handles that were placed by hand go with the objects when these are moved by something else than the handles. Call it
 * before the move, and the answer afterwards.
 */
export function holdOrigin(controller: Transformations, objects: readonly SceneObject[]): () => void {
  if (!controller._manualPositionEnabled || standsOnOther(controller, objects)) return () => {};
  const foothold = findNearestVertex(objects, controller._origin);
  if (!foothold) return () => {};
  return () => {
    const { object, vertex, place } = foothold;
    if (vertex >= object.geometry.getVertexAmount()) return;
    object.updateMatrixWorld();
    const way = placeInScene(object, vertex).sub(place);
    bringOrigin(controller, refindPlace(controller, objects) ?? way.add(controller._origin));
  };
}

/** Handles that were placed by hand, and have stood by the box since, go back: to their spot, wherever that is now. */
export function returnOrigin(controller: Transformations, objects: readonly SceneObject[]): void {
  if (controller._manualPositionEnabled) return;
  controller._manualPositionEnabled = true;
  bringOrigin(controller, refindPlace(controller, objects) ?? controller._manualOrgin);
}

/** For objects that were turned or stretched: only a spot of theirs says where the handles belong. */
export function refindOrigin(controller: Transformations, objects: readonly SceneObject[]): void {
  const place = controller._manualPositionEnabled && refindPlace(controller, objects);
  if (place) bringOrigin(controller, place);
}
