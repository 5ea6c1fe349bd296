import { Vector3 } from 'three';
import { type JudgedWall, MISPLACED } from '../../base/solids/layerFit';
import { writeNormal } from '../../base/solids/triangles';
import { listPlaces, mix, spacingOf } from './largeTriangles';
import { SolidSpace } from './solidSpace';

const place = new Vector3();
const inwards = new Vector3();
const normal = new Float64Array(3);

/**
 * Whether the layer leaves a wall hollow at a depth where it should be solid, or counts it twice, over more than a square
 * of the thickness. Looks only under large triangles that are out of place: nobody sees the faults of fine creases.
 */
export function isWallFaulty(wall: JudgedWall, depth: number): boolean {
  const { positions, triangles, layer, thickness, fits } = wall;
  const square = thickness ** 2;
  const isLarge = (triangle: number) => writeNormal(wall, triangle, normal) > square;
  const large = Array.from(fits.keys()).filter((triangle) => fits[triangle] === MISPLACED && isLarge(triangle));
  if (large.length === 0) return false;
  const spacing = spacingOf(wall, thickness);
  const hollow = new SolidSpace({ positions: layer, triangles });
  let faulty = 0;
  for (const triangle of large) {
    const doubleArea = writeNormal(wall, triangle, normal);
    inwards.fromArray(normal).multiplyScalar(-depth / doubleArea);
    const vertices = triangles.subarray(triangle * 3, triangle * 3 + 3);
    const places = [...listPlaces(Math.max(1, Math.floor(Math.sqrt(doubleArea) / spacing)))];
    const wrong = places.filter((shares) => hollow.isInside(mix(positions, vertices, shares, place).add(inwards)));
    faulty += (doubleArea / 2) * (wrong.length / places.length);
    if (faulty > square) return true;
  }
  return false;
}
