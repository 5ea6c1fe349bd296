import type {
  ContentMetadata,
  DataItemToken,
  GridSettings,
  ItemId,
  MaterialSettings,
  ObjectRecord,
  PackedObject,
  StorageId,
  VersionId,
} from '../storage/storedContent';

/** The identity of the current project and the settings it was opened with. */
export interface Scene {
  name: string;
  objects: unknown[];
  storage: StorageId;
  id?: ItemId;
  token?: DataItemToken;
  imageUrl?: string | null;
  isNewScene?: boolean;
  cameraSettings?: Record<string, unknown>;
  workspaceSettings?: Record<string, unknown>;
  gridSettings?: GridSettings;
  materialSettings?: MaterialSettings;
  alphaBrushes?: Record<string, { name: string }>;
  timestamp: number;
  setDefaultName(): void;
}

/** The parts of a project that are stored whole. */
export interface SceneComponents {
  imageUrl: string;
  name: string;
  cameraSettings: Record<string, unknown>;
  materialSettings: MaterialSettings;
  alphaBrushes: Record<string, { name: string }>;
  gridSettings: GridSettings;
}

/**
 * The persisted view of the current project: every change reaches the storages through it.
 * A true `skip` changes the view only and stores nothing.
 */
export interface SceneTarget {
  readonly targetScene: Scene;
  token: DataItemToken;
  readonly sceneComponents: SceneComponents;
  readonly objectsMap: Record<string, ObjectRecord>;
  getTargetScene(): Scene;
  sceneIdentityChanged(): SceneTarget;
  getName(): string;
  /** Everything changed so far is kept by this browser. */
  changesKept(): Promise<void>;
  refreshImage(skip?: boolean): Promise<void>;
  refreshName(skip?: boolean, name?: string): void;
  refreshCameraSettings(skip?: boolean): void;
  refreshGridSettings(skip?: boolean, settings?: GridSettings): void;
  refreshMaterialSettings(skip?: boolean): void;
  refreshAlphaBrushes(skip?: boolean): void;
  refreshAllSettings(skip?: boolean): void;
  objectAdded(objectId: string): void;
  objectsAdded(objectIds: readonly string[]): void;
  objectUpdated(objectId: string, withGeometry?: boolean): void;
  /** Its name, opacity, lock or visibility was changed, which a user also does while a tool has moved the object. */
  objectLabelUpdated(objectId: string): void;
  objectsUpdated(objectIds: readonly string[], withGeometry?: boolean): void;
  objectRemoved(object: string | { uuid: string }): void;
  objectsRemoved(objects: readonly (string | { uuid: string })[]): void;
  geometryUpdated(objectId: string, versionId: VersionId, geometryPackage: PackedObject): void;
  refreshAllObjects(): void;
  objectsCleared(): void;
  fullRefresh(name?: string): void;
  serialize(refreshImage?: boolean): ContentMetadata;
}
