import type { EdgeMemory } from '../../../kernel/details/edgeMemory';
import { buildGeometry, type MeshArrays, readMeshArrays } from '../../../kernel/details/meshArrays';
import type { SceneObject } from '../../../kernel/geometry/contracts';
import { isMesh } from '../../../kernel/geometry/isMesh';
import { Services } from '../../core/services';
import { buildPickTree } from '../../scene/pickTreeBuilding';
import { type ObjectState, readObjectState, writeObjectState } from '../../tools/objectState';
import type { TutorialSnapshot } from '../../tutorials/tutorialRecordService';

/** One end of a stroke. It may be stored in the browser's database, so it holds plain values. */
export interface DetailSnapshot {
  objectData: MeshArrays;
  look: Omit<ObjectState, 'geometry'>;
  /** The edges that are picked. */
  selectionData: EdgeMemory;
  /** Only while a tutorial is recorded. */
  tutorialData?: TutorialSnapshot;
}

export function takeSnapshot(object: SceneObject, selectionData: EdgeMemory): DetailSnapshot {
  const { geometry, ...look } = readObjectState(object);
  if (!geometry.isMesh()) throw new Error('Only solids can be edited.');
  const { tutorialRecordService: recorder } = Services;
  return {
    objectData: readMeshArrays(geometry),
    look,
    selectionData,
    ...(recorder.getTutorialRecordingStatus() && { tutorialData: recorder.getUndoRedoData(false, false, true) }),
  };
}

/** Builds the geometry first: the object changes in one go, or not at all. */
export async function showSnapshot(object: SceneObject, { objectData, look }: DetailSnapshot): Promise<void> {
  if (!isMesh(object)) return;
  const geometry = await buildGeometry(objectData, object.geometry, look.slots?.parameters);
  await buildPickTree(geometry);
  writeObjectState(object, { ...look, geometry });
}
