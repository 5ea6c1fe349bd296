import { PointTable } from '../../base/weld';

/** Objects that were centred on themselves lie this close to where they were. */
const CENTERING_ERROR = 1e-5;
const CELL = 2 * CENTERING_ERROR;
const NONE = -1;

const near: number[] = [];

/**
 * Finds which vertices of several objects become one: those at one place, and those of different objects that only
 * rounding keeps apart.
 */
export class VertexWeld {
  readonly #vertices: Float64Array;
  readonly #upscale: number;
  readonly #places: PointTable;
  readonly #vertexOfPlace: Int32Array;
  readonly #cells: PointTable;
  readonly #firstInCell: Int32Array;
  readonly #nextInCell: Int32Array;
  /** The object whose vertex was last welded here: a second one would make its face collapse. */
  readonly #takenBy: Int32Array;
  #source = 0;
  #firstOfSource = 0;

  /** The vertices may still be written while they are entered. */
  constructor(vertices: Float64Array, upscale: number) {
    const amount = vertices.length / 3;
    this.#vertices = vertices;
    this.#upscale = upscale;
    this.#places = new PointTable(amount);
    this.#vertexOfPlace = new Int32Array(amount);
    this.#cells = new PointTable(amount);
    this.#firstInCell = new Int32Array(amount).fill(NONE);
    this.#nextInCell = new Int32Array(amount);
    this.#takenBy = new Int32Array(amount);
  }

  /** What follows belongs to another object. */
  beginSource(firstVertex: number): void {
    this.#source++;
    this.#firstOfSource = firstVertex;
  }

  /** The vertex that this one becomes: itself when it is new. */
  enter(vertex: number): number {
    const x = this.#vertices[vertex * 3];
    const y = this.#vertices[vertex * 3 + 1];
    const z = this.#vertices[vertex * 3 + 2];
    const upscale = this.#upscale;
    const known = this.#places.size;
    const place = this.#places.add(Math.round(x * upscale), Math.round(y * upscale), Math.round(z * upscale));
    if (place < known && this.#source > 0) return this.#take(this.#vertexOfPlace[place]);
    const other = this.#source > 0 ? this.#findNear(x, y, z) : NONE;
    const result = other === NONE ? vertex : this.#take(other);
    this.#vertexOfPlace[place] = result;
    if (result === vertex) this.#enterCell(vertex, x, y, z);
    return result;
  }

  #take(vertex: number): number {
    this.#takenBy[vertex] = this.#source;
    return vertex;
  }

  #enterCell(vertex: number, x: number, y: number, z: number): void {
    const cell = this.#cells.add(Math.floor(x / CELL), Math.floor(y / CELL), Math.floor(z / CELL));
    this.#nextInCell[vertex] = this.#firstInCell[cell];
    this.#firstInCell[cell] = vertex;
  }

  #findNear(x: number, y: number, z: number): number {
    let nearest = NONE;
    let least = CENTERING_ERROR * CENTERING_ERROR;
    near.length = 0;
    for (const value of [x, y, z])
      near.push(Math.floor((value - CENTERING_ERROR) / CELL), Math.floor((value + CENTERING_ERROR) / CELL));
    for (let i = near[0]; i <= near[1]; i++) {
      for (let j = near[2]; j <= near[3]; j++) {
        for (let k = near[4]; k <= near[5]; k++) {
          const cell = this.#cells.find(i, j, k);
          for (let vertex = cell < 0 ? NONE : this.#firstInCell[cell]; vertex >= 0; vertex = this.#nextInCell[vertex]) {
            const distance = this.#squaredDistance(vertex, x, y, z);
            if (distance > least || vertex >= this.#firstOfSource || this.#takenBy[vertex] === this.#source) continue;
            least = distance;
            nearest = vertex;
          }
        }
      }
    }
    return nearest;
  }

  #squaredDistance(vertex: number, x: number, y: number, z: number): number {
    const at = vertex * 3;
    return (this.#vertices[at] - x) ** 2 + (this.#vertices[at + 1] - y) ** 2 + (this.#vertices[at + 2] - z) ** 2;
  }
}
