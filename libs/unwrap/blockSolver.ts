/**
 * Puts the vertices in an order, splits a symmetric matrix of two-by-two blocks into a lower
 * factor and a block diagonal, and solves with them. The constructor settles the order, the tree
 * of columns and the storage from the edges alone; `factor` fills that storage with numbers and
 * `solve` reads what the last `factor` left, so it needs one that answered true. Arguments and
 * answers go by vertex number, everything between by place in the order. Parts of at most 24
 * vertices are not halved further.
 */
const LEAF_SIZE = 24;

/** Neighbours of each vertex, all in one list. */
function listNeighbours(count: number, edges: Uint32Array): { starts: Uint32Array; neighbours: Uint32Array } {
  // Counts are kept one place ahead, so that summing turns them into starts. For the edges 0-1 and
  // 1-2 they go from 0, 1, 2, 1 to 0, 1, 3, 4, and vertex 1 owns entries 1 and 2.
  const starts = new Uint32Array(count + 1);
  for (const vertex of edges) starts[vertex + 1]++;
  for (let vertex = 0; vertex < count; vertex++) starts[vertex + 1] += starts[vertex];
  // The next free entry of each vertex; `starts` itself must stay as it is for the readers.
  const room = starts.slice();
  const neighbours = new Uint32Array(edges.length);
  for (let at = 0; at < edges.length; at += 2) {
    neighbours[room[edges[at]]++] = edges[at + 1];
    neighbours[room[edges[at + 1]]++] = edges[at];
  }
  return { starts, neighbours };
}

/**
 * An order in which few numbers appear while solving: halves of the surface first, then the vertices that part them.
 * `places` holds x, y, z of each vertex.
 */
function findOrder(count: number, edges: Uint32Array, places: Float64Array): Uint32Array {
  const { starts, neighbours } = listNeighbours(count, edges);
  const order = new Uint32Array(count);
  const halfOf = new Int32Array(count);
  let halves = 0;
  // The order is filled from its back: whatever parts two halves is placed before the halves are,
  // and so ends up behind them.
  let end = count;
  const waiting: Uint32Array[] = [Uint32Array.from({ length: count }, (_, vertex) => vertex)];
  // An empty part is still an array and passes through as a leaf; only an empty stack ends the
  // loop.
  for (let part = waiting.pop(); part; part = waiting.pop()) {
    if (part.length <= LEAF_SIZE) {
      end -= part.length;
      order.set(part, end);
      continue;
    }
    const axis = findLongestAxis(part, places);
    // Vertices level along the axis go by number, which keeps the order the same for the same
    // input.
    part.sort((a, b) => places[a * 3 + axis] - places[b * 3 + axis] || a - b);
    const middle = part.length >> 1;
    // Each split takes fresh numbers, so marks left by earlier splits never match `upper` and
    // neighbours outside this part don't count.
    const [lower, upper] = [++halves, ++halves];
    for (const [at, vertex] of part.entries()) halfOf[vertex] = at < middle ? lower : upper;
    const isParting = (vertex: number) => {
      for (let at = starts[vertex]; at < starts[vertex + 1]; at++) if (halfOf[neighbours[at]] === upper) return true;
      return false;
    };
    const low = part.subarray(0, middle);
    // Taking out the lower vertices that touch the upper half leaves no edge between the two
    // remaining pieces, so eliminating one puts no numbers into the other.
    const parting = low.filter(isParting);
    end -= parting.length;
    order.set(parting, end);
    waiting.push(
      low.filter((vertex) => !isParting(vertex)),
      part.slice(middle),
    );
  }
  return order;
}

