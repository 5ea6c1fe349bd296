/** The mesh that a request holds, and the edges that the user cuts it along. */
export interface UnwrapInput {
  /** x, y, z for each vertex. */
  positions: Float64Array;
  /** Three vertices for each triangle. */
  triangles: Uint32Array;
  /** Two vertices for each seam. */
  seams: Uint32Array;
}

const [SPACE, SHARP, NEW_LINE] = [32, 35, 10];

/** Reads the words of long texts one by one: a list of a million lines would take a hundred megabytes. */
class TextScanner {
  readonly #text: string;
  #at = 0;

  constructor(text: string) {
    this.#text = text;
  }

  /** The next word, behind blanks and comments; nothing at the end. */
  next(): string | undefined {
    const text = this.#text;
    while (this.#at < text.length) {
      const code = text.charCodeAt(this.#at);
      if (code === SHARP) {
        const end = text.indexOf('\n', this.#at);
        this.#at = end < 0 ? text.length : end;
      } else if (code > SPACE) break;
      else this.#at++;
    }
    const from = this.#at;
    while (this.#at < text.length && text.charCodeAt(this.#at) > SPACE) this.#at++;
    return from < this.#at ? text.slice(from, this.#at) : undefined;
  }

  readNumber(what: string): number {
    const word = this.next();
    const value = Number(word);
    if (word === undefined || !Number.isFinite(value)) throw new Error(`The mesh has "${word ?? ''}" for ${what}.`);
    return value;
  }

  readIndex(what: string, count: number): number {
    const value = this.readNumber(what);
    if (!Number.isInteger(value) || value < 0 || value >= count)
      throw new Error(`The mesh names ${value} for ${what}, and has ${count} of them.`);
    return value;
  }
}

function readSeams(text: string, vertexCount: number): Uint32Array {
  const scanner = new TextScanner(text);
  const ends: number[] = [];
  for (let word = scanner.next(); word !== undefined; word = scanner.next()) {
    const vertex = Number(word);
    if (!Number.isInteger(vertex) || vertex < 0 || vertex >= vertexCount)
      throw new Error(`A seam ends at the vertex "${word}", which the mesh lacks.`);
    ends.push(vertex);
  }
  if (ends.length % 2 !== 0) throw new Error('A seam has one end only.');
  return Uint32Array.from(ends);
}

export function readUnwrapInput(mesh: string, selection = ''): UnwrapInput {
  const scanner = new TextScanner(mesh);
  if (scanner.next() !== 'OFF') throw new Error('The mesh is no OFF text.');
  const vertexCount = scanner.readIndex('the number of vertices', Number.MAX_SAFE_INTEGER);
  const triangleCount = scanner.readIndex('the number of faces', Number.MAX_SAFE_INTEGER);
  scanner.next();
  if (vertexCount + triangleCount > mesh.length) throw new Error('The mesh is shorter than its counts.');
  const positions = new Float64Array(vertexCount * 3);
  for (let at = 0; at < positions.length; at++) positions[at] = scanner.readNumber('a coordinate');
  const triangles = new Uint32Array(triangleCount * 3);
  for (let at = 0; at < triangles.length; at++) {
    if (at % 3 === 0 && scanner.readNumber('the corners of a face') !== 3)
      throw new Error('Only triangles are unwrapped.');
    triangles[at] = scanner.readIndex('a corner', vertexCount);
  }
  return { positions, triangles, seams: readSeams(selection, vertexCount) };
}

/** What became of the mesh: a vertex for each place in the layout, and every triangle with its corners in order. */
export interface UnwrapOutput {
  /** For each vertex of the layout the one of the mesh that lies there. */
  sources: Uint32Array;
  /** u, v for each vertex of the layout. */
  uvs: Float64Array;
  triangles: Uint32Array;
}

/** Both counts, "x y z u v" for each vertex, and "3 a b c t" for each triangle, where t is its number in the mesh. */
export function writeUnwrapResult({ positions }: UnwrapInput, { sources, uvs, triangles }: UnwrapOutput): string {
  const lines = [`${sources.length} ${triangles.length / 3}`];
  for (let vertex = 0; vertex < sources.length; vertex++) {
    const at = sources[vertex] * 3;
    const place = `${positions[at]} ${positions[at + 1]} ${positions[at + 2]}`;
    lines.push(`${place} ${uvs[vertex * 2]} ${uvs[vertex * 2 + 1]}`);
  }
  for (let at = 0; at < triangles.length; at += 3)
    lines.push(`3 ${triangles[at]} ${triangles[at + 1]} ${triangles[at + 2]} ${at / 3}`);
  return `${lines.join(String.fromCharCode(NEW_LINE))}\n`;
}
