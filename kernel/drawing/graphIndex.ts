import { Box3, type Vector2 } from 'three';
import { BoxGrid } from '../base/boxGrid';
import type { DrawingEdge, DrawingVertex } from './drawingEdge';

/** Wider than every tolerance of the tests between two edges. */
const EDGE_MARGIN = 0.01;
const box = new Box3();

function boxAround(a: Vector2, b: Vector2, margin = 0): Box3 {
  box.min.set(Math.min(a.x, b.x) - margin, Math.min(a.y, b.y) - margin, 0);
  box.max.set(Math.max(a.x, b.x) + margin, Math.max(a.y, b.y) + margin, 0);
  return box;
}

/** How far an index has followed a list that others may empty and fill. */
class Progress<Element> {
  count = 0;
  #last?: Element;

  isStillTrueOf(list: readonly Element[]): boolean {
    return this.count === 0 || list[this.count - 1] === this.#last;
  }

  reach(list: readonly Element[], count: number): void {
    this.count = count;
    this.#last = list[count - 1];
  }
}

export class VertexIndex {
  #grid = new BoxGrid();
  #progress = new Progress<DrawingVertex>();

  /** The first of the vertices at that place. */
  find(vertices: readonly DrawingVertex[], place: Vector2, tolerance: number): number | undefined {
    if (!this.#progress.isStillTrueOf(vertices)) [this.#grid, this.#progress] = [new BoxGrid(), new Progress()];
    for (let id = this.#progress.count; id < vertices.length; id++)
      this.#grid.add(boxAround(vertices[id], vertices[id]));
    this.#progress.reach(vertices, vertices.length);
    return this.#grid.find(boxAround(place, place, tolerance * 2)).find((id) => vertices[id].equals(place, tolerance));
  }
}

/** An edge's place in the list: which of the added edges it is a piece of, and how far along that it begins. */
interface Entry {
  edge: DrawingEdge;
  whole: number;
  offset: number;
}

/** The edges of a graph. Pieces take the place of a cut edge only when somebody reads the list. */
export class EdgeIndex {
  readonly #list: DrawingEdge[] = [];
  readonly #pieces = new Map<DrawingEdge, DrawingEdge[]>();
  readonly #entries: Entry[] = [];
  readonly #entryOfEdge = new Map<DrawingEdge, number>();
  #grid = new BoxGrid();
  #progress = new Progress<DrawingEdge>();

  get edges(): DrawingEdge[] {
    if (this.#pieces.size > 0) this.#putPiecesInPlace();
    return this.#list;
  }

  add(edge: DrawingEdge): void {
    edge._ID = this.#list.push(edge) - 1;
  }

  /** The last edge, then those that may meet it in their order. */
  findLastAndNear(vertices: readonly Vector2[]): DrawingEdge[] {
    const list = this.#pieces.has(this.#list[this.#list.length - 1]) ? this.edges : this.#list;
    const last = list.at(-1);
    if (!last) return [];
    this.#catchUp(vertices);
    const near = this.#grid
      .find(boxAround(vertices[last.a], vertices[last.b], EDGE_MARGIN))
      .map((id) => this.#entries[id]);
    near.sort((one, other) => one.whole - other.whole || one.offset - other.offset);
    return [last, ...near.map(({ edge }) => edge).filter((edge) => edge !== last)];
  }

  replace(edge: DrawingEdge, pieces: DrawingEdge[], vertices: readonly Vector2[]): void {
    const id = this.#entryOfEdge.get(edge);
    if (id === undefined || pieces[0] === edge) return;
    const { whole, offset } = this.#entries[id];
    this.#grid.remove(id);
    this.#entryOfEdge.delete(edge);
    this.#pieces.set(edge, pieces);
    for (const piece of pieces) {
      this.#enter({ edge: piece, whole, offset: offset + vertices[piece.a].distanceTo(vertices[edge.a]) }, vertices);
    }
  }

  #catchUp(vertices: readonly Vector2[]): void {
    if (!this.#progress.isStillTrueOf(this.#list)) {
      [this.#grid, this.#progress] = [new BoxGrid(), new Progress()];
      this.#entries.length = 0;
      this.#entryOfEdge.clear();
    }
    for (let at = this.#progress.count; at < this.#list.length; at++) {
      this.#enter({ edge: this.#list[at], whole: this.#entries.length, offset: 0 }, vertices);
    }
    this.#progress.reach(this.#list, this.#list.length);
  }

  #enter(entry: Entry, vertices: readonly Vector2[]): void {
    this.#entries.push(entry);
    this.#entryOfEdge.set(entry.edge, this.#grid.add(boxAround(vertices[entry.edge.a], vertices[entry.edge.b])));
  }

  #putPiecesInPlace(): void {
    const unindexed = this.#list.length - this.#progress.count;
    const waiting = this.#list.splice(0).reverse();
    for (let edge = waiting.pop(); edge; edge = waiting.pop()) {
      const pieces = this.#pieces.get(edge);
      if (pieces) waiting.push(...pieces.reverse());
      else this.add(edge);
    }
    this.#pieces.clear();
    this.#progress.reach(this.#list, this.#list.length - unindexed);
  }
}
