import { GrowingNumbers } from '../../../kernel/base/growingNumbers';

/**
 * Files number positions, texture points and normals apart; a drawn vertex has one of each. This table gives every
 * combination its own vertex, in order of first appearance.
 */
export class CornerTable {
  /** Per position the latest vertex made from it, plus one; the others follow through `#next`. */
  readonly #latest: Int32Array;
  readonly #next = new GrowingNumbers(new Int32Array(64));
  readonly positionIds = new GrowingNumbers(new Int32Array(64));
  readonly uvIds = new GrowingNumbers(new Int32Array(64));
  readonly normalIds = new GrowingNumbers(new Int32Array(64));

  constructor(latest: Int32Array) {
    this.#latest = latest;
  }

  add(position: number, uv: number, normal: number): number {
    for (let known = this.#latest[position] - 1; known >= 0; known = this.#next.at(known) - 1) {
      if (this.uvIds.at(known) === uv && this.normalIds.at(known) === normal) return known;
    }
    const vertex = this.positionIds.length;
    this.positionIds.push(position);
    this.uvIds.push(uv);
    this.normalIds.push(normal);
    this.#next.push(this.#latest[position]);
    this.#latest[position] = vertex + 1;
    return vertex;
  }

  /** Leaves the shared list of positions as it was, for the next mesh. */
  release(): void {
    for (const position of this.positionIds.view()) this.#latest[position] = 0;
  }
}

/** Picks the values of each vertex from the file's list; an id of -1 leaves zeros. */
export function gather(values: ArrayLike<number>, ids: Int32Array, width: number): Float32Array {
  const gathered = new Float32Array(ids.length * width);
  for (let vertex = 0; vertex < ids.length; vertex++) {
    if (ids[vertex] < 0) continue;
    for (let part = 0; part < width; part++) gathered[vertex * width + part] = values[ids[vertex] * width + part];
  }
  return gathered;
}
