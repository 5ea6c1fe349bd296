/** On which side of the line from a to b the origin lies; one on the line counts as moved a hair, for all lines alike. */
const sideOf = (area: number, au: number, av: number, bu: number, bv: number) => Math.sign(area || av - bv || bu - au);

/**
 * Where the line along `axis` through (u, v) on the next two axes passes the triangle, NaN when it misses. A line through
 * an edge or a corner of a closed surface passes it as often as a line just beside.
 */
export function crossingAlong(
  positions: Float64Array,
  triangles: Uint32Array,
  triangle: number,
  axis: number,
  u: number,
  v: number,
): number {
  const a = triangles[triangle * 3] * 3;
  const b = triangles[triangle * 3 + 1] * 3;
  const c = triangles[triangle * 3 + 2] * 3;
  const uAxis = (axis + 1) % 3;
  const vAxis = (axis + 2) % 3;
  const au = positions[a + uAxis] - u;
  const av = positions[a + vAxis] - v;
  const bu = positions[b + uAxis] - u;
  const bv = positions[b + vAxis] - v;
  const cu = positions[c + uAxis] - u;
  const cv = positions[c + vAxis] - v;
  const weightA = bu * cv - bv * cu;
  const weightB = cu * av - cv * au;
  const weightC = au * bv - av * bu;
  const side = sideOf(weightA, bu, bv, cu, cv);
  if (side !== sideOf(weightB, cu, cv, au, av) || side !== sideOf(weightC, au, av, bu, bv)) return Number.NaN;
  const start = positions[a + axis];
  const rise = weightB * (positions[b + axis] - start) + weightC * (positions[c + axis] - start);
  return start + rise / (weightA + weightB + weightC);
}
