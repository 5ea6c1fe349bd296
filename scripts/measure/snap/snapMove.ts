import { Quaternion, Vector3 } from 'three';
import { turnAbout } from '../../../kernel/dimension/alignFrames';
import { readVertices, writeVertices } from '../../../kernel/dimension/typedMoves';
import type { SceneObject } from '../../../kernel/geometry/contracts';
import { Services } from '../../core/services';
import type { UndoRedoOperation } from '../../history/undoRedoOperation';
import { region } from '../../selection/regions/regionRecord';
import { tellFailure } from '../../tools/longWork';
import { type ToolBackup, tryChange } from '../../tools/toolBackup';
import { moveObjects, transformObject } from '../objectMoves';
import type { SnapOrigin, SnapSettings } from './snapOrigin';

interface SnapMove {
  /** Where the origin goes. */
  destination: Vector3;
  /** Of the surface there, for the magnet to stand the selection on. */
  normal: Vector3 | undefined;
  copies: boolean;
  collapses: boolean;
  /** What an undo gives back. */
  settings: SnapSettings;
}

const isRegionMode = () => Services.mainService.isRegionSelectionModeOn();

/** The one selected object, while vertices of it are picked. */
export function findCollapsible(): SceneObject | undefined {
  const [object, ...others] = Services.threejsService.getSelectedObjects();
  const { _mesh, _verticesToTransform } = region();
  return others.length === 0 && _mesh === object && _verticesToTransform.length > 0 ? object : undefined;
}

/** They lie on each other and stay apart. */
function collapse({ objects: [backup] }: ToolBackup, point: Vector3): void {
  const { object } = backup;
  const ids = [...region()._verticesToTransform];
  backup.editableGeometry();
  const place = point.clone().applyMatrix4(object.matrix.clone().invert());
  writeVertices(
    object,
    ids,
    ids.map(() => place),
  );
  object.updateDimensions();
}

function moveRegion({ objects: [backup] }: ToolBackup, way: Vector3): void {
  const { object } = backup;
  const ids = [...region()._verticesToTransform];
  backup.editableGeometry();
  const local = way.clone().applyMatrix4(object.matrix.clone().setPosition(0, 0, 0).invert());
  writeVertices(
    object,
    ids,
    readVertices(object, ids).map((place) => place.add(local)),
  );
  object.updateDimensions();
}

function moveSelection(backup: ToolBackup, origin: SnapOrigin, { destination, normal }: SnapMove): void {
  const way = destination.clone().sub(origin.readPoint());
  if (isRegionMode()) {
    moveRegion(backup, way);
    return;
  }
  moveObjects(
    backup.objects.map(({ object }) => object),
    way,
  );
  if (!normal) return;
  const turn = new Quaternion().setFromUnitVectors(origin.sideDown.clone().negate(), normal);
  // A turn of nothing would still write all vertices anew.
  if (Math.abs(turn.w) > 1 - 1e-12) return;
  for (const one of backup.objects) transformObject(one, turnAbout(destination, turn));
}

/** Adds the copies to the scene and selects them; none when the selection can't be copied, of which the user was told. */
async function copySelection(usage: UndoRedoOperation): Promise<SceneObject[]> {
  const { dragCopyService, threejsService, regionSelectionService: regions } = Services;
  const known = new Set(threejsService.getAllRealObjects());
  try {
    const copies = (await dragCopyService.copySelected(usage)).flatMap(
      ({ uuid }) => threejsService.getObjectByUUID(uuid) ?? [],
    );
    if (copies.length === 0) return [];
    if (regions.hasSelection()) regions.deselectRegions();
    threejsService.deselectAllObjects(true);
    threejsService.selectObjects(copies);
    return copies;
  } catch (error) {
    threejsService.deleteObjects(threejsService.getAllRealObjects((object) => !known.has(object)));
    globalThis.reportAppError(error);
    tellFailure(error);
    return [];
  }
}

/**
 * Puts the selection, or a copy of it, onto a point as one step of the history. Answers how far it was moved back into
 * the workspace, or undefined when nothing was done.
 */
export async function applySnap(origin: SnapOrigin, move: SnapMove): Promise<Vector3 | undefined> {
  const { threejsService, undoRedoLogService, regionSelectionService, mainService, snapService } = Services;
  const { tutorialRecordService: recorder, eventManagerService: events } = Services;
  const usage = undoRedoLogService.beginCurrentToolUsageForUndo('snap').captureCurrentSelection();
  const before = [...threejsService.getSelectedObjects()];
  const copies = move.copies ? await copySelection(usage) : [];
  if (move.copies && copies.length === 0) return undefined;
  const objects = move.copies ? copies : before;
  let pushed = new Vector3();
  const isDone = tryChange(objects, (backup) => {
    if (move.collapses) collapse(backup, move.destination);
    else moveSelection(backup, origin, move);
    mainService.updateHolder();
    if (!move.collapses) pushed = snapService.adjustObjectPositionToGridSize(objects) || pushed;
    if (!move.copies) backup.recordIn(usage);
  });
  if (!isDone) {
    if (move.copies) {
      threejsService.deleteObjects(copies);
      threejsService.selectObjects(before);
    }
    return undefined;
  }
  // The snapshots of a recording hold the settings already.
  if (!recorder.getTutorialRecordingStatus()) usage.toolSettingsChanged('snap', move.settings);
  regionSelectionService.updateSelection();
  mainService.updateHolder();
  usage.operationCompleted();
  regionSelectionService.toggleVertexVisibility();
  events.objectTransformationCompleted();
  events.sceneUpdated();
  return pushed;
}
