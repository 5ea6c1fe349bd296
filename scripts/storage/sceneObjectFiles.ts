import type { FileContent } from '../../kernel/base/fileBytes';
import type { ObjectPackages } from '../../kernel/geometry/packages/contracts';
import { ObjectPacker } from '../../kernel/geometry/packages/objectPacker';
import { Services } from '../core/services';
import type { DataItemToken } from './storedContent';

/** The packed data of an object of the scene. */
export function extractSceneObject(uuid: string): Promise<ObjectPackages> {
  const object = Services.threejsService.getObjectByUUID(uuid);
  if (!object) throw new Error(`The object ${uuid} is no longer in the scene.`);
  return new ObjectPacker().pack(object);
}

export const packSceneObject = async (uuid: string): Promise<FileContent> =>
  Services.objectSerializer.packObjectFile(await extractSceneObject(uuid));

/** The geometry that this window shows of a project's object, should it show that project. */
export async function findShownGeometry(token: DataItemToken, uuid: string): Promise<FileContent | undefined> {
  const isShown =
    token.equals(Services.undoRedoLogService.getCurrentSceneToken()) &&
    Services.threejsService.getObjectByUUID(uuid) !== undefined;
  return isShown ? packSceneObject(uuid) : undefined;
}
