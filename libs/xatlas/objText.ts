export interface Triangles {
  /** x, y, z for each vertex. */
  positions: Float64Array;
  /** Three vertices for each triangle. */
  triangles: Uint32Array;
}

const NUMBERS = /\S+/g;

/** Reads vertices and triangles of a Wavefront OBJ text, line by line, without a list of the lines. */
export function readTriangles(text: string): Triangles {
  const positions: number[] = [];
  const triangles: number[] = [];
  for (let from = 0; from < text.length; ) {
    const found = text.indexOf('\n', from);
    const end = found < 0 ? text.length : found;
    const isVertex = text.startsWith('v ', from);
    if (isVertex || text.startsWith('f ', from)) {
      const words = text.slice(from + 2, end).match(NUMBERS) ?? [];
      if (words.length < 3) throw new Error(`The mesh has a line that is too short: "${text.slice(from, end)}".`);
      if (isVertex) positions.push(Number(words[0]), Number(words[1]), Number(words[2]));
      else if (words.length > 3) throw new Error('An atlas is made of triangles only.');
      else for (const word of words) triangles.push(Number.parseInt(word, 10) - 1);
    }
    from = end + 1;
  }
  const isBroken = triangles.some((vertex) => !(vertex >= 0 && vertex * 3 < positions.length));
  if (isBroken || !positions.every(Number.isFinite)) throw new Error('The mesh names vertices that it lacks.');
  if (triangles.length === 0) throw new Error('The mesh has no triangles.');
  return { positions: Float64Array.from(positions), triangles: Uint32Array.from(triangles) };
}

/** Every triangle has corners of its own, in the order in which it came; `uvs` holds six numbers for each. */
export function writeWithUvs({ positions, triangles }: Triangles, uvs: Float32Array): Uint8Array {
  const lines: string[] = [];
  for (const vertex of triangles)
    lines.push(`v ${positions[vertex * 3]} ${positions[vertex * 3 + 1]} ${positions[vertex * 3 + 2]}`);
  for (let at = 0; at < uvs.length; at += 2) lines.push(`vt ${uvs[at]} ${uvs[at + 1]}`);
  for (let corner = 1; corner <= triangles.length; corner += 3)
    lines.push(`f ${corner}/${corner} ${corner + 1}/${corner + 1} ${corner + 2}/${corner + 2}`);
  return new TextEncoder().encode(`${lines.join('\n')}\n`);
}
