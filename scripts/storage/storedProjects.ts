import { type FileContent, toBlob } from '../../kernel/base/fileBytes';
import { Services } from '../core/services';
import type { ContentStorageImplementation } from './contentStorage';
import type { ContentStorageEntry } from './contentStorageEntry';
import type { DefaultStorageService } from './defaultStorageService';
import type { LoadedObjectPackage } from './objectSerializer';
import {
  type ContentMetadata,
  type ContentType,
  type DataItemToken,
  ENVIRONMENT_MAP_SIDES,
  type EnvironmentMapImages,
  KnownContentTypes,
  KnownStorageIdentifiers,
  type ObjectRecord,
  type RelationType,
  type StorageId,
  type VersionId,
} from './storedContent';

export interface StoredProjectsHost {
  entryOf(storage: StorageId): ContentStorageEntry;
  /** Sends what is not stored yet of a project that is about to be opened. */
  saveEditsOf(token: DataItemToken): Promise<void>;
  metadataLoaded(token: DataItemToken, metadata: ContentMetadata, isOpened: boolean): void;
}

const { Project } = KnownContentTypes;

const isUnsaved = ({ storage }: DataItemToken) => !storage || storage === KnownStorageIdentifiers.UnsavedScene;

/** Reading stored projects. Files that are not sent yet come from this browser. */
export function createStoredProjects(host: StoredProjectsHost) {
  function implementationFor(token: DataItemToken, refusal: (scope: string, storage: string) => string) {
    const { implementation } = host.entryOf(token.storage);
    if (!implementation.isContentSecurityScopeSupported(token.securityScope)) {
      throw new Error(refusal(token.securityScope, token.storage));
    }
    return implementation;
  }

  async function findUnsentFile(
    token: DataItemToken,
    relationType: RelationType,
    fileId: string,
  ): Promise<FileContent | undefined> {
    const transactions = host.entryOf(token.storage).findEdits(token)?.transactions ?? [];
    for (const transaction of transactions.reverse()) {
      const upload = transaction.findUpload(relationType, fileId, null);
      const content = upload && (await transaction.resolveUploadContent(upload.id));
      if (content) return content;
    }
    return undefined;
  }

  async function loadGeometry(
    token: DataItemToken,
    objectId: string,
    versionId?: VersionId | null,
  ): Promise<FileContent | null> {
    const unsent = await findUnsentFile(token, 'objectGeometry', objectId);
    if (unsent) return unsent;
    if (isUnsaved(token)) {
      const data = await Services.unsavedSceneStorage.tryLoadGeometryData(objectId, versionId ?? null);
      if (!data) {
        globalThis.reportAppError(
          `Unable to load geometry from unsaved scene cache for object ${objectId} and version ${versionId}`,
        );
      }
      return data;
    }
    const refusal = (scope: string, storage: string) =>
      `Security scope ${scope} does not supported by ${storage} storage`;
    return implementationFor(token, refusal).getObjectSceneSnapshot(token.securityScope, token.id, objectId, versionId);
  }

  async function loadRelatedFile(
    token: DataItemToken,
    relationType: RelationType,
    fileId: string,
    type: ContentType = Project,
  ): Promise<Blob | null> {
    const unsent = await findUnsentFile(token, relationType, fileId);
    if (unsent) return toBlob(unsent);
    if (isUnsaved(token)) {
      const data = await Services.unsavedSceneStorage.tryLoadRelatedFile(relationType, fileId);
      if (!data) {
        globalThis.reportAppError(
          `Unable to load related binary data from unsaved scene cache: ${relationType}/${fileId}`,
        );
      }
      return data;
    }
    const refusal = (scope: string, storage: string) =>
      `Security scope ${scope} does npt supported by ${storage} storage`;
    const implementation: ContentStorageImplementation = implementationFor(token, refusal);
    return implementation.loadRelatedFileAsBlob(token.securityScope, token.id, type, relationType, fileId);
  }

  async function loadMetadata(token: DataItemToken, forEditing = false): Promise<ContentMetadata | null> {
    if (isUnsaved(token)) {
      const edited = host.entryOf(KnownStorageIdentifiers.UnsavedScene).findEdits(token)?.metadata;
      return edited ?? (await Services.unsavedSceneStorage.tryLoadSceneSnapshot());
    }
    const refusal = (scope: string, storage: string) =>
      `Security scope ${scope}sires not supported by ${storage} storage`;
    const implementation = implementationFor(token, refusal);
    if (forEditing) await host.saveEditsOf(token);
    const metadata = await implementation.loadContentById(token.securityScope, Project, token.id, forEditing);
    if (metadata) host.metadataLoaded(token, metadata, forEditing);
    return metadata;
  }

  const operations: Pick<
    DefaultStorageService,
    | 'loadProjectMetadataByToken'
    | 'loadObjectsSceneSnapshot'
    | 'loadSmallSceneSnapshots'
    | 'loadProjectTexture'
    | 'loadProjectAlphaBrush'
    | 'loadProjectReferenceImage'
    | 'loadProjectEnvMapImages'
  > = {
    loadProjectMetadataByToken: loadMetadata,
    loadObjectsSceneSnapshot: async (token, objectId, versionId) =>
      Services.objectSerializer.deserializeObjectPackage(await loadGeometry(token, objectId, versionId)),
    async loadSmallSceneSnapshots(token, objects) {
      const entry = host.entryOf(token.storage);
      const { implementation } = entry;
      if (isUnsaved(token) || !implementation.getSmallSceneSnapshots || implementation.isOnAnotherComputer?.()) {
        return new Map();
      }
      const unsent = entry.findEdits(token)?.transactions ?? [];
      const stored = objects.filter(
        ({ objectId }) => !unsent.some((transaction) => transaction.findUpload('objectGeometry', objectId, null)),
      );
      const files = await implementation.getSmallSceneSnapshots(token.securityScope, token.id, stored);
      const snapshots = new Map<string, LoadedObjectPackage>();
      for (const [objectId, file] of files) {
        try {
          const snapshot = await Services.objectSerializer.deserializeObjectPackage(file);
          if (snapshot) snapshots.set(objectId, snapshot);
        } catch (error) {
          globalThis.reportAppWarning(`The geometry of ${objectId} came damaged among many small files`, error);
        }
      }
      return snapshots;
    },
    loadProjectTexture: (token, id) => loadRelatedFile(token, 'texture', id),
    loadProjectAlphaBrush: (token, id) => loadRelatedFile(token, 'alphaBrush', id),
    loadProjectReferenceImage: (token, id) => loadRelatedFile(token, 'referenceImage', id),
    async loadProjectEnvMapImages(token, mapId) {
      const { codeService } = Services;
      const operationId = codeService.createRandomOperationId(`load_env_images(${mapId})_`);
      const images: Partial<EnvironmentMapImages<Blob | null>> = {};
      for (const side of ENVIRONMENT_MAP_SIDES) {
        const operationName = `Loading ${side} env ${mapId} image`;
        const load = () => loadRelatedFile(token, 'envMapImage', `${mapId}_${side}`);
        images[side] = await codeService.runWithRetry(load, { operationName, operationId });
      }
      return images as EnvironmentMapImages<Blob | null>;
    },
  };
  return {
    operations,
    loadRelatedFile,
    loadMetadata,
    loadGeometryFile: (token: DataItemToken, object: ObjectRecord) =>
      loadGeometry(token, object.uuid, object.overrideGeometryVersions ? null : object.geometryTimestamp),
  };
}
