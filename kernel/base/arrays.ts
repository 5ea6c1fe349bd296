import { runPass } from './slices';

export type Numbers = Float64Array | Float32Array | Int32Array | Uint32Array | Uint8Array;

/** A longer copy: the array, then `added`, or that many zeros. */
export function extendArray<Kind extends Numbers>(array: Kind, added: ArrayLike<number> | number): Kind {
  const Kind = array.constructor as new (length: number) => Kind;
  const extended = new Kind(array.length + (typeof added === 'number' ? added : added.length));
  extended.set(array);
  if (typeof added !== 'number') extended.set(added, array.length);
  return extended;
}

/** Fresh memory costs more than the copying itself: this much at a time leaves a frame its time. */
const COPIED_BYTES = 2_000_000;

/** A copy that is made while the page stays responsive. */
export async function copyInSlices<Kind extends Numbers>(array: Kind): Promise<Kind> {
  const Kind = array.constructor as new (length: number) => Kind;
  const copy = new Kind(array.length);
  await runPass(array.length, COPIED_BYTES / array.BYTES_PER_ELEMENT, (from, to) =>
    copy.set(array.subarray(from, to), from),
  );
  return copy;
}
