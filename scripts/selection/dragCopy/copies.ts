import { Box3, Vector3 } from 'three';
import type { PlainPoint, SceneObject } from '../../../kernel/geometry/contracts';
import { Services } from '../../core/services';
import { canCopyPicked, duplicatePicked } from '../../edit/copyService';
import type { UndoRedoOperation } from '../../history/undoRedoOperation';
import type { CopyRecord } from '../../scene/objects/objectCopying';
import { longWork } from '../../tools/longWork';
import { listSelectedInTutorialOrder } from '../../tools/tutorialGate';
import { measureExactly } from '../../transform/exactBox';
import type { TutorialSnapshot } from '../../tutorials/tutorialRecordService';

const QUIET_TIME = 1000;

export const canCopySelection = (): boolean => !Services.mainService.isRegionSelectionModeOn() || canCopyPicked();

/** The copies lie on their originals. */
export async function copySelected(undoAction?: UndoRedoOperation): Promise<CopyRecord[]> {
  const { mainService, threejsService } = Services;
  if (!canCopySelection()) return [];
  if (mainService.isRegionSelectionModeOn()) return duplicatePicked(null, false, 1, false, undoAction, null, true);
  const records: CopyRecord[] = [];
  for (const original of listSelectedInTutorialOrder()) {
    records.push(...(await threejsService.duplicateObjects(original, null, 1, false, false, undoAction, true)));
  }
  return records;
}

/** Copies of the selection that are moved together, and become one step of the history. */
export class Copies {
  readonly #making: Promise<boolean>;
  readonly #action = Services.undoRedoLogService.beginActionForUndo('dragCopy').captureCurrentSelection();
  readonly #known = new Set(Services.threejsService.getAllRealObjects());
  #copies: { object: SceneObject; base: Vector3 }[] = [];
  /** Around all of them, where they were made. */
  #box = new Box3();
  #delta: PlainPoint = { x: 0, y: 0, z: 0 };

  constructor() {
    this.#making = this.#make();
    // `waitUntilMade` tells of it.
    this.#making.catch(() => {});
  }

  /**
   * False after a failure, of which the user was told and nothing is left. Not for the middle of a drag: the dialog
   * would take the pointer off the canvas.
   */
  waitUntilMade(): Promise<boolean> {
    const work = {
      text: 'messages/copying',
      failureText: 'messages/copyingFailed',
      cancellable: false,
      quietTime: QUIET_TIME,
    };
    return longWork({ ...work, run: () => this.#making, restore: () => this.discard() }).catch(() => false);
  }

  /** As far as the workspace lets them all go. Also for copies that are still on their way. */
  moveBy(delta: PlainPoint): void {
    const workspace = Services.mainService.getWorldAlignBox();
    this.#delta = delta;
    const way = new Vector3().copy(delta);
    way.min(workspace.max.sub(this.#box.max)).max(workspace.min.sub(this.#box.min));
    for (const { object, base } of this.#copies) {
      object.position.copy(base).add(way);
      object.updateMatrixWorld(true);
    }
  }

  /** They become the selection. A recorded lesson goes back to the given state with Undo. */
  keep(recording?: TutorialSnapshot): void {
    const { regionSelectionService, threejsService, mainService, eventManagerService: events } = Services;
    const { tutorialModeService: player, tutorialRecordService: recorder } = Services;
    const objects = this.#copies.map(({ object }) => object);
    regionSelectionService.deselectRegions();
    threejsService.deselectAllObjects(true);
    threejsService.selectObjects(objects);
    mainService.updateHolder();
    this.#action.operationCompleted(true, recording);
    events.objectTransformationCompleted();
    events.refreshSceneGraph();
    for (const { uuid } of objects) {
      if (player.isTutorialMode()) player.addObjectToTutorialMap(uuid);
      if (recorder.getTutorialRecordingStatus()) recorder.addObjectToTutorialMap(uuid);
    }
  }

  discard(): void {
    const { threejsService, eventManagerService: events } = Services;
    threejsService.deleteObjects(threejsService.getAllRealObjects((object) => !this.#known.has(object)));
    events.sceneUpdated();
    events.refreshSceneGraph();
  }

  async #make(): Promise<boolean> {
    const records = await copySelected(this.#action);
    const objects = records.flatMap(({ uuid }) => Services.threejsService.getObjectByUUID(uuid) ?? []);
    this.#copies = objects.map((object) => ({ object, base: object.position.clone() }));
    this.#box = measureExactly(objects);
    this.moveBy(this.#delta);
    return objects.length > 0;
  }
}
