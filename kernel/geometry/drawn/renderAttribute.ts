import { BufferAttribute, type InterleavedBufferAttribute } from 'three';
import type { Numbers } from '../../base/arrays';

/** Marks that lie closer than this many elements are uploaded in one go. */
const BLOCK = 1 << 13;

/** Other values in place of as many old ones: fresh memory makes a copy of millions slow. */
export function replaceValues(attribute: BufferAttribute | InterleavedBufferAttribute, array: Numbers): void {
  Object.assign(attribute, { array });
  attribute.needsUpdate = true;
}

/** A buffer of what is drawn; after a change of some triangles only their part goes to the graphics card. */
export class RenderAttribute extends BufferAttribute {
  #wholePending = true;

  override set needsUpdate(changed: boolean) {
    if (!changed) return;
    this.#wholePending = true;
    this.clearUpdateRanges();
    this.version++;
  }

  override onUploadCallback = (): void => {
    this.#wholePending = false;
  };

  /** Marks the given triangles as changed; `perTriangle` is the number of array elements of one. */
  markTriangles(triangles: ArrayLike<number>, perTriangle: number): void {
    this.version++;
    if (this.#wholePending) return;
    const dirty = new Uint8Array(Math.ceil(this.array.length / BLOCK) + 1);
    for (let index = 0; index < triangles.length; index++) {
      if (triangles[index] < 0) continue;
      const start = triangles[index] * perTriangle;
      dirty[Math.floor(start / BLOCK)] = 1;
      dirty[Math.floor((start + perTriangle - 1) / BLOCK)] = 1;
    }
    for (let block = 0; block < dirty.length; block++) {
      if (dirty[block] === 0) continue;
      const start = block * BLOCK;
      while (dirty[block + 1] === 1) block++;
      this.addUpdateRange(start, Math.min((block + 1) * BLOCK, this.array.length) - start);
    }
  }
}
