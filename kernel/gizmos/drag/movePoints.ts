import { Box3, Matrix4, Vector3 } from 'three';
import type { SceneObject } from '../../geometry/contracts';
import type { Transformations } from '../transformations';
import { copyPositions } from './dragStart';
import type { IndividualGroup } from './individualGroups';

/** Moves a point in place; `vertex` is its number in the object. */
export type MovePoint = (point: Vector3, vertex: number) => void;

/** Where the points are taken from: as they were at the start, or as they are. */
type PointSource = 'start' | 'current';

const point = new Vector3();
const low = new Vector3();
const high = new Vector3();
const worldBox = new Box3();
const shift = new Vector3();
const plainMatrix = new Matrix4();
let moved = new Float64Array(0);

function write({ geometry }: SceneObject, ids: readonly number[] | undefined, count: number): void {
  if (!geometry.isMesh()) {
    const vertices = geometry.getVertices();
    for (let index = 0; index < count; index++) vertices[ids?.[index] ?? index].fromArray(moved, index * 3);
    geometry.updateRenderingBuffers();
    return;
  }
  const vertices = geometry.getVertices();
  if (ids)
    for (let index = 0; index < count * 3; index++) vertices[ids[(index / 3) | 0] * 3 + (index % 3)] = moved[index];
  else vertices.set(moved.subarray(0, count * 3));
  geometry.updateRenderingBuffers(ids ? geometry.facesFromVertices(ids) : null, true);
}

/**
 * Moves vertices of one object and fills `box` with their new bounds, in the object's own coordinates. Nothing is
 * written when one of them would land nowhere.
 */
function movePoints(
  object: SceneObject,
  ids: readonly number[] | undefined,
  start: Float64Array | undefined,
  move: MovePoint,
  box: Box3,
): boolean {
  const { geometry } = object;
  const count = ids?.length ?? geometry.getVertexAmount();
  if (moved.length < count * 3) moved = new Float64Array(count * 3);
  const positions = start ?? (geometry.isMesh() ? geometry.getVertices() : copyPositions(object));
  low.setScalar(Number.POSITIVE_INFINITY);
  high.setScalar(Number.NEGATIVE_INFINITY);
  for (let index = 0; index < count; index++) {
    const vertex = ids ? ids[index] : index;
    point.set(positions[vertex * 3], positions[vertex * 3 + 1], positions[vertex * 3 + 2]);
    move(point, vertex);
    if (!Number.isFinite(point.x + point.y + point.z)) return false;
    low.min(point);
    high.max(point);
    moved[index * 3] = point.x;
    moved[index * 3 + 1] = point.y;
    moved[index * 3 + 2] = point.z;
  }
  box.set(low, high);
  write(object, ids, count);
  return true;
}

/** For rules that are written in world coordinates. */
export function inWorld(matrix: Matrix4, move: MovePoint): MovePoint {
  // Mostly an object is only moved, and then two sums do in place of two products.
  shift.setFromMatrixPosition(matrix);
  if (plainMatrix.makeTranslation(shift).equals(matrix)) {
    const { x, y, z } = shift;
    return (point, vertex) => {
      point.set(point.x + x, point.y + y, point.z + z);
      move(point, vertex);
      point.set(point.x - x, point.y - y, point.z - z);
    };
  }
  const inverse = matrix.clone().invert();
  return (local, vertex) => {
    move(local.applyMatrix4(matrix), vertex);
    local.applyMatrix4(inverse);
  };
}

const setBounds = ({ geometry }: SceneObject, box: Box3) => {
  geometry.boundingBox = (geometry.boundingBox ?? new Box3()).copy(box);
};

/** Moves every vertex of the objects that are being transformed. */
export function moveObjects(
  { _parameters }: Transformations,
  source: PointSource,
  makeMove: (object: SceneObject, index: number) => MovePoint,
): void {
  const box = new Box3();
  for (const [index, object] of _parameters._objects.entries()) {
    const start = source === 'start' ? _parameters._positions[index] : undefined;
    if (movePoints(object, undefined, start, makeMove(object, index), box)) setBounds(object, box);
  }
}

/** Moves the vertices of the picked region and keeps its bounds. */
export function moveRegion(
  { _parameters, _regionParameters: region }: Transformations,
  source: PointSource,
  makeMove: (object: SceneObject) => MovePoint,
): void {
  const { _mesh: object, _verticesToTransform: ids } = region;
  if (!object || ids.length === 0) return;
  const start = source === 'start' ? _parameters._positions[_parameters._objects.indexOf(object)] : undefined;
  if (!movePoints(object, ids, start, makeMove(object), worldBox)) return;
  worldBox.applyMatrix4(object.matrixWorld);
  region._min.copy(worldBox.min);
  region._max.copy(worldBox.max);
}

/** Moves each group of the selection by its own rule; a group without one stays. */
export function moveGroups(
  controller: Transformations,
  source: PointSource,
  makeMove: (group: IndividualGroup, object: SceneObject) => MovePoint | undefined,
): void {
  const { _parameters, _regionParameters: region } = controller;
  const isRegion = controller.getSelectionMode() === 'region';
  const box = new Box3();
  const objectBox = new Box3();
  worldBox.makeEmpty();
  for (const [index, object] of _parameters._objects.entries()) {
    const start = source === 'start' ? _parameters._positions[index] : undefined;
    objectBox.makeEmpty();
    for (const group of Object.values(region._individualGroups?.[object.uuid] ?? {})) {
      if (group.vertexGroup.length === 0) continue;
      const move = makeMove(group, object);
      if (move && movePoints(object, group.vertexGroup, start, move, box)) {
        group.min.copy(box.min);
        group.max.copy(box.max);
      }
      objectBox.expandByPoint(group.min).expandByPoint(group.max);
    }
    if (objectBox.isEmpty()) continue;
    if (!isRegion) setBounds(object, objectBox);
    worldBox.union(objectBox.applyMatrix4(object.matrixWorld));
  }
  if (!isRegion || worldBox.isEmpty()) return;
  region._min.copy(worldBox.min);
  region._max.copy(worldBox.max);
}
