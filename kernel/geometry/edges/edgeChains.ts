/** Edges that run head to tail. */
export interface EdgeChain {
  /** One more than there are edges: a closed chain ends with its first vertex. */
  vertices: number[];
  /** Places in the list that was chained. */
  edges: number[];
}

const NONE = Number.POSITIVE_INFINITY;

/** Edges by the vertices they end at, so that a chain finds its next one without a search. */
class LooseEdges {
  /** For each vertex a list of the ends that lie at it, in rising order: its first, and for each end the next. */
  readonly #firstEnd = new Map<number, number>();
  readonly #nextEnd: Int32Array;
  readonly #used: Uint8Array;
  #first = 0;

  constructor(ends: ArrayLike<number>, stopsAtJunctions: boolean) {
    this.#used = new Uint8Array(ends.length / 2);
    this.#nextEnd = new Int32Array(ends.length);
    for (let end = ends.length - 1; end >= 0; end--) {
      this.#nextEnd[end] = this.#firstEnd.get(ends[end]) ?? -1;
      this.#firstEnd.set(ends[end], end);
    }
    for (let end = 0; stopsAtJunctions && end < ends.length; end++) {
      const second = this.#nextEnd[end];
      if (second >= 0 && this.#nextEnd[second] >= 0) this.#firstEnd.delete(ends[end]);
    }
  }

  first(): number {
    while (this.#used[this.#first] === 1) this.#first++;
    return this.#first < this.#used.length ? this.#first : NONE;
  }

  firstAt(vertex: number): number {
    let end = this.#firstEnd.get(vertex) ?? -1;
    while (end >= 0 && this.#used[end >> 1] === 1) end = this.#nextEnd[end];
    return end < 0 ? NONE : end >> 1;
  }

  take(edge: number): void {
    this.#used[edge] = 1;
  }
}

/** Whether an edge that fits both ends of a chain, and so closes it, goes in front. */
type ClosesInFront = (firstEnd: number, head: number) => boolean;

function growChain(ends: ArrayLike<number>, loose: LooseEdges, start: number, inFront: ClosesInFront): EdgeChain {
  let [head, tail] = [ends[start * 2], ends[start * 2 + 1]];
  const before: EdgeChain = { vertices: [], edges: [] };
  const after: EdgeChain = { vertices: [head, tail], edges: [start] };
  loose.take(start);
  while (head !== tail) {
    const atHead = loose.firstAt(head);
    const atTail = loose.firstAt(tail);
    const edge = Math.min(atHead, atTail);
    if (edge === NONE) break;
    loose.take(edge);
    const a = ends[edge * 2];
    const b = ends[edge * 2 + 1];
    if (atHead === atTail ? inFront(a, head) : edge === atHead) {
      head = a === head ? b : a;
      before.vertices.push(head);
      before.edges.push(edge);
    } else {
      tail = a === tail ? b : a;
      after.vertices.push(tail);
      after.edges.push(edge);
    }
  }
  return {
    vertices: before.vertices.reverse().concat(after.vertices),
    edges: before.edges.reverse().concat(after.edges),
  };
}

function chainAll(ends: ArrayLike<number>, loose: LooseEdges, inFront: ClosesInFront): EdgeChain[] {
  const chains: EdgeChain[] = [];
  for (let start = loose.first(); start !== NONE; start = loose.first()) {
    chains.push(growChain(ends, loose, start, inFront));
  }
  return chains;
}

/** Chains edges, given by two vertex ids each: always the first edge in the list that fits either end. */
export const chainEdges = (ends: ArrayLike<number>): EdgeChain[] =>
  chainAll(ends, new LooseEdges(ends, false), (firstEnd, head) => firstEnd === head);

/** The same, but no chain passes a vertex where three or more edges meet. */
export const chainEdgesBetweenJunctions = (ends: ArrayLike<number>): EdgeChain[] =>
  chainAll(ends, new LooseEdges(ends, true), () => true);

export const isClosedChain = (vertices: readonly number[]): boolean => vertices[0] === vertices.at(-1);
