import type { DataItemToken, PackedObject, VersionId } from '../storedContent';

/** What of a project changed: one of its components, an object, or an image kept with it. */
export interface SceneDataPath {
  componentId?: 'name' | 'imageUrl' | 'cameraSettings' | 'gridSettings' | 'materialSettings' | 'alphaBrushes';
  objectId?: string;
  versionId?: VersionId;
  isAdding?: true;
  isRemoval?: true;
  isObjectPreviewUpdate?: true;
  textureId?: string;
  alphaBrushId?: string;
  envMapImageId?: string;
  referenceImageId?: string;
}

/** One change of a stored project. */
export class SceneUpdateInformation {
  readonly sceneToken: DataItemToken;
  readonly dataPath: SceneDataPath;
  /** The new value; nothing for a removal. */
  readonly values: unknown;
  readonly geometryPackage: PackedObject | undefined;
  readonly isGeometryUpdate: boolean;

  constructor(sceneToken: DataItemToken, dataPath: SceneDataPath, values?: unknown, geometryPackage?: PackedObject) {
    this.sceneToken = sceneToken;
    this.dataPath = dataPath;
    this.values = values;
    this.geometryPackage = geometryPackage;
    this.isGeometryUpdate = geometryPackage !== undefined;
  }
}
