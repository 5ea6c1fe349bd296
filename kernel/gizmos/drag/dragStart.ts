import type { Vector3 } from 'three';
import type { SceneObject } from '../../geometry/contracts';
import { bakeObject, renewNormals } from '../../mesh/placement/baking';
import type { HandleSet } from '../handles/handleSet';
import type { Transformations } from '../transformations';
import type { DragParameters } from './dragParameters';

/** These move vertices against each other, so they work from where each vertex was. */
const DEFORMING: readonly string[] = ['bend', 'taper', 'scale', 'inflate', 'twist', 'flatten', 'skew'];

interface Box {
  readonly min: Vector3;
  readonly center: Vector3;
  readonly max: Vector3;
  size(): Vector3;
}

/** x, y, z per vertex, in full precision: a rounded copy would shift what should stay. */
export function copyPositions({ geometry }: SceneObject): Float64Array {
  if (geometry.isMesh()) return geometry.getVertices().slice();
  const positions = new Float64Array(geometry.getVertexAmount() * 3);
  for (const [index, vertex] of geometry.getVertices().entries()) vertex.toArray(positions, index * 3);
  return positions;
}

export function copyNormals({ geometry }: SceneObject): Float64Array {
  if (geometry.isMesh()) return geometry.getVertexNormals().slice();
  const normals = new Float64Array(geometry.getVertexAmount() * 3);
  for (const [index, { _normal }] of geometry.getVertices().entries()) _normal.toArray(normals, index * 3);
  return normals;
}

function captureShape(parameters: DragParameters): void {
  parameters._positions = parameters._objects.map(copyPositions);
  parameters._vertexNormals = parameters._objects.map(copyNormals);
}

function copyBox(parameters: DragParameters, box: Box): void {
  parameters._size.copy(box.size());
  parameters._center.copy(box.center);
  parameters._min.copy(box.min);
  parameters._max.copy(box.max);
}

function heightAcross({ min, max }: Box, plane: HandleSet['_bendingPlane']): number {
  if (plane === 'xy') return max.z - min.z;
  return plane === 'yz' ? max.x - min.x : max.y - min.y;
}

const needsShape = ({ _individualTransformation, _manualTransformationDirection }: HandleSet) =>
  _individualTransformation || _manualTransformationDirection;

/** The selection along the axes of a set that works in a frame of its own. */
function measureFrame(controller: Transformations, set: HandleSet): void {
  if (set._manualTransformationDirection) {
    if (controller.getSelectionMode() === 'region') controller.updateLocalSize();
    else controller.updateDirectionalSize();
  }
  if (set._localTransformation) controller.updateLocalSize();
}

/** Handles work along the scene's axes, so a stored turn or scale goes into the vertices first. */
function settle(object: SceneObject): void {
  const { quaternion, scale } = object;
  const isPlain = Math.abs(quaternion.w) === 1 && scale.x === 1 && scale.y === 1 && scale.z === 1;
  if (isPlain) return;
  bakeObject(object);
  renewNormals(object);
}

/** Notes how the selection stands, before a drag or a typed change of it. */
export function captureStart(
  controller: Transformations,
  objects: readonly SceneObject[],
  mode: string,
  isTyped: boolean,
): void {
  const { _parameters: parameters, _surroundingBox: box, _activeTransformation: active } = controller;
  const shown = controller._modeMap.get(mode);
  parameters._objects = [...objects];
  parameters._positions = [];
  parameters._vertexNormals = [];
  if (mode !== 'move' || controller.getSelectionMode() === 'region') for (const object of objects) settle(object);
  parameters._matrices = objects.map((object) => {
    object.updateMatrix();
    return object.matrix.clone();
  });
  parameters._avgVertexNormals = objects.map(({ geometry }) => geometry.getAverageVertexNormal().clone());
  copyBox(parameters, box);
  if (shown) parameters._dimensions.copy(shown._dimensions);
  controller.updateTransformationPivot(parameters._pivot);
  parameters._axisHeight = heightAcross(box, (shown ?? active)?._bendingPlane);
  parameters._reach = 0;
  const isDeformed = DEFORMING.includes(mode) || (!isTyped && active !== undefined && needsShape(active));
  if (isDeformed) captureShape(parameters);
  const framed = shown ?? active;
  if (framed) measureFrame(controller, framed);
  if (shown?._individualTransformation) controller.groupForIndividualTransformation();
  parameters._tdelta.set(0, 0, 0);
  parameters._pangle = 0;
}

/** The selection was changed between drags: its new state is the start. */
export function refreshStart(controller: Transformations, mode: string): void {
  const { _parameters: parameters, _surroundingBox: box, _activeTransformation: active } = controller;
  for (const [index, object] of parameters._objects.entries()) {
    object.updateMatrix();
    parameters._matrices[index]?.copy(object.matrix);
  }
  copyBox(parameters, box);
  controller.updateTransformationPivot(parameters._pivot);
  parameters._axisHeight = heightAcross(box, active?._bendingPlane);
  if ((active?._name ?? mode) === 'bend') parameters._positions = parameters._objects.map(copyPositions);
  if (active) measureFrame(controller, active);
  parameters._tdelta.set(0, 0, 0);
  parameters._dimensions.set(0, 0, 0);
  parameters._pangle = 0;
}