function findLongestAxis(part: Uint32Array, places: Float64Array): number {
  const low = [Number.POSITIVE_INFINITY, Number.POSITIVE_INFINITY, Number.POSITIVE_INFINITY];
  const high = [Number.NEGATIVE_INFINITY, Number.NEGATIVE_INFINITY, Number.NEGATIVE_INFINITY];
  for (const vertex of part) {
    for (let axis = 0; axis < 3; axis++) {
      low[axis] = Math.min(low[axis], places[vertex * 3 + axis]);
      high[axis] = Math.max(high[axis], places[vertex * 3 + axis]);
    }
  }
  const lengths = high.map((value, axis) => value - low[axis]);
  // Of equal lengths the first wins: 2, 5, 5 gives axis 1.
  return lengths.indexOf(Math.max(...lengths));
}

/**
 * Solves symmetric systems with two unknowns per vertex, which touch only along edges. A block of four numbers couples
 * two vertices. The pattern is worked out once; `factor` and `solve` then serve any number of systems.
 */
export class BlockSolver {
  readonly #count: number;
  readonly #order: Uint32Array;
  /** For each column of the ordered matrix its entries above the diagonal: row, edge, and whether the block lies turned. */
  readonly #columnStarts: Uint32Array;
  readonly #rows: Uint32Array;
  readonly #edges: Uint32Array;
  readonly #isTurned: Uint8Array;
  /**
   * For each column the next one its elimination changes, always a later one; -1 where there is
   * none.
   */
  readonly #parents: Int32Array;
  /**
   * Where each column of the factor begins; its rows lie below the diagonal and ascend, because
   * `factor` appends them column by column.
   */
  readonly #factorStarts: Float64Array;
  readonly #factorRows: Uint32Array;
  readonly #factor: Float64Array;
  /**
   * The inverted diagonal blocks. They are symmetric, so the third number of each is neither
   * written nor read.
   */
  readonly #inverses: Float64Array;
  /**
   * One block per row for the column in hand; each is cleared once used, so the next column starts
   * from zeros.
   */
  readonly #work: Float64Array;

