import type { Vector3 } from 'three';

/** The side of the box that a handle stands for, as a unit vector; zero for a handle that stands for none. */
export function sideVector(direction: string | undefined, out: Vector3): Vector3 {
  out.set(0, 0, 0);
  if (!direction || direction === 'XZfree') return out;
  for (const axis of ['x', 'y', 'z'] as const) {
    const at = direction.indexOf(axis.toUpperCase());
    if (at >= 0) out[axis] = direction[at + 1] === '-' ? -1 : 1;
  }
  return out;
}
