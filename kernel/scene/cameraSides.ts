import { Vector3 } from 'three';

/** Corner and edge views look from 45 degrees, not along the cube's diagonal. */
const SLANT = Math.SQRT1_2;

const PARTS: Record<string, readonly [axis: 'x' | 'y' | 'z', sign: 1 | -1]> = {
  left: ['x', -1],
  right: ['x', 1],
  front: ['z', 1],
  back: ['z', -1],
  top: ['y', 1],
  bottom: ['y', -1],
};

/** The unit vector from the aim to a camera on that side, such as "top" or "bottomFrontLeft". */
export function directionOfSide(side: string): Vector3 | undefined {
  const words = side
    .replace(/([A-Z])/g, ' $1')
    .toLowerCase()
    .split(' ');
  const parts = words.map((word) => (Object.hasOwn(PARTS, word) ? PARTS[word] : undefined));
  const direction = new Vector3();
  for (const part of parts) {
    if (!part) return undefined;
    direction[part[0]] = part[1];
  }
  const isSlantedUp = direction.y !== 0 && parts.length > 1;
  const isCorner = direction.x !== 0 && direction.z !== 0;
  const level = (isSlantedUp ? SLANT : 1) * (isCorner ? SLANT : 1);
  return direction.set(direction.x * level, direction.y * (isSlantedUp ? SLANT : 1), direction.z * level);
}
