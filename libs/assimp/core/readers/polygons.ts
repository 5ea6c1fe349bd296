import earcut from 'earcut';

/** The polygon's normal, by Newell's method; as long as twice its area. */
function normalOf(points: ArrayLike<number>, corners: readonly number[]): [number, number, number] {
  let [x, y, z] = [0, 0, 0];
  for (const [place, corner] of corners.entries()) {
    const a = corner * 3;
    const b = corners[(place + 1) % corners.length] * 3;
    x += (points[a + 1] - points[b + 1]) * (points[a + 2] + points[b + 2]);
    y += (points[a + 2] - points[b + 2]) * (points[a] + points[b]);
    z += (points[a] - points[b]) * (points[a + 1] + points[b + 1]);
  }
  return [x, y, z];
}

/** The two axes that show the polygon largest, in the order that keeps its turning direction. */
function chooseAxes([x, y, z]: readonly number[]): [number, number] {
  const [ax, ay, az] = [Math.abs(x), Math.abs(y), Math.abs(z)];
  if (az >= ax && az >= ay) return z >= 0 ? [0, 1] : [1, 0];
  if (ax >= ay) return x >= 0 ? [1, 2] : [2, 1];
  return y >= 0 ? [2, 0] : [0, 2];
}

/**
 * Parts a polygon into triangles, each as three places within `corners`, turning as the polygon does. Polygons may be
 * bent inwards; `points` holds x, y, z per point.
 */
export function triangulate(points: ArrayLike<number>, corners: readonly number[]): number[] {
  if (corners.length === 3) return [0, 1, 2];
  const [first, second] = chooseAxes(normalOf(points, corners));
  const flat = corners.flatMap((corner) => [points[corner * 3 + first], points[corner * 3 + second]]);
  const turns = (a: number, b: number, c: number) =>
    (flat[b * 2] - flat[a * 2]) * (flat[c * 2 + 1] - flat[a * 2 + 1]) -
    (flat[b * 2 + 1] - flat[a * 2 + 1]) * (flat[c * 2] - flat[a * 2]);
  if (corners.length === 4) return turns(0, 1, 2) > 0 === turns(0, 2, 3) > 0 ? [0, 1, 2, 0, 2, 3] : [0, 1, 3, 1, 2, 3];
  const triangles = earcut(flat);
  if (triangles.length < (corners.length - 2) * 3) {
    // Crossing or folded outlines: a fan keeps every corner, so that neighbours stay joined.
    return corners.slice(2).flatMap((_, place) => [0, place + 1, place + 2]);
  }
  for (let at = 0; at < triangles.length; at += 3) {
    if (turns(triangles[at], triangles[at + 1], triangles[at + 2]) >= 0) continue;
    [triangles[at + 1], triangles[at + 2]] = [triangles[at + 2], triangles[at + 1]];
  }
  return triangles;
}
