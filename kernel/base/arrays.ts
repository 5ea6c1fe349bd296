export type Numbers = Float64Array | Float32Array | Int32Array | Uint32Array | Uint8Array;

/** A longer copy: the array, then `added`, or that many zeros. */
export function extendArray<Kind extends Numbers>(array: Kind, added: ArrayLike<number> | number): Kind {
  const Kind = array.constructor as new (length: number) => Kind;
  const extended = new Kind(array.length + (typeof added === 'number' ? added : added.length));
  extended.set(array);
  if (typeof added !== 'number') extended.set(added, array.length);
  return extended;
}
