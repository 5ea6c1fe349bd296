import type { FileContent } from '../../kernel/base/fileBytes';
import type { ObjectPackages } from '../../kernel/geometry/packages/contracts';
import { ObjectPacker } from '../../kernel/geometry/packages/objectPacker';
import { Services } from '../core/services';

/** The packed data of an object of the scene. */
export function extractSceneObject(uuid: string): Promise<ObjectPackages> {
  const object = Services.threejsService.getObjectByUUID(uuid);
  if (!object) throw new Error(`The object ${uuid} is no longer in the scene.`);
  return new ObjectPacker().pack(object);
}

export const packSceneObject = async (uuid: string): Promise<FileContent> =>
  Services.objectSerializer.packObjectFile(await extractSceneObject(uuid));
