import { extendArray } from './arrays';

/** Pairs of ids, the cheapest first. Entries are never changed: a stamp tells those that are out of date. */
export class PairHeap {
  size = 0;
  #costs = new Float64Array(1024);
  /** Both ids and the stamp. */
  #entries = new Uint32Array(1024 * 3);
  readonly top = new Uint32Array(3);

  push(cost: number, a: number, b: number, stamp: number): void {
    if (this.size === this.#costs.length) {
      this.#costs = extendArray(this.#costs, this.size);
      this.#entries = extendArray(this.#entries, this.size * 3);
    }
    let at = this.size++;
    while (at > 0) {
      const parent = (at - 1) >> 1;
      if (this.#costs[parent] <= cost) break;
      this.#move(parent, at);
      at = parent;
    }
    this.#write(at, cost, a, b, stamp);
  }

  /** Writes the cheapest entry into `top` and takes it out; false when there is none. */
  pop(): boolean {
    if (this.size === 0) return false;
    this.top.set(this.#entries.subarray(0, 3));
    const last = --this.size;
    const cost = this.#costs[last];
    const [a, b, stamp] = [this.#entries[last * 3], this.#entries[last * 3 + 1], this.#entries[last * 3 + 2]];
    let at = 0;
    for (let child = 1; child < last; child = at * 2 + 1) {
      if (child + 1 < last && this.#costs[child + 1] < this.#costs[child]) child++;
      if (this.#costs[child] >= cost) break;
      this.#move(child, at);
      at = child;
    }
    this.#write(at, cost, a, b, stamp);
    return true;
  }

  #move(from: number, to: number): void {
    this.#costs[to] = this.#costs[from];
    this.#entries.copyWithin(to * 3, from * 3, from * 3 + 3);
  }

  #write(at: number, cost: number, a: number, b: number, stamp: number): void {
    this.#costs[at] = cost;
    this.#entries[at * 3] = a;
    this.#entries[at * 3 + 1] = b;
    this.#entries[at * 3 + 2] = stamp;
  }
}
