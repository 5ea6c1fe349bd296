import type { ContentMetadata, CustomMapRecord, MaterialSettings, ObjectRecord, RelationType } from '../storedContent';
import type { MetadataChange } from './metadataChanges';
import { findStoredId, type ObjectCopies } from './objectCopies';

const CATALOGUES = ['customTextures', 'customEnvironmentMaps'] as const;
/** Pictures stand among the objects' copies under keys that no object has. */
const MARK = 'picture/';

const findStoredPicture = (copies: ObjectCopies, id: string) => findStoredId(copies, MARK + id).slice(MARK.length);

/** Pictures that this window has added under a name that another window's new picture has taken meanwhile. */
export function findTakenPictures(change: MetadataChange | undefined, stored: ContentMetadata): string[] {
  if (change?.type !== 'setProperty' || !change.known) return [];
  const [before, mine] = [change.known.before, change.value] as (MaterialSettings | undefined)[];
  return CATALOGUES.flatMap((name) =>
    Object.keys(mine?.[name] ?? {}).filter(
      (id) => !before?.[name]?.[id] && Object.hasOwn(stored.materialSettings?.[name] ?? {}, id),
    ),
  );
}

export function copyPicture(id: string, copyId: string): ObjectCopies {
  return { [MARK + id]: { objectId: MARK + copyId, name: id, copyName: copyId } };
}

function redirectSettings(copies: ObjectCopies, settings: unknown): unknown {
  const redirected = { ...(settings as MaterialSettings | undefined) };
  for (const name of CATALOGUES) {
    const pictures = Object.values(redirected[name] ?? {}).map((picture): [string, CustomMapRecord] => {
      const id = findStoredPicture(copies, picture.id);
      return [id, { ...picture, id }];
    });
    if (redirected[name]) redirected[name] = Object.fromEntries(pictures);
  }
  return redirected;
}

function redirectRecord(copies: ObjectCopies, record: ObjectRecord): ObjectRecord {
  if (!record.userMediaIds) return record;
  const ids = Object.entries(record.userMediaIds).map(([place, id]) => [place, findStoredPicture(copies, id)]);
  return { ...record, userMediaIds: Object.fromEntries(ids) };
}

/** The change with the names under which this window's pictures are stored. */
export function redirectPictures(copies: ObjectCopies, change: MetadataChange): MetadataChange {
  if (!Object.keys(copies).some((key) => key.startsWith(MARK))) return change;
  if (change.type === 'setProperty' && change.name === 'materialSettings') {
    const { value, known } = change;
    const before = redirectSettings(copies, known?.before);
    return { ...change, value: redirectSettings(copies, value), ...(known && { known: { ...known, before } }) };
  }
  if ('objectId' in change && 'value' in change) return { ...change, value: redirectRecord(copies, change.value) };
  return change;
}

/** Where the file of an object or picture is stored. An environment has one file for each side. */
export function findStoredFileId(copies: ObjectCopies, relationType: RelationType, shownId: string): string {
  if (relationType === 'texture') return findStoredPicture(copies, shownId);
  if (relationType !== 'envMapImage') return findStoredId(copies, shownId);
  const side = shownId.slice(shownId.lastIndexOf('_'));
  return findStoredPicture(copies, shownId.slice(0, -side.length)) + side;
}
