import { Vector3 } from 'three';
import type { SceneObject } from '../geometry/contracts';
import { endsOfEdge, readVertex } from '../geometry/meshElements';

/** Edges by the places of their ends, six numbers each: those outlast a change of the topology. */
export type EdgeMemory = Float64Array;

const place = new Vector3();

export function endsInObject({ geometry }: SceneObject, edge: number): [number, number] {
  if (geometry.isMesh()) return endsOfEdge(geometry, edge);
  const { a, b } = geometry.getEdges()[edge];
  return [a, b];
}

export const rememberEdges = (object: SceneObject, pairs: readonly (readonly [number, number])[]): EdgeMemory =>
  Float64Array.from(
    pairs.flatMap((ends) => ends.flatMap((vertex) => readVertex(object.geometry, vertex, place).toArray())),
  );

export function joinMemories(one: EdgeMemory, other: EdgeMemory): EdgeMemory {
  const joined = new Float64Array(one.length + other.length);
  joined.set(one);
  joined.set(other, one.length);
  return joined;
}

/** The same number for equal places, and mostly another one for others: it spares large solids their text keys. */
const mix = (x: number, y: number, z: number): number => x * 0.7548776662 + y * 0.5698402909 + z * 0.3819660113;

/** The remembered edges that the object still has. */
export function findEdges(object: SceneObject, memory: EdgeMemory): number[] {
  if (memory.length === 0) return [];
  const mixes = new Set<number>();
  const keys = new Set<string>();
  const keyOf = (one: ArrayLike<number>, other: ArrayLike<number>) => `${Array.from(one)};${Array.from(other)}`;
  for (let at = 0; at < memory.length; at += 6) {
    const [one, other] = [memory.subarray(at, at + 3), memory.subarray(at + 3, at + 6)];
    mixes.add(mix(one[0], one[1], one[2])).add(mix(other[0], other[1], other[2]));
    keys.add(keyOf(one, other)).add(keyOf(other, one));
  }
  const { geometry } = object;
  const isEnd = new Uint8Array(geometry.getVertexAmount());
  for (let vertex = 0; vertex < isEnd.length; vertex++) {
    const { x, y, z } = readVertex(geometry, vertex, place);
    if (mixes.has(mix(x, y, z))) isEnd[vertex] = 1;
  }
  const found: number[] = [];
  for (let edge = 0; edge < geometry.getEdgeAmount(); edge++) {
    const [a, b] = endsInObject(object, edge);
    if (isEnd[a] + isEnd[b] < 2) continue;
    if (keys.has(keyOf(readVertex(geometry, a, place).toArray(), readVertex(geometry, b, place).toArray())))
      found.push(edge);
  }
  return found;
}
