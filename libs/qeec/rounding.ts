/** Points nearer than this share of the mesh's size are one: seams rarely close to the last digit. */
const WELD_SHARE = 1e-6;

/** What coordinates are rounded to before points are compared. */
export function makeRounding(positions: ArrayLike<number>): (coordinate: number) => number {
  let [least, most] = [Number.POSITIVE_INFINITY, Number.NEGATIVE_INFINITY];
  for (let at = 0; at < positions.length; at++) {
    if (positions[at] < least) least = positions[at];
    if (positions[at] > most) most = positions[at];
  }
  const perUnit = 1 / ((most - least || 1) * WELD_SHARE);
  return (coordinate) => Math.round(coordinate * perUnit);
}
