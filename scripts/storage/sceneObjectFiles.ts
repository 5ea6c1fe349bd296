import type { ObjectPackages, SceneObject } from '../../kernel/geometry/contracts';
import { Services } from '../core/services';

interface ObjectExtraction {
  GeometryUtils: { extractGeometryData(object: SceneObject): Promise<ObjectPackages> };
}

/** The packed data of an object of the scene. */
export function extractSceneObject(uuid: string): Promise<ObjectPackages> {
  const object = Services.threejsService.getObjectByUUID(uuid);
  if (!object) throw new Error(`The object ${uuid} is no longer in the scene.`);
  return (globalThis.THREEkv as unknown as ObjectExtraction).GeometryUtils.extractGeometryData(object);
}

export const packSceneObject = async (uuid: string): Promise<Blob> =>
  Services.objectSerializer.serializeObjectPackage(await extractSceneObject(uuid));
