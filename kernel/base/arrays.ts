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

/** Copies the beginning of an array, or all of it. */
export type CopyArray = <Kind extends Numbers>(array: Kind, length?: number) => Kind;

export const copyAtOnce: CopyArray = (array, length) => array.slice(0, length) as typeof array;

/** Hands out copies that are still empty, and fills them all while the page stays responsive. */
export class PatientCopier {
  readonly #pending: [copy: Numbers, source: Numbers][] = [];

  readonly copy: CopyArray = (array, length = array.length) => {
    const Kind = array.constructor as new (length: number) => typeof array;
    const copy = new Kind(Math.min(length, array.length));
    this.#pending.push([copy, array]);
    return copy;
  };

  async finish(): Promise<void> {
    for (const [copy, source] of this.#pending) {
      await runPass(copy.length, COPIED_BYTES / copy.BYTES_PER_ELEMENT, (from, to) =>
        copy.set(source.subarray(from, to), from),
      );
    }
  }
}

/** A copy that is made while the page stays responsive. */
export async function copyInSlices<Kind extends Numbers>(array: Kind): Promise<Kind> {
  const copier = new PatientCopier();
  const copy = copier.copy(array);
  await copier.finish();
  return copy;
}

const makeBlob = (bytes: Uint8Array<ArrayBuffer>) => new Blob([bytes]);

/** A blob takes a copy of what it is made of, so a large one is put together of pieces that were made in turns. */
export async function splitIntoBlobs(bytes: Uint8Array<ArrayBuffer>, makePiece = makeBlob): Promise<Blob[]> {
  const pieces: Blob[] = [];
  await runPass(bytes.length, COPIED_BYTES, (from, to) => void pieces.push(makePiece(bytes.subarray(from, to))));
  return pieces;
}
