import type { EdgeMemory } from '../../../kernel/details/edgeMemory';
import { buildGeometry, type MeshArrays, readMeshArrays } from '../../../kernel/details/meshArrays';
import { buildSketch, readSketchData, type SketchData } from '../../../kernel/details/sketchData';
import type { SceneObject } from '../../../kernel/geometry/contracts';
import { Services } from '../../core/services';
import { buildPickTree } from '../../scene/pickTreeBuilding';
import { type ObjectState, readObjectState, writeObjectState } from '../../tools/objectState';
import type { TutorialSnapshot } from '../../tutorials/tutorialRecordService';

/** One end of a stroke. It may be stored in the browser's database, so it holds plain values. */
export interface DetailSnapshot {
  objectData: { mesh: MeshArrays } | { sketch: SketchData };
  look: Omit<ObjectState, 'geometry'>;
  /** The edges that are picked. */
  selectionData: EdgeMemory;
  /** Only while a tutorial is recorded. */
  tutorialData?: TutorialSnapshot;
}

export function takeSnapshot(object: SceneObject, selectionData: EdgeMemory): DetailSnapshot {
  const { geometry, ...look } = readObjectState(object);
  const { tutorialRecordService: recorder } = Services;
  return {
    objectData: geometry.isMesh() ? { mesh: readMeshArrays(geometry) } : { sketch: readSketchData(geometry) },
    look,
    selectionData,
    ...(recorder.getTutorialRecordingStatus() && { tutorialData: recorder.getUndoRedoData(false, false, true) }),
  };
}

async function buildFrom({ objectData, look }: DetailSnapshot, { geometry }: SceneObject) {
  if ('mesh' in objectData && geometry.isMesh()) {
    const built = await buildGeometry(objectData.mesh, geometry, look.slots?.parameters);
    await buildPickTree(built);
    return built;
  }
  if ('sketch' in objectData && !geometry.isMesh()) return buildSketch(objectData.sketch, geometry);
  throw new Error('The stroke belongs to another kind of object.');
}

/** Builds the geometry first: the object changes in one go, or not at all. */
export async function showSnapshot(object: SceneObject, snapshot: DetailSnapshot): Promise<void> {
  writeObjectState(object, { ...snapshot.look, geometry: await buildFrom(snapshot, object) });
}
