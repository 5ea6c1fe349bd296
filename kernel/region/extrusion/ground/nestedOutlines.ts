import { Box2, ShapeUtils, Vector2, type Vector3 } from 'three';

/** The directions of a plane's coordinates; the normal's tip sees the second to the left of the first. */
export type PlaneAxes = readonly [across: Vector3, up: Vector3];

export interface FlatOutline {
  flat: Vector2[];
  box: Box2;
}

export interface Outline extends FlatOutline {
  /** Counter-clockwise seen from the normal's tip, and the same in the plane. */
  points: Vector3[];
  area: number;
  children: Outline[];
}

export function flattenOutline(points: readonly Vector3[], [across, up]: PlaneAxes): FlatOutline {
  const flat = points.map((point) => new Vector2(point.dot(across), point.dot(up)));
  return { flat, box: new Box2().setFromPoints(flat) };
}

/** Of outlines that don't cross. */
export function surrounds({ box, flat }: FlatOutline, inner: FlatOutline): boolean {
  if (!box.containsBox(inner.box)) return false;
  const { x, y } = inner.flat[0].clone().lerp(inner.flat[1], 0.5);
  let isInside = false;
  for (const [at, a] of flat.entries()) {
    const b = flat[(at + 1) % flat.length];
    if (a.y > y !== b.y > y && x < a.x + ((y - a.y) * (b.x - a.x)) / (b.y - a.y)) isInside = !isInside;
  }
  return isInside;
}

/** The outermost ones, each with those inside it. */
export function nestOutlines(loops: readonly Vector3[][], axes: PlaneAxes): Outline[] {
  const outlines = loops.map((points): Outline => {
    const { flat, box } = flattenOutline(points, axes);
    const area = ShapeUtils.area(flat);
    if (area < 0) for (const list of [points, flat]) list.reverse();
    return { points, flat, box, area: Math.abs(area), children: [] };
  });
  const roots: Outline[] = [];
  const nest = (outline: Outline, siblings: Outline[]): void => {
    const parent = siblings.find((one) => surrounds(one, outline));
    if (parent) nest(outline, parent.children);
    else siblings.push(outline);
  };
  for (const outline of outlines.sort((one, other) => other.area - one.area)) nest(outline, roots);
  return roots;
}
