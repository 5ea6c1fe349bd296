import { Vector3 } from 'three';
import { mixBits } from './sampler';
import { share } from './sharedArrays';
import { areaNormal, type Triangles } from './triangles';

/** Neighbours that meet flatter than a degree are one face. */
const FLAT_COSINE = Math.cos(Math.PI / 180);
const ALL_SIDES = 0b111;

const normal = new Vector3();
const otherNormal = new Vector3();

/** A side has the number of the corner that it starts at. */
const endOf = (side: number) => (side % 3 === 2 ? side - 2 : side + 1);

/** For each triangle, a bit for each side that is a crease or the border of its object. */
export function findCreases({ count, corners, owners }: Triangles): Uint8Array {
  const creases = share(Uint8Array, count).fill(ALL_SIDES);
  const rounded = new Float32Array(3);
  const bits = new Int32Array(rounded.buffer);
  const hashCorner = (corner: number) => {
    // Adding 0 makes -0 hash as 0.
    for (let axis = 0; axis < 3; axis++) rounded[axis] = corners[corner * 3 + axis] + 0;
    return mixBits(mixBits(mixBits(bits[0]) + bits[1]) + bits[2]);
  };
  const isSamePlace = (a: number, b: number) =>
    corners[a * 3] === corners[b * 3] &&
    corners[a * 3 + 1] === corners[b * 3 + 1] &&
    corners[a * 3 + 2] === corners[b * 3 + 2];
  const isSameEdge = (a: number, b: number) =>
    owners[(a / 3) | 0] === owners[(b / 3) | 0] &&
    ((isSamePlace(a, endOf(b)) && isSamePlace(endOf(a), b)) || (isSamePlace(a, b) && isSamePlace(endOf(a), endOf(b))));

  const sides = new Int32Array(2 ** Math.ceil(Math.log2(count * 4 + 1))).fill(-1);
  const mask = sides.length - 1;
  for (let side = 0; side < count * 3; side++) {
    let slot = (hashCorner(side) + hashCorner(endOf(side))) & mask;
    while (sides[slot] >= 0 && !isSameEdge(side, sides[slot])) slot = (slot + 1) & mask;
    const other = sides[slot];
    if (other < 0) {
      sides[slot] = side;
      continue;
    }
    areaNormal(corners, (side / 3) | 0, normal).normalize();
    if (
      Math.abs(
        areaNormal(corners, (other / 3) | 0, otherNormal)
          .normalize()
          .dot(normal),
      ) < FLAT_COSINE
    )
      continue;
    creases[(side / 3) | 0] &= ~(1 << (side % 3));
    creases[(other / 3) | 0] &= ~(1 << (other % 3));
  }
  return creases;
}
