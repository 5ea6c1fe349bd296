/*
 * Sorts the triangles of a text file into meshes by part name and colour. Each line is judged by
 * how many numbers it starts with, and a name holds until the next one.
 */
import type { Bytes } from '../../../native/messages';
import type { Model, ModelMesh, Rgb } from '../model';

const POINTS = 9;
/** Red, green and blue before the points. */
const WITH_COLOR = 12;

/** One triangle per line; a line of text names the part that follows. */
export function readRaw(bytes: Bytes, title: string): Model {
  const parts = new Map<string, { mesh: ModelMesh; positions: number[] }>();
  let name = title;
  for (const line of new TextDecoder().decode(bytes).split(/\r?\n/)) {
    const words = line.trim().split(/\s+/);
    const numbers = words.map(Number);
    const length = numbers.findIndex(Number.isNaN);
    const count = length < 0 ? numbers.length : length;
    if (count < POINTS) {
      // An empty line turns into a single 0, so its count is 1 and the name stays.
      if (words[0] && count === 0) name = line.trim();
      continue;
    }
    const hasColor = count >= WITH_COLOR;
    const color: Rgb | undefined = hasColor ? [numbers[0], numbers[1], numbers[2]] : undefined;
    // The colour belongs to the key, so one name with two colours gives two meshes.
    const key = `${name}\n${color}`;
    const part = parts.get(key) ?? {
      mesh: { name, positions: new Float32Array(0), material: color && { name: '', color } },
      positions: [],
    };
    parts.set(key, part);
    const start = hasColor ? WITH_COLOR - POINTS : 0;
    for (let at = start; at < start + POINTS; at++) part.positions.push(numbers[at]);
  }
  return {
    meshes: [...parts.values()].map(({ mesh, positions }) => ({ ...mesh, positions: Float32Array.from(positions) })),
  };
}
