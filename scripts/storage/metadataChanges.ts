import type { ContentMetadata, ObjectRecord } from './storedContent';

/** The images that a project's metadata lists, each kind under a name of its own. */
export type MetadataItems = 'textures' | 'alphaBrushes' | 'envMaps' | 'referenceImages';

export type MetadataChange =
  | { type: 'addObject' | 'updateObject'; objectId: string; value: ObjectRecord }
  | { type: 'removeObject'; objectId: string }
  | { type: 'setProperty'; name: string; value: unknown }
  | { type: 'updateMetaDataItem'; metadataType: MetadataItems; targetId: string; value: unknown }
  | { type: 'removeMetadataItem'; metadataType: MetadataItems; targetId: string };

/** An update without geometry says nothing about the stored geometry, so what was known of it stays. */
function updateObject(metadata: ContentMetadata, objectId: string, value: ObjectRecord): void {
  const previous = metadata.objects[objectId];
  metadata.objects[objectId] = {
    ...value,
    persistedPreview: value.persistedPreview ?? previous?.persistedPreview ?? false,
    overrideGeometryVersions: value.overrideGeometryVersions ?? previous?.overrideGeometryVersions ?? false,
  };
}

const itemsOf = (metadata: ContentMetadata, type: MetadataItems) => {
  metadata[type] ??= {};
  return metadata[type] as Record<string, unknown>;
};

/**
 * Changes the metadata in place; the same change applied twice changes nothing more. Records of objects are
 * replaced and never written into, so the metadata and the changes share them: thousands would take long to copy.
 */
export function applyMetadataChange(metadata: ContentMetadata, change: MetadataChange): void {
  switch (change.type) {
    case 'addObject':
      metadata.objects[change.objectId] = change.value;
      return;
    case 'updateObject':
      updateObject(metadata, change.objectId, change.value);
      return;
    case 'removeObject':
      delete metadata.objects[change.objectId];
      return;
    case 'setProperty':
      metadata[change.name] = structuredClone(change.value);
      return;
    case 'updateMetaDataItem':
      itemsOf(metadata, change.metadataType)[change.targetId] = structuredClone(change.value);
      return;
    case 'removeMetadataItem':
      delete itemsOf(metadata, change.metadataType)[change.targetId];
      return;
    default:
      throw new Error(`Invalid change type${(change as { type: unknown }).type}`);
  }
}

/** Tells where the object's geometry lies, should the change be applied again after somebody else removed the object. */
export function completeChange(change: MetadataChange, metadata: ContentMetadata | null): MetadataChange {
  if (change.type !== 'updateObject' || !metadata?.objects[change.objectId]?.overrideGeometryVersions) return change;
  return { ...change, value: { ...change.value, overrideGeometryVersions: true } };
}

function targetOf(change: MetadataChange): string {
  if ('objectId' in change) return `object/${change.objectId}`;
  if ('name' in change) return `property/${change.name}`;
  return `${change.metadataType}/${change.targetId}`;
}

/** Two updates of one object become one; whatever else changes the same thing again replaces the earlier change. */
function joinChanges(earlier: MetadataChange | undefined, later: MetadataChange): MetadataChange {
  if (later.type !== 'updateObject' || !earlier || !('objectId' in earlier) || !('value' in earlier)) return later;
  const { persistedPreview, overrideGeometryVersions } = earlier.value;
  return { ...later, type: earlier.type, value: { persistedPreview, overrideGeometryVersions, ...later.value } };
}

/** Adds a change to the list of those that a save has to send, which stays as short as what they change. */
export function keepChange(kept: Map<string, MetadataChange>, change: MetadataChange): void {
  const target = targetOf(change);
  const joined = joinChanges(kept.get(target), change);
  kept.delete(target);
  kept.set(target, joined);
}
