/*
 * Supplies the pictures and objects that the active step carries, either embedded in the step or
 * loaded by file name. `loadTutorialObjects` has `addAll` add the entries one by one through
 * `addEntry`, then moves the selection to them and records the whole import as a single undo
 * operation. If an entry fails, those already added are deleted and the error goes on to the
 * caller.
 */
import { Matrix4 } from 'three';
import type { SceneObject } from '../../../kernel/geometry/contracts';
import { ObjectPacker } from '../../../kernel/geometry/packages/objectPacker';
import { findImageEntry, listObjectEntries, type TutorialObjectEntry } from '../../../kernel/tutorial/embeddedFiles';
import { Services } from '../../core/services';
import { refreshObjectsMap } from './objectKeys';
import { playing } from './playing';

/** The picture that the active step carries, as a data URL; rejects when it can't be had. */
export async function getTutorialImageData(): Promise<{ name: string; src: string }> {
  // Without an active step or a picture entry everything falls back to empty, which ends in the
  // error below.
  const { imageName = '', imageSrc, fileName } = (playing.step && findImageEntry(playing.step)) ?? {};
  // Any other address would let a file make the editor fetch what it likes.
  if (typeof imageSrc === 'string' && imageSrc.startsWith('data:')) return { name: imageName, src: imageSrc };
  if (!fileName) throw new Error('The step of the tutorial holds no picture.');
  return { name: imageName, src: await Services.tutorialService.loadTutorialImage(fileName) };
}

async function addEntry({ name, matrix, objectEntry, fileName }: TutorialObjectEntry): Promise<SceneObject> {
  const { tutorialService, objectSerializer, threejsService } = Services;
  // Embedded geometry takes precedence; the file name is used only when there is none.
  const bytes = objectEntry
    ? tutorialService.base64ToBlob(objectEntry)
    : await tutorialService.loadObjectForTutorial(fileName ?? '');
  const objectPackage = await objectSerializer.deserializeObjectPackage(bytes);
  if (!objectPackage) throw new Error(`The tutorial holds no geometry for "${name}".`);
  const mesh = new ObjectPacker().unpack(objectPackage);
  mesh.updateDimensionsUnits(threejsService.getUnits());
  // `fromArray` reads the 16 numbers column by column, so the translation stands at indices 12 to
  // 14.
  const place = { matrix: new Matrix4().fromArray(matrix), skipSnap: true };
  // Each object skips its own undo record, because `loadTutorialObjects` records them all
  // together.
  const record = { mesh, name, ...place, isVisible: true, isLocked: false, skipUndo: true };
  const added = await threejsService.addObjectToSceneByGeometryData(record);
  if (!added) throw new Error(`"${name}" of the tutorial is empty.`);
  threejsService.updateLightReferences([added]);
  return added;
}

/** One after the other, so that they get their keys in the recorded order. */
async function addAll(entries: readonly TutorialObjectEntry[]): Promise<SceneObject[]> {
  const added: SceneObject[] = [];
  try {
    for (const entry of entries) added.push(await addEntry(entry));
    return added;
  } catch (error) {
    // Holds only what was added before the failure: if the third of four entries fails, the first
    // two are deleted.
    Services.threejsService.deleteObjects(added);
    Services.eventManagerService.refreshSceneGraph();
    throw error;
  } finally {
    // Runs after success and after the clean-up of a failure, so the map is refreshed in both
    // cases.
    refreshObjectsMap();
  }
}

/** Adds the objects that the active step carries, and selects them; after a failure none of them stays. */
export async function loadTutorialObjects(): Promise<void> {
  const { threejsService, regionSelectionService: regions, undoRedoLogService, eventManagerService: events } = Services;
  const entries = playing.step ? listObjectEntries(playing.step) : [];
  if (entries.length === 0) throw new Error('The step of the tutorial holds no objects.');
  // Begun before anything is added, so that the captured selection is the user's own.
  const operation = undoRedoLogService.beginActionForUndo('import').captureCurrentSelection();
  const selectedBefore = threejsService.getSelectedObjectUUIDs();
  const added = await addAll(entries);
  if (regions.hasSelection()) regions.deselectRegions();
  threejsService.selectObjects(added);
  // The old objects are let go only after the new ones are selected, so the selection isn't empty
  // in between.
  threejsService.deselectObjects(selectedBefore);
  threejsService.enlargeWorkspaceIfObjectsTooHuge('import', operation, added);
  operation.objectsAdded(added, true).operationCompleted();
  events.sceneUpdated(events.SceneUpdateReasons.ObjectsAdded);
}
