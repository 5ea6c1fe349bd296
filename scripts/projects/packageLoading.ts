import { Box3, Matrix4 } from 'three';
import type { SceneObject } from '../../kernel/geometry/contracts';
import { isMesh } from '../../kernel/geometry/isMesh';
import { ObjectPacker } from '../../kernel/geometry/packages/objectPacker';
import { findUserMedia, placeUserMedia } from '../../kernel/materials/userMediaPlaces';
import { unpackPartFlags } from '../../kernel/scene/partTree';
import { Services } from '../core/services';
import { warn } from '../core/texts';
import { restorePartFlags } from '../history/restoredObject';
import { keepLightTargets } from '../materials/lightSource';
import type { LoadedObjectPackage } from '../storage/objectSerializer';
import type { ContentMetadata, ObjectRecord, ProgressOperation } from '../storage/storedContent';

export function unpackObject({ geometryStructure }: ObjectRecord): SceneObject | undefined {
  if (!geometryStructure) return undefined;
  const object = new ObjectPacker().unpack(geometryStructure as LoadedObjectPackage);
  object.updateDimensionsUnits(Services.threejsService.getUnits());
  return object;
}

/** Other projects have other pictures of the user's at the places that the object names. */
function placePictures(object: SceneObject, record: ObjectRecord): void {
  if (!isMesh(object)) return;
  const { name, userMediaIds = {}, userMediaFingerprints = {} } = record;
  const wanted = object.getMaterialMaps();
  const placed = placeUserMedia(wanted, findUserMedia(userMediaIds, userMediaFingerprints));
  if (placed.some((place, at) => place === 0 && wanted[at] > 0))
    warn('messages/objectsSaving/picturesMissing', { name });
  object.setMaterialMaps(placed);
}

/** An object as packages of an earlier program hold it: only positions and a colour. */
interface OldObjectRecord extends ObjectRecord {
  geo?: string;
  color?: string;
  position?: { elements: number[] };
}

function addOldObject({ geo, color = '', position, matrix, name }: OldObjectRecord) {
  const place = new Matrix4().fromArray(position?.elements ?? matrix);
  return Services.threejsService.buildFromStorageArray(geo, color, place, undefined, undefined, true, name);
}

async function addObject(record: ObjectRecord): Promise<SceneObject> {
  const { threejsService } = Services;
  const mesh = unpackObject(record);
  if (mesh) placePictures(mesh, record);
  const matrix = new Matrix4().fromArray(record.matrix);
  const { name, opacity } = record;
  const added = mesh
    ? await threejsService.addObjectToSceneByGeometryData({
        mesh,
        matrix,
        isVisible: true,
        isLocked: false,
        name,
        opacity,
        skipUndo: true,
        skipSnap: true,
      })
    : await addOldObject(record);
  if (!added) throw new Error(`${name} has no geometry to add.`);
  if (record.partFlags) restorePartFlags(added, unpackPartFlags(record.partFlags));
  return added;
}

/** One undo step takes all of them away again. The workspace becomes at least as large as it was for them. */
function recordAsOneStep(objects: readonly SceneObject[], grid: ContentMetadata['gridSettings']): void {
  const { undoRedoLogService, regionSelectionService, threejsService, mainService } = Services;
  const step = undoRedoLogService.beginActionForUndo('loadObjects').captureCurrentSelection();
  regionSelectionService.deselectRegions();
  threejsService.deselectAllObjects();
  threejsService.selectObjects(objects);
  step.objectsAdded(objects, false).captureWorkspaceSize(mainService.withoutLentRoom(mainService.getGridSize()));
  // Measured from the origin: the workspace has to hold that too.
  const box = new Box3().expandByPoint(mainService.getGridOrigin().clone().set(0, 0, 0));
  box.union(threejsService.getObjectsContainerBox(objects));
  threejsService.scaleWorkspaceUsingBBMax(box.getSize(mainService.getGridOrigin().clone()));
  if (grid?.size && grid.step) mainService.enlargeGrid(grid.size, undefined, grid.step);
  step.operationCompleted();
}

/** Adds the objects of a saved package. */
export async function addPackageToScene(objectsPackage: ContentMetadata, progress?: ProgressOperation): Promise<void> {
  const { codeService } = Services;
  const records = Object.values(objectsPackage.objects);
  const name = 'Adding objects to scene';
  progress?.startFiniteOperation(name, records.length);
  const failures: unknown[] = [];
  const arrived = new Map<string, SceneObject>();
  let done = 0;
  const add = async (record: ObjectRecord) => {
    const object = await addObject(record).catch((error) => void failures.push(error));
    if (object) arrived.set(record.uuid, object);
    progress?.updateFiniteProgress(++done);
    return object ?? [];
  };
  const objects = (await codeService.processListInChunks(records, add, 8, name)).flat();
  if (failures.length > 0) {
    // Objects without an undo step would show in the scene and never be stored.
    const ids = objects.map(({ uuid }) => uuid);
    Services.threejsService.deleteObjects(ids, true);
    throw failures[0];
  }
  keepLightTargets(arrived);
  Services.threejsService.updateLightReferences(objects);
  recordAsOneStep(objects, objectsPackage.gridSettings);
}
