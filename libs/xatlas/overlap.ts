/** Triangles that share a side or a corner only touch: rounding must not make that an overlap. */
const TOUCHING = 1e-3;

/** Whether all of one lies beyond a side of the other; both run counter-clockwise. */
function isApart(sides: ArrayLike<number>, points: ArrayLike<number>): boolean {
  for (let at = 0; at < 6; at += 2) {
    const next = (at + 2) % 6;
    const [u, v] = [sides[next] - sides[at], sides[next + 1] - sides[at + 1]];
    const slack = TOUCHING * (u * u + v * v);
    let isBeyond = true;
    for (let point = 0; point < 6 && isBeyond; point += 2)
      isBeyond = u * (points[point + 1] - sides[at + 1]) - v * (points[point] - sides[at]) <= slack;
    if (isBeyond) return true;
  }
  return false;
}

export const overlaps = (one: ArrayLike<number>, other: ArrayLike<number>): boolean =>
  !isApart(one, other) && !isApart(other, one);