  constructor(count: number, edges: Uint32Array, places: Float64Array) {
    this.#count = count;
    this.#order = findOrder(count, edges, places);
    const placeOf = new Uint32Array(count);
    for (const [place, vertex] of this.#order.entries()) placeOf[vertex] = place;
    this.#columnStarts = new Uint32Array(count + 1);
    // An edge belongs to the column of its later end, so each is stored once, above the diagonal.
    for (let at = 0; at < edges.length; at += 2)
      this.#columnStarts[Math.max(placeOf[edges[at]], placeOf[edges[at + 1]]) + 1]++;
    for (let column = 0; column < count; column++) this.#columnStarts[column + 1] += this.#columnStarts[column];
    const room = this.#columnStarts.slice();
    this.#rows = new Uint32Array(edges.length / 2);
    this.#edges = new Uint32Array(edges.length / 2);
    this.#isTurned = new Uint8Array(edges.length / 2);
    for (let edge = 0; edge * 2 < edges.length; edge++) {
      const [a, b] = [placeOf[edges[edge * 2]], placeOf[edges[edge * 2 + 1]]];
      const at = room[Math.max(a, b)]++;
      this.#rows[at] = Math.min(a, b);
      this.#edges[at] = edge;
      // An edge whose ends have places 9 and 4 goes to column 9, row 4, and counts as turned,
      // since its block was given as 9 to 4.
      this.#isTurned[at] = a > b ? 1 : 0;
    }
    this.#parents = new Int32Array(count).fill(-1);
    // Needs the column entries above and parents all at -1; it fills in the parents that `factor`
    // later climbs.
    this.#factorStarts = this.#layOutFactor();
    const length = this.#factorStarts[count];
    this.#factorRows = new Uint32Array(length);
    this.#factor = new Float64Array(length * 4);
    this.#inverses = new Float64Array(count * 4);
    this.#work = new Float64Array(count * 4);
  }

  /** Four numbers, row by row, per vertex and per edge; an edge's block couples its first vertex to its second. */
  factor(diagonal: Float64Array, offDiagonal: Float64Array): boolean {
    const [starts, rows, factor, inverses, work] = [
      this.#factorStarts,
      this.#factorRows,
      this.#factor,
      this.#inverses,
      this.#work,
    ];
    const count = this.#count;
    // How many entries each column of the factor has so far, which are those for rows before the
    // current column.
    const filled = new Uint32Array(count);
    const marks = new Int32Array(count).fill(-1);
    const pattern = new Uint32Array(count);
    work.fill(0);
    for (let column = 0; column < count; column++) {
      let top = this.#findPattern(column, marks, pattern, offDiagonal);
      const own = this.#order[column] * 4;
      let d00 = diagonal[own];
      let d01 = diagonal[own + 1];
      let d11 = diagonal[own + 3];
      // The rows must come in the order of `pattern`: a block is final only after all earlier rows
      // have been subtracted from it.
      for (; top < count; top++) {
        const row = pattern[top];
        const y = row * 4;
        const [y00, y01, y10, y11] = [work[y], work[y + 1], work[y + 2], work[y + 3]];
        work[y] = 0;
        work[y + 1] = 0;
        work[y + 2] = 0;
        work[y + 3] = 0;
        const end = starts[row] + filled[row];
        for (let at = starts[row]; at < end; at++) {
          const [l, into] = [at * 4, rows[at] * 4];
          const l00 = factor[l];
          const l01 = factor[l + 1];
          const l10 = factor[l + 2];
          const l11 = factor[l + 3];
          work[into] -= l00 * y00 + l01 * y10;
          work[into + 1] -= l00 * y01 + l01 * y11;
          work[into + 2] -= l10 * y00 + l11 * y10;
          work[into + 3] -= l10 * y01 + l11 * y11;
        }
        const [i00, i01, i11] = [inverses[y], inverses[y + 1], inverses[y + 3]];
        // The factor's block is the work block turned, times the inverted diagonal block of its
        // row.
        const l00 = y00 * i00 + y10 * i01;
        const l01 = y00 * i01 + y10 * i11;
        const l10 = y01 * i00 + y11 * i01;
        const l11 = y01 * i01 + y11 * i11;
        d00 -= l00 * y00 + l01 * y10;
        d01 -= l00 * y01 + l01 * y11;
        d11 -= l10 * y01 + l11 * y11;
        // Appended after the loop above has read the older entries, so this column never updates
        // itself.
        rows[end] = column;
        factor[end * 4] = l00;
        factor[end * 4 + 1] = l01;
        factor[end * 4 + 2] = l10;
        factor[end * 4 + 3] = l11;
        filled[row]++;
      }
      const determinant = d00 * d11 - d01 * d01;
      // Both tests together ask for a positive definite block, and the negation also catches NaN.
      // After false the storage is partly overwritten and must not be used for solving.
      if (!(determinant > 0 && d00 > 0)) return false;
      // The block 4, 2, 2, 3 has determinant 8, so 0.375, -0.25 and 0.5 are kept.
      inverses[column * 4] = d11 / determinant;
      inverses[column * 4 + 1] = -d01 / determinant;
      inverses[column * 4 + 3] = d00 / determinant;
    }
    return true;
  }

  /** Answers the two unknowns of each vertex. */
  solve(right: Float64Array): Float64Array {
    const [starts, rows, factor, inverses] = [this.#factorStarts, this.#factorRows, this.#factor, this.#inverses];
    const count = this.#count;
    const x = new Float64Array(count * 2);
    for (const [place, vertex] of this.#order.entries()) {
      x[place * 2] = right[vertex * 2];
      x[place * 2 + 1] = right[vertex * 2 + 1];
    }
    // Forward through the lower factor. Its diagonal blocks are the identity and not stored, so a
    // column's values are final when reached.
    for (let column = 0; column < count; column++) {
      const [x0, x1] = [x[column * 2], x[column * 2 + 1]];
      for (let at = starts[column]; at < starts[column + 1]; at++) {
        const into = rows[at] * 2;
        x[into] -= factor[at * 4] * x0 + factor[at * 4 + 1] * x1;
        x[into + 1] -= factor[at * 4 + 2] * x0 + factor[at * 4 + 3] * x1;
      }
    }
    // Backward, with the diagonal blocks applied on the way; the later places a column reads are
    // already solved.
    for (let column = count - 1; column >= 0; column--) {
      const [b0, b1] = [x[column * 2], x[column * 2 + 1]];
      let x0 = inverses[column * 4] * b0 + inverses[column * 4 + 1] * b1;
      let x1 = inverses[column * 4 + 1] * b0 + inverses[column * 4 + 3] * b1;
      for (let at = starts[column]; at < starts[column + 1]; at++) {
        const from = rows[at] * 2;
        // The factor is used turned here, hence its third number where the forward pass takes the
        // second.
        x0 -= factor[at * 4] * x[from] + factor[at * 4 + 2] * x[from + 1];
        x1 -= factor[at * 4 + 1] * x[from] + factor[at * 4 + 3] * x[from + 1];
      }
      x[column * 2] = x0;
      x[column * 2 + 1] = x1;
    }
    const answer = new Float64Array(count * 2);
    for (const [place, vertex] of this.#order.entries()) {
      answer[vertex * 2] = x[place * 2];
      answer[vertex * 2 + 1] = x[place * 2 + 1];
    }
    return answer;
  }

  /** Finds where numbers will appear, and so how much room each column needs. */
  #layOutFactor(): Float64Array {
    const lengths = new Uint32Array(this.#count);
    const marks = new Int32Array(this.#count).fill(-1);
    for (let column = 0; column < this.#count; column++) {
      marks[column] = column;
      for (let at = this.#columnStarts[column]; at < this.#columnStarts[column + 1]; at++) {
        // Climbs from each entry towards the column and stops at the first row already marked, so
        // each row is counted once per column.
        for (let row = this.#rows[at]; marks[row] !== column; row = this.#parents[row]) {
          // The first column to reach a row without a parent becomes its parent; the climb then
          // ends there, as the column marked itself.
          if (this.#parents[row] < 0) this.#parents[row] = column;
          lengths[row]++;
          marks[row] = column;
        }
      }
    }
    // Doubles hold these sums exactly even beyond the range of 32-bit integers.
    const starts = new Float64Array(this.#count + 1);
    for (let column = 0; column < this.#count; column++) starts[column + 1] = starts[column] + lengths[column];
    return starts;
  }

  /** Puts the column's blocks into the work space, and its rows, each before those it changes, at the end of `pattern`. */
  #findPattern(column: number, marks: Int32Array, pattern: Uint32Array, offDiagonal: Float64Array): number {
    const work = this.#work;
    let top = this.#count;
    marks[column] = column;
    for (let at = this.#columnStarts[column]; at < this.#columnStarts[column + 1]; at++) {
      const [into, block] = [this.#rows[at] * 4, this.#edges[at] * 4];
      const isTurned = this.#isTurned[at];
      // Added, not set, so that several edges between the same two vertices sum up.
      work[into] += offDiagonal[block];
      work[into + 1] += offDiagonal[block + (isTurned ? 2 : 1)];
      work[into + 2] += offDiagonal[block + (isTurned ? 1 : 2)];
      work[into + 3] += offDiagonal[block + 3];
      let length = 0;
      for (let row = this.#rows[at]; marks[row] !== column; row = this.#parents[row]) {
        // The front of `pattern` holds the climb for a moment. If it finds 2, 5 and a later one
        // finds 3 before meeting 5, the end reads 3, 2, 5.
        pattern[length++] = row;
        marks[row] = column;
      }
      while (length > 0) pattern[--top] = pattern[--length];
    }
    return top;
  }
}
