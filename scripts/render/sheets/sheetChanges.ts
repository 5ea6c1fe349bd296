import { isSameData } from '../../../kernel/base/isSameData';
import { addChanges } from '../../core/plainData';
import { listRecords, type SheetRecord } from './records';

/** What the list has more of than the other. */
function subtract(list: readonly SheetRecord[], other: readonly SheetRecord[]): SheetRecord[] {
  const left = [...other];
  return list.filter((record) => {
    const at = left.findIndex((twin) => isSameData(record, twin));
    if (at >= 0) left.splice(at, 1);
    return at < 0;
  });
}

/** The stored sheet with what this window has changed on it. What both have moved lies there twice. */
export function addSheetChanges(stored: SheetRecord, before: SheetRecord, now: SheetRecord): SheetRecord {
  const changed = addChanges(stored, before, now);
  for (const [name, list] of Object.entries(now)) {
    if (!Array.isArray(list)) continue;
    const [theirs, earlier, own] = [stored[name], before[name], list].map(listRecords);
    changed[name] = [...subtract(theirs, subtract(earlier, own)), ...subtract(own, earlier)];
  }
  return changed;
}
