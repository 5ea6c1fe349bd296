import type { Matrix4, Vector3 } from 'three';
import {
  type EndMoves,
  findAngleMoves,
  findLengthMoves,
  findStretch,
  type MoveMode,
  moveVertices,
  readVertices,
  type VertexMove,
  writeVertices,
} from '../../../kernel/dimension/typedMoves';
import type { SceneObject } from '../../../kernel/geometry/contracts';
import { Services } from '../../core/services';
import type { ToolBackup } from '../../tools/toolBackup';
import { tryChange } from '../../tools/toolBackup';
import { moveObjects, transformObject } from '../objectMoves';
import type { MeasurePoint } from './measurePoint';

interface TypedChange {
  points: readonly MeasurePoint[];
  /** Millimetres, or degrees for three points. */
  value: number;
  moveMode: MoveMode;
  /** Objects move or stretch as a whole, instead of their vertices. */
  appliesToObjects: boolean;
}

/** Shorter ways are none: the value is the one that was measured. */
const NO_WAY = 1e-9;

/** A vertex, or a whole object, with its way. */
interface Moving {
  object: SceneObject;
  vertexId: number;
  way: Vector3;
}

function listMoving(ends: readonly MeasurePoint[], moves: EndMoves): Moving[] {
  return ends.flatMap((point, at) => {
    const object = point.findObject();
    const way = moves[at];
    return object && way.length() > NO_WAY ? { object, vertexId: point.vertexId, way } : [];
  });
}

/** In place, since a copy of a large object takes long: what was written is put back by hand. */
function moveInPlace(moving: readonly Moving[], keepInside: () => void): void {
  const byObject = new Map<SceneObject, VertexMove[]>();
  for (const { object, ...move } of moving) byObject.set(object, [...(byObject.get(object) ?? []), move]);
  const before = [...byObject].map(([object, moves]) => {
    const ids = moves.map(({ vertexId }) => vertexId);
    return { object, ids, places: readVertices(object, ids) };
  });
  try {
    for (const [object, moves] of byObject) {
      moveVertices(object, moves);
      object.updateDimensions();
    }
    keepInside();
  } catch (error) {
    for (const { object, ids, places } of before) {
      writeVertices(object, ids, places);
      object.updateDimensions();
    }
    throw error;
  }
}

function record(objects: readonly SceneObject[], change: (backup: ToolBackup) => void): boolean {
  const { undoRedoLogService, threejsService, mainService, eventManagerService } = Services;
  const usage = undoRedoLogService.beginCurrentToolUsageForUndo('measurements');
  usage.captureCurrentSelection().objectsUpdated(objects);
  if (!tryChange(objects, change)) return false;
  for (const object of objects) threejsService.selectObject(object);
  usage.operationCompleted();
  mainService.updateHolder();
  eventManagerService.objectTransformationCompleted();
  eventManagerService.sceneUpdated();
  return true;
}

const keepInWorkspace = (objects: readonly SceneObject[]) =>
  void Services.snapService.adjustObjectPositionToGridSize(objects);

function stretch(object: SceneObject, matrix: Matrix4): boolean {
  return record([object], ({ objects: [backup] }) => {
    transformObject(backup, matrix);
    keepInWorkspace([object]);
  });
}

/** Makes the model fit a value that was typed over a measured one; false when that failed and all is as before. */
export function applyTypedChange({ points, value, moveMode, appliesToObjects }: TypedChange): boolean {
  const places = points.map(({ position }) => position);
  const ends = [points[0], points[points.length - 1]] as const;
  const isAngle = points.length === 3;
  const moves = isAngle
    ? findAngleMoves(places, value, moveMode, points[0].planeNormal)
    : findLengthMoves(places[0], places[1], value, moveMode);
  const moving = listMoving(ends, moves);
  if (moving.length === 0) return true;
  const objects = [...new Set(moving.map(({ object }) => object))];
  if (isAngle || !appliesToObjects) return record(objects, () => moveInPlace(moving, () => keepInWorkspace(objects)));
  const [owner, other] = ends.map((end) => end.findObject());
  if (owner && owner === other) return stretch(owner, findStretch(places[0], places[1], value, moveMode));
  return record(objects, () => {
    for (const { object, way } of moving) moveObjects([object], way);
    keepInWorkspace(objects);
  });
}
