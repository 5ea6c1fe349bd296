import { Vector3 } from 'three';
import { GEOM_TOLERANCE } from '../base/constants';
import type { SceneObject } from '../geometry/contracts';
import { findMagnetGrip } from './snapping/magnetGrip';
import type { Transformations } from './transformations';

/** These places are found again on the object; others are only known in the scene. */
const REFOUND: readonly string[] = ['vertex', 'edgeMiddle', 'faceMiddle'];

const candidate = new Vector3();

interface Foothold {
  object: SceneObject;
  vertex: number;
  place: Vector3;
}

function readVertex({ geometry, matrixWorld }: SceneObject, vertex: number, out: Vector3): Vector3 {
  if (geometry.isMesh()) out.fromArray(geometry.getVertices(), vertex * 3);
  else out.copy(geometry.getVertices()[vertex]);
  return out.applyMatrix4(matrixWorld);
}

function findNearestVertex(objects: readonly SceneObject[], point: Vector3): Foothold | undefined {
  let nearest: Foothold | undefined;
  let least = Number.POSITIVE_INFINITY;
  for (const object of objects) {
    for (let vertex = 0; vertex < object.geometry.getVertexAmount(); vertex++) {
      const distance = readVertex(object, vertex, candidate).distanceToSquared(point);
      if (distance >= least) continue;
      least = distance;
      nearest = { object, vertex, place: candidate.clone() };
    }
  }
  return nearest;
}

/** The corner or middle that the handles were placed on, where it is now; an undo may have made its object anew. */
function refindPlace({ _placedOn }: Transformations, objects: readonly SceneObject[]): Vector3 | undefined {
  const object = objects.find(({ uuid }) => uuid === _placedOn?.object.uuid);
  if (!_placedOn || !object || !REFOUND.includes(_placedOn.type)) return undefined;
  return findMagnetGrip({ ..._placedOn, object })?.point;
}

function standsOnOther({ _placedOn, _origin }: Transformations, objects: readonly SceneObject[]): boolean {
  if (!_placedOn || objects.some(({ uuid }) => uuid === _placedOn.object.uuid)) return false;
  const grip = findMagnetGrip(_placedOn);
  return !!grip && grip.point.distanceTo(_origin) < GEOM_TOLERANCE;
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
    const way = readVertex(object, vertex, new Vector3()).sub(place);
    bringOrigin(controller, refindPlace(controller, objects) ?? way.add(controller._origin));
  };
}

/** For objects that were turned or stretched: only a corner or middle of theirs says where the handles belong. */
export function refindOrigin(controller: Transformations, objects: readonly SceneObject[]): void {
  const place = controller._manualPositionEnabled && refindPlace(controller, objects);
  if (place) bringOrigin(controller, place);
}
