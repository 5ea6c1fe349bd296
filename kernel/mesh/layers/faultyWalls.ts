import { Vector3 } from 'three';
import { type LongOperation, runInSlices } from '../../base/slices';
import { areaOf } from '../../base/solids/enclosed';
import { type JudgedWall, MISPLACED } from '../../base/solids/layerFit';
import { writeNormal } from '../../base/solids/triangles';
import { listPlaces, mix, spacingOf } from './largeTriangles';
import { SolidSpace } from './solidSpace';

const SLICE = 100;
/** About so many triangles are looked under. */
const MOST_LOOKED_AT = 10_000;
/** In thicknesses, where walls should be solid. */
const DEPTHS = [0.5, 0.7, 0.9];
/** Of all walls: less is wrong in fine creases, where nobody misses it. */
const UNTOLD = 0.003;

const place = new Vector3();
const inwards = new Vector3();
const normal = new Float64Array(3);

/** Whether a layer leaves more than a negligible part of the walls hollow that should be solid, or counts it twice. */
export async function areWallsFaulty(wall: JudgedWall, operation?: LongOperation): Promise<boolean> {
  const { positions, triangles, layer, thickness, fits } = wall;
  const misplaced = Array.from(fits.keys()).filter((triangle) => fits[triangle] === MISPLACED);
  const step = Math.ceil(misplaced.length / MOST_LOOKED_AT);
  const looked = misplaced.filter((_, at) => at % step === 0);
  const hollow = new SolidSpace({ positions: layer, triangles });
  const spacing = spacingOf(wall, thickness);
  /** How much of the wall under a triangle is wrong. */
  const measure = (triangle: number) => {
    const doubleArea = writeNormal(wall, triangle, normal);
    if (doubleArea === 0) return 0;
    inwards.fromArray(normal).multiplyScalar(-thickness / doubleArea);
    const vertices = triangles.subarray(triangle * 3, triangle * 3 + 3);
    const places = [...listPlaces(Math.max(1, Math.floor(Math.sqrt(doubleArea) / spacing)))];
    const isWrong = (shares: readonly number[], depth: number) =>
      hollow.isInside(mix(positions, vertices, shares, place).addScaledVector(inwards, depth));
    const wrong = places.flatMap((shares) => DEPTHS.filter((depth) => isWrong(shares, depth)));
    return ((doubleArea / 2) * wrong.length) / (places.length * DEPTHS.length);
  };
  let faulty = 0;
  const look = (from: number, to: number) => {
    for (const triangle of looked.slice(from, to)) faulty += measure(triangle) * step;
  };
  await runInSlices(looked.length, SLICE, look, operation);
  return faulty > UNTOLD * areaOf(wall);
}
