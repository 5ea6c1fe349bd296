/** Names that come again get numbers, from `first` on. Those with one key count as the same. */
export function makeUniqueNames(first = 1, keyOf = (name: string) => name): (base: string) => string {
  /** Of every name that is taken, the number to try next: files may hold thousands of objects of one name. */
  const nextNumbers = new Map<string, number>();
  return (base) => {
    let name = base;
    for (let number = nextNumbers.get(keyOf(base)) ?? first; nextNumbers.has(keyOf(name)); number++) {
      name = `${base}_${number}`;
      nextNumbers.set(keyOf(base), number + 1);
    }
    nextNumbers.set(keyOf(name), first);
    return name;
  };
}
