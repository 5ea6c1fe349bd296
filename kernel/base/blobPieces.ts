import { fingerprintOf } from './fingerprint';

/** Smaller pieces are copied sooner than looked up; in bytes. */
export const SMALL_PIECE = 100_000;

type Pieces = ReadonlyMap<string, Blob>;

/** Hands out one file's pieces; `keep` ends the file. */
export interface PieceMaker {
  take(bytes: Uint8Array<ArrayBuffer>): Blob;
  keep(): void;
}

/** Remembers the pieces of each owner's latest file: what has stayed the same needs no memory and no copy again. */
export class BlobPieces {
  readonly #latest = new WeakMap<object, Pieces>();

  begin(owner: object): PieceMaker {
    const known: Pieces = this.#latest.get(owner) ?? new Map();
    const used = new Map<string, Blob>();
    return {
      take: (bytes) => {
        if (bytes.length < SMALL_PIECE) return new Blob([bytes]);
        const name = fingerprintOf(bytes);
        const piece = known.get(name) ?? used.get(name) ?? new Blob([bytes]);
        used.set(name, piece);
        return piece;
      },
      keep: () => void this.#latest.set(owner, used),
    };
  }
}
