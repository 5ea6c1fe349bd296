import type { SceneObject } from '../../../kernel/geometry/contracts';
import type { Mesh } from '../../../kernel/geometry/mesh';
import { MaterialPacker } from '../../../kernel/geometry/packages/materialPacker';
import { ObjectPacker } from '../../../kernel/geometry/packages/objectPacker';
import { readUserMediaIds } from '../../../kernel/materials/userMediaPlaces';
import { Services } from '../../core/services';
import { warn } from '../../core/texts';
import { mayHandOutObjects } from '../../selection/selectionQuestions';
import { keyOf } from './addressKeys';
import { sharingApi } from './sharingApi';
import { openSharingDialog } from './sharingDialog';

const PICTURE = {
  thumbnail: false,
  keepWireframe: true,
  transparent: true,
  cameraReposition: true,
  async: true,
  useTripleSize: true,
} as const;

const takePicture = (object: SceneObject) =>
  new Promise<string>((resolve) => Services.objectSnapshotService.takeSnapShot(object, PICTURE, resolve));

const listOwnPictures = (object: SceneObject): number[] =>
  object.geometry.isMesh() ? Object.keys(readUserMediaIds((object as Mesh).getMaterialMaps())).map(Number) : [];

/** The look without the user's own pictures: others have different ones at the same places. */
function packLook(object: SceneObject, ownPictures: readonly number[]) {
  if (ownPictures.length === 0) return new MaterialPacker().pack(object);
  const maps = (object as Mesh).getMaterialMaps();
  const kept = maps.slice();
  for (const place of ownPictures) maps[place] = 0;
  try {
    return new MaterialPacker().pack(object);
  } finally {
    maps.set(kept);
  }
}

async function packObject(object: SceneObject): Promise<Blob> {
  const packages = await new ObjectPacker().pack(object);
  const materialPackage = packLook(object, listOwnPictures(object));
  return Services.objectSerializer.serializeObjectPackage({ ...packages, materialPackage });
}

/** The dialog that shares the first selected object. */
export async function openObjectSharingModal(): Promise<void> {
  if (!(await mayHandOutObjects())) return;
  const [object] = Services.threejsService.getSelectedObjects();
  if (!object) return;
  let id: string | undefined;
  openSharingDialog({
    template: 'upload-object-modal.html',
    given: { name: object.name, description: 'object description', hasOwnPictures: listOwnPictures(object).length > 0 },
    picture: takePicture(object),
    progressText: 'sharing/uploadingObject',
    async publish({ name, description, image }, tags) {
      const file = await packObject(object);
      id = await sharingApi.createObject({
        uuid: object.uuid,
        fileName: '',
        matrix: object.matrixWorld.toArray(),
        name,
        description,
        tags,
        imageUrl: image,
        validationType: 'sharedObjects',
      });
      await sharingApi.uploadObject(id, file);
      return Services.referencesManager.resolvePrefixedUrl(`~website/shared-objects/${keyOf(id)}`);
    },
    async withdraw() {
      const published = id;
      id = undefined;
      if (published) await sharingApi.deleteObject(published);
    },
  });
}

/** The same for the menu, which is there whatever is selected. */
export function shareSelectedObject(): void {
  const count = Services.threejsService.getSelectedObjects().length;
  if (count === 0) warn('messages/noSelectedObject');
  else if (count > 1) warn('messages/selectOnly1Object');
  else void openObjectSharingModal();
}
