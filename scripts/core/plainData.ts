import { isSameData } from '../../kernel/base/isSameData';

type PlainRecord = Record<string, unknown>;

export function isPlainRecord(value: unknown): value is PlainRecord {
  if (typeof value !== 'object' || value === null) return false;
  const prototype = Object.getPrototypeOf(value);
  return prototype === Object.prototype || prototype === null;
}

/**
 * Lays the newer values over the older ones, member by member and position by position; neither side changes.
 * What the newer side lacks keeps its older value; a null replaces it.
 */
export function mergeDeep(older: unknown, newer: unknown): unknown {
  if (newer === undefined) return structuredClone(older);
  if (Array.isArray(older) && Array.isArray(newer)) {
    const length = Math.max(older.length, newer.length);
    return Array.from({ length }, (_, index) => mergeDeep(older[index], newer[index]));
  }
  if (!isPlainRecord(older) || !isPlainRecord(newer)) return structuredClone(newer);
  const names = new Set([...Object.keys(older), ...Object.keys(newer)]);
  return Object.fromEntries([...names].map((name) => [name, mergeDeep(older[name], newer[name])]));
}

/** The stored values with what this window has changed: the others may be another window's. */
export function addChanges(stored: PlainRecord, before: PlainRecord, now: PlainRecord): PlainRecord {
  const added = { ...stored };
  for (const name of new Set([...Object.keys(before), ...Object.keys(now)])) {
    const [theirs, earlier, own] = [stored[name], before[name], now[name]];
    if (isSameData(earlier, own)) continue;
    if (isPlainRecord(theirs) && isPlainRecord(earlier) && isPlainRecord(own)) {
      added[name] = addChanges(theirs, earlier, own);
    } else if (Object.hasOwn(now, name)) added[name] = own;
    else delete added[name];
  }
  return added;
}
