import { Vector3 } from 'three';
import { findTurn, turnAbout } from '../../../kernel/dimension/alignFrames';
import type { SceneObject } from '../../../kernel/geometry/contracts';
import { Services } from '../../core/services';
import { tryChange } from '../../tools/toolBackup';
import { moveObjects, transformObject } from '../objectMoves';
import type { AlignElements, ElementMode } from './alignElements';

interface AlignOptions {
  mode: ElementMode;
  /** In millimetres. */
  offset: Vector3;
  /** Along the axes of the reference edge instead of those of the scene. */
  isOffsetLocal: boolean;
  /** Otherwise the selection is only turned. */
  translates: boolean;
}

function findWay(elements: AlignElements, { mode, offset, isOffsetLocal }: AlignOptions): Vector3 {
  const { plane, originPoint } = elements;
  if (mode === 'plane') {
    const point = originPoint ?? new Vector3();
    return offset.clone().addScaledVector(plane._normal, -plane.distanceToVectorWithoutAbs(point));
  }
  const along = isOffsetLocal ? offset.clone().transformDirection(elements.readLocalFrame()) : offset.clone();
  if (isOffsetLocal) along.setLength(offset.length());
  return along.add(elements.anchored('reference').anchor).sub(elements.anchored('origin').anchor);
}

/** The reference object keeps its place beside the selection, unless it is a part of it. */
function keepInWorkspace(selected: readonly SceneObject[], reference: SceneObject | undefined): void {
  const { mainService, snapService, threejsService } = Services;
  const readMiddle = () => threejsService.getObjectsContainerBox(selected).getCenter(new Vector3());
  mainService.updateHolder();
  const before = readMiddle();
  snapService.adjustPositionToGridSize();
  if (reference && !selected.includes(reference)) moveObjects([reference], readMiddle().sub(before));
}

/** Lays the selection against the reference as one step of the history; false when that failed and all is as before. */
export function applyAlignment(elements: AlignElements, options: AlignOptions): boolean {
  const { threejsService, undoRedoLogService, mainService, eventManagerService } = Services;
  const selected = [...threejsService.getSelectedObjects()];
  const { referenceObject } = elements;
  const usage = undoRedoLogService.beginCurrentToolUsageForUndo('align');
  const objects = referenceObject ? [...new Set([...selected, referenceObject])] : selected;
  const isDone = tryChange(objects, (backup) => {
    const way = findWay(elements, options);
    if (options.mode === 'angle') {
      const origin = elements.anchored('origin');
      const turn = turnAbout(origin.anchor, findTurn(origin.direction, elements.anchored('reference').direction));
      for (const one of backup.objects) if (selected.includes(one.object)) transformObject(one, turn);
    }
    if (options.mode === 'plane' || options.translates) moveObjects(selected, way);
    keepInWorkspace(selected, referenceObject);
    backup.recordIn(usage);
  });
  if (!isDone) {
    for (const object of objects) object.updateDimensions();
    return false;
  }
  usage.operationCompleted();
  mainService.updateHolder();
  eventManagerService.objectTransformationCompleted();
  eventManagerService.sceneUpdated();
  return true;
}
