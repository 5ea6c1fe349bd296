import { Services } from '../../core/services';
import { text } from '../../core/texts';
import type { Clash, MetadataClash } from './metadataChanges';

const KINDS: readonly Clash[] = ['bothKept', 'restored', 'notDeleted', 'pictureKept', 'settingsKept'];
const LISTED = 5;
const READING_TIME = 20_000;

const nameOf = ({ change }: MetadataClash): string => {
  if ('objectId' in change) return ('value' in change ? change.value : change.before)?.name ?? '';
  return 'targetId' in change ? change.targetId : '';
};

/** Tells the user what became of changes that met those of another window. */
export function tellClashes(clashes: readonly MetadataClash[]): void {
  for (const kind of KINDS) {
    const names = clashes.filter((clash) => clash.kind === kind).map(nameOf);
    if (names.length === 0) continue;
    const listed = names.length > LISTED ? [...names.slice(0, LISTED), '…'] : names;
    const message = text(`messages/storage/otherWindows/${kind}`, { names: listed.join(', ') });
    Services.notificationsManager.warning(message, READING_TIME);
  }
}
