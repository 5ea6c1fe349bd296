export const ISLAND_TRANSFORMATIONS = [
  'move',
  'scale',
  'rotate',
  'skew',
  'taper',
  'bend',
  'inflate',
  'flatten',
] as const;
export type IslandTransformation = (typeof ISLAND_TRANSFORMATIONS)[number];
export type IslandDirection = 'X+' | 'X-' | 'Z+' | 'Z-' | 'XZfree';

interface FlatPoint {
  x: number;
  z: number;
}

/** An island as it was when a drag of it began. */
export interface HeldIsland {
  /** x and z of each vertex from the island's centre, which is the middle of its box. */
  places: Float64Array;
  width: number;
  depth: number;
  centre: FlatPoint;
}

/** Where the pointer took hold, and where it is. */
export interface IslandDrag {
  transformation: IslandTransformation;
  direction: IslandDirection;
  from: FlatPoint;
  to: FlatPoint;
}

const LEAST_LENGTH = 1;
const LEAST_RADIUS = 0.1;
const TAPER_LENGTH = 100;
/** A pull of this length bends both ends by a quarter turn. */
const BEND_LENGTH = 180;

type Mapping = (x: number, z: number, out: Float64Array, at: number) => void;

function write(out: Float64Array, at: number, x: number, z: number): void {
  out[at] = x;
  out[at + 1] = z;
}

const scaleTo = (length: number, pull: number) => Math.max(LEAST_LENGTH, length + pull) / (length || 1);

function makeScaling({ width, depth }: HeldIsland, direction: IslandDirection, dx: number, dz: number): Mapping {
  if (direction === 'XZfree') {
    const ratio = scaleTo(Math.hypot(width, depth), dx + dz);
    return (x, z, out, at) => write(out, at, x * ratio, z * ratio);
  }
  const sign = direction[1] === '+' ? 1 : -1;
  const isAlongX = direction[0] === 'X';
  const length = isAlongX ? width : depth;
  const ratio = scaleTo(length, sign * (isAlongX ? dx : dz));
  // The far side stays where it is.
  const shift = (sign * (length * ratio - length)) / 2;
  if (isAlongX) return (x, z, out, at) => write(out, at, x * ratio + shift, z);
  return (x, z, out, at) => write(out, at, x, z * ratio + shift);
}

function makeRotation({ centre }: HeldIsland, { from, to }: IslandDrag): Mapping {
  const angle = Math.atan2(to.z - centre.z, to.x - centre.x) - Math.atan2(from.z - centre.z, from.x - centre.x);
  const [cos, sin] = [Math.cos(angle), Math.sin(angle)];
  return (x, z, out, at) => write(out, at, cos * x - sin * z, sin * x + cos * z);
}

function makeInflation({ places }: HeldIsland, isAlongX: boolean, pull: number): Mapping {
  let radius = LEAST_RADIUS;
  for (let at = 0; at < places.length; at += 2) radius = Math.max(radius, Math.hypot(places[at], places[at + 1]));
  return (x, z, out, at) => {
    const far = Math.min(1, Math.hypot(x, z) / radius);
    const way = pull * (3 * far ** 4 - 4 * far ** 3 + 1);
    write(out, at, isAlongX ? x + way : x, isAlongX ? z : z + way);
  };
}

function makeFlattening({ width, depth }: HeldIsland, direction: IslandDirection, dx: number, dz: number): Mapping {
  const limit = (half: number, pull: number, isUpper: boolean) =>
    isUpper ? Math.max(-half, half + pull) : Math.min(half, -half + pull);
  const [isUpper, isAlongX] = [direction[1] === '+', direction[0] === 'X'];
  const edge = isAlongX ? limit(width / 2, dx, isUpper) : limit(depth / 2, dz, isUpper);
  const press = isUpper ? Math.min : Math.max;
  if (isAlongX) return (x, z, out, at) => write(out, at, press(x, edge), z);
  return (x, z, out, at) => write(out, at, x, press(z, edge));
}

/** Turns each strip across the pull by as much as it is away from the middle, about a point beside the centre. */
function makeBend({ width, depth, centre }: HeldIsland, isAlongX: boolean, pull: number, to: FlatPoint): Mapping {
  const length = (isAlongX ? depth : -width) || 1;
  const [pivotX, pivotZ] = isAlongX ? [0, to.z - centre.z] : [to.x - centre.x, 0];
  return (x, z, out, at) => {
    const angle = ((isAlongX ? z : x) / length) * (pull / BEND_LENGTH) * Math.PI;
    const [cos, sin] = [Math.cos(angle), Math.sin(angle)];
    const [halfCos, halfSin] = [Math.cos(angle / 2), Math.sin(angle / 2)];
    // The pivot itself turns by half the angle about the centre.
    write(
      out,
      at,
      cos * (x - pivotX) + sin * (z - pivotZ) + halfCos * pivotX + halfSin * pivotZ,
      cos * (z - pivotZ) - sin * (x - pivotX) + halfCos * pivotZ - halfSin * pivotX,
    );
  };
}

function makeMapping(island: HeldIsland, drag: IslandDrag): Mapping {
  const { direction, from, to } = drag;
  const [dx, dz] = [to.x - from.x, to.z - from.z];
  const isAlongX = direction[0] === 'X';
  const pull = isAlongX ? dx : dz;
  /** How far a vertex is from the middle, as a share of the island's length across the pull. */
  const shareOf = (x: number, z: number) => (isAlongX ? z / (island.depth || 1) : x / (island.width || 1));
  switch (drag.transformation) {
    case 'move':
      return (x, z, out, at) => write(out, at, x + to.x - island.centre.x, z + to.z - island.centre.z);
    case 'scale':
      return makeScaling(island, direction, dx, dz);
    case 'rotate':
      return makeRotation(island, drag);
    case 'skew':
      return (x, z, out, at) => {
        const way = -shareOf(x, z) * pull;
        write(out, at, isAlongX ? x + way : x, isAlongX ? z : z + way);
      };
    case 'taper':
      return (x, z, out, at) => {
        const ratio = 1 - (shareOf(x, z) * pull) / TAPER_LENGTH;
        write(out, at, isAlongX ? x * ratio : x, isAlongX ? z : z * ratio);
      };
    case 'bend':
      return makeBend(island, isAlongX, pull, to);
    case 'inflate':
      return makeInflation(island, isAlongX, pull);
    case 'flatten':
      return makeFlattening(island, direction, dx, dz);
  }
}

/**
 * Where the drag brings the vertices, from the centre that the island had. It always starts from the island as it was
 * taken hold of, so the pointer's way there makes no difference.
 */
export function deformIsland(island: HeldIsland, drag: IslandDrag): Float64Array {
  const map = makeMapping(island, drag);
  const deformed = new Float64Array(island.places.length);
  for (let at = 0; at < deformed.length; at += 2) map(island.places[at], island.places[at + 1], deformed, at);
  return deformed;
}
