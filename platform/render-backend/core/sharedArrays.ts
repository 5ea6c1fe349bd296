interface ArrayKind<Kind> {
  new (buffer: SharedArrayBuffer): Kind;
  BYTES_PER_ELEMENT: number;
}

/** An array of zeros that all threads see. */
export function share<Kind>(Kind: ArrayKind<Kind>, length: number): Kind {
  const bytes = length * Kind.BYTES_PER_ELEMENT;
  try {
    return new Kind(new SharedArrayBuffer(bytes));
  } catch (cause) {
    throw new Error(`The scene is too large for the memory: ${Math.ceil(bytes / 2 ** 20)} MB were refused.`, { cause });
  }
}

/** The last place from `low` to before `high` whose running sum is not above the value. */
export function findInSums(sums: Float32Array | Float64Array, low: number, high: number, value: number): number {
  let first = low;
  let end = high;
  while (end - first > 1) {
    const middle = (first + end) >>> 1;
    if (sums[middle] <= value) first = middle;
    else end = middle;
  }
  return first;
}
