/*
 * Turns named calls about a project's images and settings into SceneUpdateInformation objects and
 * hands them to the schedule callback. Nothing is stored or awaited here, so a call returns as
 * soon as its updates are scheduled. Images are told apart by the field of the data path that
 * holds their id, settings by their componentId.
 */
import type { DefaultStorageService } from '../defaultStorageService';
import { type DataItemToken, ENVIRONMENT_MAP_SIDES } from '../storedContent';
import { type SceneDataPath, SceneUpdateInformation } from './sceneUpdateInformation';

type ReportedChanges = Pick<
  DefaultStorageService,
  | 'saveProjectTexture'
  | 'deleteProjectTexture'
  | 'saveProjectAlphaBrush'
  | 'deleteProjectAlphaBrush'
  | 'saveProjectReferenceImage'
  | 'deleteProjectReferenceImage'
  | 'saveProjectEnvMapImage'
  | 'deleteProjectEnvMapImages'
  | 'updateSceneMaterialSettings'
  | 'updateSceneGridSettings'
  | 'updateSceneAlphaBrushes'
>;

type ImageField = 'textureId' | 'alphaBrushId' | 'envMapImageId' | 'referenceImageId';

/** The changes of a project that tools report by name. */
export function createReportedChanges(schedule: (update: SceneUpdateInformation) => void): ReportedChanges {
  const change = (token: DataItemToken, dataPath: SceneDataPath, values?: unknown) =>
    schedule(new SceneUpdateInformation(token, dataPath, values));
  const saveImage =
    (field: ImageField) => (token: DataItemToken, id: string, name: string, options: object, image: string | Blob) =>
      change(token, { [field]: id }, { name, options, binaryData: image });
  // A removal carries no values: the id and isRemoval are all that describeImage needs for it.
  const deleteImage = (field: ImageField) => (token: DataItemToken, id: string) =>
    change(token, { [field]: id, isRemoval: true });
  return {
    saveProjectTexture: saveImage('textureId'),
    deleteProjectTexture: deleteImage('textureId'),
    saveProjectAlphaBrush: saveImage('alphaBrushId'),
    deleteProjectAlphaBrush: deleteImage('alphaBrushId'),
    saveProjectReferenceImage: saveImage('referenceImageId'),
    deleteProjectReferenceImage: deleteImage('referenceImageId'),
    saveProjectEnvMapImage(token, mapId, _name, options, images) {
      const save = saveImage('envMapImageId');
      // One map becomes one update per side. findStoredFileId later cuts the side off at the last
      // underscore: 'a_b' with side 'x' is sent as 'a_b_x' and splits into 'a_b' and '_x'. A side
      // name must therefore hold no underscore itself.
      for (const side of ENVIRONMENT_MAP_SIDES) {
        save(token, `${mapId}_${side}`, `${mapId}_${side}`, options, images[side]);
      }
    },
    deleteProjectEnvMapImages(token, mapId) {
      // Builds the same ids as the save above; with any difference the stored sides would not be
      // found.
      for (const side of ENVIRONMENT_MAP_SIDES) deleteImage('envMapImageId')(token, `${mapId}_${side}`);
    },
    updateSceneMaterialSettings: (token, settings) => change(token, { componentId: 'materialSettings' }, settings),
    updateSceneGridSettings: (token, settings) => change(token, { componentId: 'gridSettings' }, settings),
    updateSceneAlphaBrushes: (token, brushes) => change(token, { componentId: 'alphaBrushes' }, brushes),
  };
}
