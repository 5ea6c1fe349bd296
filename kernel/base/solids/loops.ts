/**
 * Chains directed edges into closed loops, each a list of edges in which no node comes twice. Edges that lead nowhere
 * belong to no loop.
 */
export function chainLoops(starts: ArrayLike<number>, ends: ArrayLike<number>): number[][] {
  const leaving = new Map<number, number[]>();
  for (let edge = starts.length - 1; edge >= 0; edge--) {
    const known = leaving.get(starts[edge]);
    if (known) known.push(edge);
    else leaving.set(starts[edge], [edge]);
  }
  const loops: number[][] = [];
  const path: number[] = [];
  const placeOnPath = new Map<number, number>();
  const cutPath = (place: number) => {
    const cut = path.splice(place);
    for (const edge of cut) placeOnPath.delete(starts[edge]);
    return cut;
  };
  for (let first = 0; first < starts.length; first++) {
    let node = starts[first];
    for (let edge = leaving.get(node)?.pop(); edge !== undefined || path.length > 0; edge = leaving.get(node)?.pop()) {
      if (edge === undefined) {
        node = starts[cutPath(path.length - 1)[0]];
        continue;
      }
      placeOnPath.set(node, path.length);
      path.push(edge);
      node = ends[edge];
      const place = placeOnPath.get(node);
      if (place !== undefined) loops.push(cutPath(place));
    }
  }
  return loops;
}

/** The mean of three numbers per vertex over the given vertices: the centre of a fan, its colour or its material. */
export function meanOver(values: ArrayLike<number>, vertices: readonly number[]): [number, number, number] {
  const mean = (part: number) => vertices.reduce((sum, vertex) => sum + values[vertex * 3 + part], 0) / vertices.length;
  return [mean(0), mean(1), mean(2)];
}
