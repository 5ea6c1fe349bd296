import type { ContentMetadata, ObjectRecord } from '../storedContent';
import { isSameObject, mergeObject, mergeSetting } from './concurrentChanges';

/** The images that a project's metadata lists, each kind under a name of its own. */
export type MetadataItems = 'textures' | 'alphaBrushes' | 'envMaps' | 'referenceImages';

/** What this window showed before the change, null for no such object; missing when that is not known. */
interface ObjectBefore {
  before?: ObjectRecord | null;
}

export type ObjectRecordChange = ObjectBefore &
  (
    | { type: 'addObject' | 'updateObject'; objectId: string; value: ObjectRecord }
    | { type: 'removeObject'; objectId: string }
  );

export type MetadataChange =
  | ObjectRecordChange
  /** `told` is what was stored when the user heard that another window had set the same. */
  | { type: 'setProperty'; name: string; value: unknown; known?: { before: unknown; told: unknown } }
  | { type: 'updateMetaDataItem'; metadataType: MetadataItems; targetId: string; value: unknown }
  | { type: 'removeMetadataItem'; metadataType: MetadataItems; targetId: string };

/** How a change met what another window had stored meanwhile. */
export type Clash = 'bothKept' | 'restored' | 'notDeleted' | 'pictureKept' | 'settingsKept';

export interface MetadataClash {
  kind: Clash;
  change: MetadataChange;
}

/** An update without geometry says nothing about the stored geometry, so what was known of it stays. */
const withKnownGeometry = (value: ObjectRecord, previous: ObjectRecord | undefined): ObjectRecord => ({
  ...value,
  persistedPreview: value.persistedPreview ?? previous?.persistedPreview ?? false,
  overrideGeometryVersions: value.overrideGeometryVersions ?? previous?.overrideGeometryVersions ?? false,
});

/** The object as it is to be stored, nothing for none. */
function resolveObject(
  change: ObjectRecordChange,
  stored: ObjectRecord | undefined,
): { record?: ObjectRecord; clash?: Clash } {
  const { before } = change;
  if (change.type === 'removeObject') {
    if (!stored || before === undefined || (before && isSameObject(before, stored))) return {};
    return { record: stored, clash: 'notDeleted' };
  }
  const { value } = change;
  if (before === undefined) return { record: change.type === 'addObject' ? value : withKnownGeometry(value, stored) };
  if (!stored) {
    if (before && isSameObject(before, value)) return {};
    // Whatever version it names: a deletion leaves nothing but the newest geometry.
    return before ? { record: { ...value, overrideGeometryVersions: true }, clash: 'restored' } : { record: value };
  }
  const merged = mergeObject(before, value, stored);
  return merged ? { record: merged } : { record: stored, clash: 'bothKept' };
}

function replaceItems(
  metadata: ContentMetadata,
  type: MetadataItems,
  change: (items: Record<string, unknown>) => void,
) {
  const items = { ...(metadata[type] as Record<string, unknown> | undefined) };
  change(items);
  Object.assign(metadata, { [type]: items });
}

/**
 * Makes the change part of the metadata, which may hold it already in an earlier form; `stored` is the state that it
 * began with. Records of objects are replaced and never written into, so that all who hold them can share them:
 * thousands would take long to copy.
 */
export function applyMetadataChange(
  metadata: ContentMetadata,
  change: MetadataChange,
  stored: ContentMetadata,
): Clash | undefined {
  switch (change.type) {
    case 'addObject':
    case 'updateObject':
    case 'removeObject': {
      const { record, clash } = resolveObject(change, stored.objects[change.objectId]);
      if (record) metadata.objects[change.objectId] = record;
      else delete metadata.objects[change.objectId];
      return clash;
    }
    case 'setProperty': {
      const { name, value: mine, known } = change;
      let clash: Clash | undefined;
      const states = { mine, stored: stored[name], ...(known ?? { before: stored[name], told: undefined }) };
      // Whoever types a name means it, whatever another window has called the project meanwhile.
      if (name === 'name') states.before = stored.name;
      metadata[name] = structuredClone(
        mergeSetting(states, () => {
          clash = 'settingsKept';
        }),
      );
      return clash;
    }
    case 'updateMetaDataItem':
      replaceItems(metadata, change.metadataType, (items) => {
        items[change.targetId] = structuredClone(change.value);
      });
      return undefined;
    case 'removeMetadataItem':
      replaceItems(metadata, change.metadataType, (items) => delete items[change.targetId]);
      return undefined;
    default:
      throw new Error(`Invalid change type${(change as { type: unknown }).type}`);
  }
}

/** Tells where the object's geometry lies, should the change be applied again after somebody else removed the object. */
export function completeChange(change: MetadataChange, metadata: ContentMetadata | null): MetadataChange {
  if (change.type !== 'updateObject' || !metadata?.objects[change.objectId]?.overrideGeometryVersions) return change;
  return { ...change, value: { ...change.value, overrideGeometryVersions: true } };
}

export function targetOf(change: MetadataChange): string {
  if ('objectId' in change) return `object/${change.objectId}`;
  if ('name' in change) return `property/${change.name}`;
  return `${change.metadataType}/${change.targetId}`;
}

/** Two updates of one object become one; whatever else changes the same thing again replaces the earlier change. */
function joinChanges(earlier: MetadataChange | undefined, later: MetadataChange): MetadataChange {
  if (!earlier) return later;
  if (later.type === 'setProperty' && earlier.type === 'setProperty') return { ...later, known: earlier.known };
  if (!('objectId' in later && 'objectId' in earlier)) return later;
  const { before } = earlier;
  if (later.type !== 'updateObject' || !('value' in earlier)) return { ...later, before };
  const { persistedPreview, overrideGeometryVersions } = earlier.value;
  return {
    ...later,
    before,
    type: earlier.type,
    value: { persistedPreview, overrideGeometryVersions, ...later.value },
  };
}

/** Adds a change to those that a save has to send, which stay as few as what they change; answers all of that change. */
export function keepChange(kept: Map<string, MetadataChange>, change: MetadataChange): MetadataChange {
  const target = targetOf(change);
  const joined = joinChanges(kept.get(target), change);
  kept.delete(target);
  kept.set(target, joined);
  return joined;
}
