import { Vector3 } from 'three';
import type { LongOperation } from '../../base/slices';
import { areaOf } from '../../base/solids/enclosed';
import { type JudgedWall, MISPLACED } from '../../base/solids/layerFit';
import { writeNormal } from '../../base/solids/triangles';
import { countUp } from '../../base/sorting';
import { listPlaces, mix, spacingOf } from './largeTriangles';
import { listInside } from './solidSpace';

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
  const misplaced = countUp(fits.length).filter((triangle) => fits[triangle] === MISPLACED);
  const step = Math.ceil(misplaced.length / MOST_LOOKED_AT);
  const spacing = spacingOf(wall, thickness);
  const looked: number[] = [];
  /** How much of the walls each of them stands for. */
  const areas: number[] = [];
  for (let at = 0; at < misplaced.length; at += step) {
    const doubleArea = writeNormal(wall, misplaced[at], normal);
    if (doubleArea === 0) continue;
    inwards.fromArray(normal).multiplyScalar(-thickness / doubleArea);
    const vertices = triangles.subarray(misplaced[at] * 3, misplaced[at] * 3 + 3);
    const spots = [...listPlaces(Math.max(1, Math.floor(Math.sqrt(doubleArea) / spacing)))];
    for (const shares of spots) {
      for (const depth of DEPTHS) {
        looked.push(...mix(positions, vertices, shares, place).addScaledVector(inwards, depth));
        areas.push(((doubleArea / 2) * step) / (spots.length * DEPTHS.length));
      }
    }
  }
  const wrong = await listInside({ positions: layer, triangles }, Float64Array.from(looked), operation);
  return wrong.reduce((sum, at) => sum + areas[at], 0) > UNTOLD * areaOf(wall);
}
