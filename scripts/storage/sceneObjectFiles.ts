import type { FileContent } from '../../kernel/base/fileBytes';
import type { SceneObject } from '../../kernel/geometry/contracts';
import type { ObjectPackages } from '../../kernel/geometry/packages/contracts';
import { ObjectPacker } from '../../kernel/geometry/packages/objectPacker';
import { Services } from '../core/services';
import type { DataItemToken } from './storedContent';

function findObject(uuid: string): SceneObject {
  const object = Services.threejsService.getObjectByUUID(uuid);
  if (!object) throw new Error(`The object ${uuid} is no longer in the scene.`);
  return object;
}

/** The packed data of an object of the scene. */
export const extractSceneObject = async (uuid: string): Promise<ObjectPackages> =>
  new ObjectPacker().pack(findObject(uuid));

/** Without what a tool tries on the object: that may still be taken back. */
export async function packSceneObject(uuid: string): Promise<FileContent> {
  const object = findObject(uuid);
  const untried = Services.toolsAPI.complexTransform.tryGetTool()?.getToolService().findUntried?.();
  const reading = untried && (<Result>(read: () => Result) => untried.readForStorage(object, read));
  return Services.objectSerializer.packObjectFile(await new ObjectPacker().pack(object, reading));
}

/** The geometry that this window shows of a project's object, should it show that project. */
export async function findShownGeometry(token: DataItemToken, uuid: string): Promise<FileContent | undefined> {
  const isShown =
    token.equals(Services.undoRedoLogService.getCurrentSceneToken()) &&
    Services.threejsService.getObjectByUUID(uuid) !== undefined;
  return isShown ? packSceneObject(uuid) : undefined;
}
