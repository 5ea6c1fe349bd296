/** Halves go up, as the platform's product of value and factor has them. */
export function cropDecimals(value: number, digits: number): number {
  const factor = 10 ** digits;
  return Math.round(value * factor) / factor;
}

/** Equal bounds mean that there are none. */
export function cropValueToBounds(value: number | string, min: number, max: number, digits: number): number {
  const cropped = cropDecimals(Number.parseFloat(String(value)), digits);
  return min === max ? cropped : Math.max(min, Math.min(max, cropped));
}

/** What occurs exactly once in both lists together. */
export function differenceOfLists<Item>(one: readonly Item[], other: readonly Item[]): Item[] {
  const counts = new Map<Item, number>();
  for (const item of [...one, ...other]) counts.set(item, (counts.get(item) ?? 0) + 1);
  return [...counts].filter(([, count]) => count === 1).map(([item]) => item);
}

export function filterInRange<Item>(
  items: readonly Item[],
  { min, max, key }: { min?: number; max?: number; key?: keyof Item },
): Item[] {
  return items.filter((item) => {
    const value = Number(key === undefined ? item : item[key]);
    return (min === undefined || value >= min) && (max === undefined || value <= max);
  });
}

/** The wrapper hands on as many arguments as the function declares, up to ten; of more, all. */
export function fastBindToInstance<Args extends unknown[], Result>(
  call: (...args: Args) => Result,
  instance: unknown,
): (...args: Args) => Result {
  const count = call.length <= 10 ? call.length : undefined;
  return (...args) => Reflect.apply(call, instance, args.slice(0, count)) as Result;
}
