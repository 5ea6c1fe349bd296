/** The numbers from 0 up. */
export function countUp(amount: number): Uint32Array {
  const numbers = new Uint32Array(amount);
  for (let index = 0; index < amount; index++) numbers[index] = index;
  return numbers;
}

/** The elements in rising order of their keys, which lie below `keyAmount`; equal ones keep their order. */
export function sortByKey(elements: Uint32Array, keys: ArrayLike<number>, keyAmount: number): Uint32Array {
  const starts = new Uint32Array(keyAmount + 1);
  for (let at = 0; at < elements.length; at++) starts[keys[elements[at]] + 1]++;
  for (let key = 0; key < keyAmount; key++) starts[key + 1] += starts[key];
  const sorted = new Uint32Array(elements.length);
  for (let at = 0; at < elements.length; at++) sorted[starts[keys[elements[at]]]++] = elements[at];
  return sorted;
}

/** Sorts a part of an array in place; most parts here are a handful of numbers. */
export function sortRange(numbers: Uint32Array, start: number, end: number): void {
  if (end - start > 24) {
    numbers.subarray(start, end).sort();
    return;
  }
  for (let at = start + 1; at < end; at++) {
    const number = numbers[at];
    let place = at;
    for (; place > start && numbers[place - 1] > number; place--) numbers[place] = numbers[place - 1];
    numbers[place] = number;
  }
}

export interface RankedIds {
  /** The place of each element's id among those in use. */
  ranks: Uint32Array;
  /** The ids in use, in rising order. */
  ids: Uint32Array;
}

/**
 * Numbers ids densely in rising order, however large they are: they may come from a file. The answer may be the given
 * list itself.
 */
export function rankIds(ids: Uint32Array): RankedIds {
  let highest = 0;
  let isCounting = true;
  for (let at = 0; at < ids.length; at++) {
    if (ids[at] > highest) highest = ids[at];
    if (ids[at] !== at) isCounting = false;
  }
  if (isCounting) return { ranks: ids, ids };
  if (highest === 0) return { ranks: ids, ids: new Uint32Array(1) };
  if (highest > ids.length * 4 + 1024) return rankSparseIds(ids);
  const places = new Uint32Array(highest + 1);
  for (let at = 0; at < ids.length; at++) places[ids[at]] = 1;
  let amount = 0;
  const used = new Uint32Array(ids.length);
  for (let id = 0; id <= highest; id++) {
    if (places[id] === 0) continue;
    places[id] = amount;
    used[amount++] = id;
  }
  const ranks = new Uint32Array(ids.length);
  for (let at = 0; at < ids.length; at++) ranks[at] = places[ids[at]];
  return { ranks, ids: used.slice(0, amount) };
}

function rankSparseIds(ids: Uint32Array): RankedIds {
  const used = Uint32Array.from(new Set(ids)).sort();
  const places = new Map(Array.from(used, (id, place) => [id, place]));
  return { ranks: ids.map((id) => places.get(id) ?? 0), ids: used };
}

/** The items that share a key, in their order. */
export function groupBy<Item, Key>(items: Iterable<Item>, keyOf: (item: Item) => Key): Map<Key, Item[]> {
  const groups = new Map<Key, Item[]>();
  for (const item of items) {
    const group = groups.get(keyOf(item));
    if (group) group.push(item);
    else groups.set(keyOf(item), [item]);
  }
  return groups;
}
