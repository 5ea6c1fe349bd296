import { Vector3 } from 'three';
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

/**
 * Handles that were placed by hand go with the objects when these are moved by something else than the handles. Call it
 * before the move, and the answer afterwards.
 */
export function holdOrigin(controller: Transformations, objects: readonly SceneObject[]): () => void {
  const foothold = controller.isPlacedByHand && findNearestVertex(objects, controller._origin);
  if (!foothold) return () => {};
  return () => {
    const { object, vertex, place } = foothold;
    if (vertex >= object.geometry.getVertexAmount()) return;
    object.updateMatrixWorld();
    const way = readVertex(object, vertex, new Vector3()).sub(place);
    const { _intersectionData: picked, _origin } = controller;
    const isRefound =
      picked && REFOUND.includes(picked.type) && objects.some(({ uuid }) => uuid === picked.object.uuid);
    const grip = isRefound && findMagnetGrip(picked);
    controller.keepManualOrigin(grip ? grip.point : way.add(_origin));
    controller.updatePivotPosition();
  };
}
