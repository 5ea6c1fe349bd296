import type { ObjectRecord } from '../storedContent';
import type { MetadataChange } from './metadataChanges';

/** Where an object of this window is stored since another window has changed the same part of the original. */
export interface ObjectCopy {
  objectId: string;
  name: string;
  copyName: string;
}

/** By the id that the object has in this window until the project is opened again. */
export type ObjectCopies = Record<string, ObjectCopy>;

export function findStoredId(copies: ObjectCopies, objectId: string): string {
  const copy = copies[objectId];
  return copy ? findStoredId(copies, copy.objectId) : objectId;
}

export function findShownId(copies: ObjectCopies, storedId: string): string {
  const shown = Object.keys(copies).find((id) => copies[id]?.objectId === storedId);
  return shown === undefined ? storedId : findShownId(copies, shown);
}

/** The record under another id. Both are versions of one part, which has one drawing sheet. */
export const withId = (record: ObjectRecord, uuid: string): ObjectRecord => ({
  ...record,
  uuid,
  drawingId: record.drawingId ?? record.uuid,
});

/** The change as it applies to the copy, should there be one. */
export function redirectChange(copies: ObjectCopies, change: MetadataChange): MetadataChange {
  const copy = 'objectId' in change ? copies[change.objectId] : undefined;
  if (!copy || !('objectId' in change)) return change;
  const { objectId, name, copyName } = copy;
  const toCopy = (record: ObjectRecord) => ({
    ...withId(record, objectId),
    name: record.name === name ? copyName : record.name,
  });
  const before = change.before && toCopy(change.before);
  return redirectChange(
    copies,
    change.type === 'removeObject'
      ? { ...change, objectId, before }
      : { ...change, objectId, before, value: toCopy(change.value) },
  );
}
