import type { PolygonMesh, Sides } from './polygonMesh';

interface OpenBorders {
  /** Per vertex: 0 when it lies on no open border. */
  openSides: Uint8Array;
  /** Per vertex the ends of its two open edges; the first is -1 where several borders meet. */
  neighbours: Int32Array;
}

export function findOpenBorders({ positions, corners }: PolygonMesh, sides: Sides): OpenBorders {
  const neighbours = new Int32Array((positions.length / 3) * 2).fill(-1);
  const openSides = new Uint8Array(positions.length / 3);
  const add = (vertex: number, neighbour: number) => {
    if (openSides[vertex] < 2) neighbours[vertex * 2 + openSides[vertex]] = neighbour;
    else neighbours[vertex * 2] = -1;
    openSides[vertex] = Math.min(openSides[vertex] + 1, 3);
  };
  for (let side = 0; side < corners.length; side++) {
    if (sides.twins[side] >= 0) continue;
    const end = corners[sides.next(side)];
    add(corners[side], end);
    add(end, corners[side]);
  }
  return { openSides, neighbours };
}

/** Moves the vertices of open borders as points of a curve, `own` being the weight that each keeps. */
export function smoothOpenBorders(
  source: Float64Array,
  target: Float64Array,
  isHeld: Uint8Array,
  { openSides, neighbours }: OpenBorders,
  own: number,
): void {
  for (let vertex = 0; vertex < openSides.length; vertex++) {
    const [before, after] = [neighbours[vertex * 2], neighbours[vertex * 2 + 1]];
    if (openSides[vertex] === 0 || isHeld[vertex] || before < 0) continue;
    for (let axis = 0; axis < 3; axis++) {
      const around = source[before * 3 + axis] + source[after * 3 + axis];
      target[vertex * 3 + axis] = source[vertex * 3 + axis] * own + (around * (1 - own)) / 2;
    }
  }
}
