import { countUp, sortByKey } from '../../base/sorting';

/** 1 for each edge that lies on no cycle. The edges are given by two vertex ids each. */
export function findBridges(ends: ArrayLike<number>, vertexAmount: number): Uint8Array {
  const endsByVertex = sortByKey(countUp(ends.length), ends, vertexAmount);
  const nextEnd = new Int32Array(vertexAmount).fill(-1);
  for (let at = ends.length - 1; at >= 0; at--) nextEnd[ends[endsByVertex[at]]] = at;
  const isBridge = new Uint8Array(ends.length / 2);
  /** When the search came to a vertex, and the earliest time that can be reached from below it. */
  const [arrival, earliest] = [new Uint32Array(vertexAmount), new Uint32Array(vertexAmount)];
  const cameBy = new Int32Array(vertexAmount).fill(-1);
  let time = 0;
  const way: number[] = [];
  const enter = (vertex: number, edge: number) => {
    arrival[vertex] = ++time;
    earliest[vertex] = time;
    cameBy[vertex] = edge;
    way.push(vertex);
  };
  for (let root = 0; root < vertexAmount; root++) {
    if (arrival[root] === 0) enter(root, -1);
    while (way.length > 0) {
      const vertex = way[way.length - 1];
      const end = endsByVertex[nextEnd[vertex]++];
      if (ends[end] === vertex) {
        const other = ends[end ^ 1];
        if (arrival[other] === 0) enter(other, end >> 1);
        else if (end >> 1 !== cameBy[vertex]) earliest[vertex] = Math.min(earliest[vertex], arrival[other]);
        continue;
      }
      way.pop();
      const parent = way.at(-1);
      if (parent === undefined) continue;
      earliest[parent] = Math.min(earliest[parent], earliest[vertex]);
      if (earliest[vertex] > arrival[parent]) isBridge[cameBy[vertex]] = 1;
    }
  }
  return isBridge;
}
