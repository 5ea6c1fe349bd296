import type { Ids } from '../geometry/contracts';

/** 0, 1, 2 and so on. */
export function allIds(amount: number): number[] {
  const ids = new Array<number>(amount);
  for (let id = 0; id < amount; id++) ids[id] = id;
  return ids;
}

/** One byte per element, 1 for the given ones. */
export function flagsOf(ids: Ids, amount: number): Uint8Array {
  const flags = new Uint8Array(amount);
  for (let index = 0; index < ids.length; index++) flags[ids[index]] = 1;
  return flags;
}

/** The lists one after the other, each id at its first place; what is no id below `amount` is left out. */
export function mergeIds(amount: number, ...lists: Ids[]): number[] {
  const met = new Uint8Array(amount);
  const merged: number[] = [];
  for (const ids of lists) {
    for (let index = 0; index < ids.length; index++) {
      if (met[ids[index]] !== 0) continue;
      met[ids[index]] = 1;
      merged.push(ids[index]);
    }
  }
  return merged;
}

export function withoutIds(ids: readonly number[], removed: Ids, amount: number): number[] {
  const isRemoved = flagsOf(removed, amount);
  return ids.filter((id) => isRemoved[id] === 0);
}

/** For lists that others hold on to. */
export function refill(list: number[], ids: Ids): void {
  list.length = ids.length;
  for (let index = 0; index < ids.length; index++) list[index] = ids[index];
}

/** Visits the ids that a table of starts and counts lists for one owner. */
export function forEachListed(startCount: Ids, ids: Ids, owner: number, visit: (id: number) => void): void {
  const start = startCount[owner * 2];
  const end = start + startCount[owner * 2 + 1];
  for (let at = start; at < end; at++) visit(ids[at]);
}
