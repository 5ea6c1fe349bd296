/*
 * Translates one scene update into files to upload and metadata changes, then feeds both to a
 * transaction. describeSceneUpdate tries images first, then object previews, whole objects and
 * finally project components, and the first match decides. It is asynchronous because geometry has
 * to be packed, while addToTransaction makes its calls on the transaction without waiting in
 * between.
 */
import type { FileContent } from '../../../kernel/base/fileBytes';
import { Services } from '../../core/services';
import { toImageFile } from '../fileContent';
import type { ObjectRecord, RelationType } from '../storedContent';
import type { ContentChangeTransaction } from './contentChangeTransaction';
import type { MetadataChange, MetadataItems } from './metadataChanges';
import type { SceneDataPath, SceneUpdateInformation } from './sceneUpdateInformation';

/** A scene update as a transaction takes it: files to send, and what changes in the metadata. */
export interface SceneUpdateContent {
  files: { relationType: RelationType; id: string; content: FileContent }[];
  changes: MetadataChange[];
}

interface ImageValues {
  name?: string;
  options?: object;
  binaryData?: unknown;
}

/**
 * Ties the id field of a data path to the relation type of its file and to the metadata list that
 * names it. A new kind of image needs a row here and a case in addToTransaction, whose default
 * takes reference images.
 */
const IMAGES: { field: keyof SceneDataPath; relationType: RelationType; metadataType: MetadataItems }[] = [
  { field: 'textureId', relationType: 'texture', metadataType: 'textures' },
  { field: 'alphaBrushId', relationType: 'alphaBrush', metadataType: 'alphaBrushes' },
  { field: 'envMapImageId', relationType: 'envMapImage', metadataType: 'envMaps' },
  { field: 'referenceImageId', relationType: 'referenceImage', metadataType: 'referenceImages' },
];

function describeImage(update: SceneUpdateInformation): SceneUpdateContent | undefined {
  const { dataPath, values } = update;
  // Compared with undefined, so an empty id still counts as an image. If several fields were set,
  // the first row of IMAGES would win.
  const kind = IMAGES.find(({ field }) => dataPath[field] !== undefined);
  if (!kind) return undefined;
  const { relationType, metadataType } = kind;
  const id = String(dataPath[kind.field]);
  if (dataPath.isRemoval) {
    return { files: [], changes: [{ type: 'removeMetadataItem', metadataType, targetId: id }] };
  }
  const { name, options = null, binaryData } = (values ?? {}) as ImageValues;
  // Without usable image data only the metadata item is updated and no file is sent.
  const content = toImageFile(binaryData);
  const value = { id, name, options };
  return {
    files: content ? [{ relationType, id, content }] : [],
    changes: [{ type: 'updateMetaDataItem', metadataType, targetId: id, value }],
  };
}

function describeObjectChange(
  { isAdding, isRemoval, objectId = '' }: SceneDataPath,
  value: ObjectRecord,
): MetadataChange {
  // Tested before isAdding, so a path with both flags counts as a removal.
  if (isRemoval) return { type: 'removeObject', objectId };
  return { type: isAdding ? 'addObject' : 'updateObject', objectId, value };
}

/** What has to be stored for an update. Packing an object is the slow part. */
export async function describeSceneUpdate(update: SceneUpdateInformation): Promise<SceneUpdateContent> {
  const image = describeImage(update);
  if (image) return image;
  const { dataPath, geometryPackage, values } = update;
  const { objectId, componentId } = dataPath;
  // Has to come before the general object branch, which would take the preview data for an object
  // record and store it as a change.
  if (dataPath.isObjectPreviewUpdate && objectId) {
    const content = toImageFile((values as { previewData?: unknown }).previewData);
    return { files: content ? [{ relationType: 'preview', id: objectId, content }] : [], changes: [] };
  }
  if (objectId) {
    const geometry = geometryPackage && (await Services.objectSerializer.packObjectFile(geometryPackage));
    // The flag is set only when geometry was packed, so a change of mere properties leaves it as
    // the record has it.
    const record = { ...(values as ObjectRecord), ...(geometry && { overrideGeometryVersions: true }) };
    return {
      files: geometry ? [{ relationType: 'objectGeometry', id: objectId, content: geometry }] : [],
      changes: values || dataPath.isRemoval ? [describeObjectChange(dataPath, record)] : [],
    };
  }
  if (componentId === 'imageUrl') {
    const content = toImageFile(values);
    // The project's own preview goes under 'LQ', the tag under which the cloud service loads it
    // again.
    return { files: content ? [{ relationType: 'preview', id: 'LQ', content }] : [], changes: [] };
  }
  if (componentId) {
    // Callers hand over live records, which would change what the next change is compared with.
    return { files: [], changes: [{ type: 'setProperty', name: componentId, value: structuredClone(values) }] };
  }
  // An update that names no image, object or component is reported and gives empty content, so the
  // caller goes on without an error.
  globalThis.reportAppError('Unable to process the scene metadata update ', update);
  return { files: [], changes: [] };
}

/** Puts the content into the transaction at once; the promise ends when the browser database has it. */
export function addToTransaction(transaction: ContentChangeTransaction, { files, changes }: SceneUpdateContent) {
  const uploads = files.map(({ relationType, id, content }) => {
    switch (relationType) {
      case 'objectGeometry':
        return transaction.uploadObjectGeometry(id, null, content);
      case 'preview':
        return transaction.uploadObjectPreview(id, null, content);
      case 'texture':
        return transaction.uploadTexture(id, content);
      case 'alphaBrush':
        return transaction.uploadAlphaBrush(id, content);
      case 'envMapImage':
        return transaction.uploadEnvMapImage(id, content);
      default:
        return transaction.uploadReferenceImage(id, content);
    }
  });
  // The changes are handed over after the upload calls have been made, though those may still be
  // running. An empty list is left out, so a preview alone causes no metadata change.
  return Promise.all([...uploads, ...(changes.length > 0 ? [transaction.applyMetadataChanges(changes)] : [])]);
}
