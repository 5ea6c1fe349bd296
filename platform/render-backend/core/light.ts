import { Vector3 } from 'three';
import type { Sampler } from './sampler';

/** Light on its way to a place. */
export class Beam {
  /** Towards the light. */
  readonly direction = new Vector3();
  distance = 0.5;
  /** The radiance over the likelihood of having been chosen. */
  readonly strength = new Vector3();
  /** Per solid angle, to be weighed against a material's own choice; endless for a light that no ray can hit. */
  density = 0.5;
  /** Sun and lamps shine straight through glass: no path would find them behind it. */
  passesGlass = false;
}

export interface Light {
  /** Chooses a beam that arrives at the place; false when there is none. */
  shine(place: Vector3, sampler: Sampler, beam: Beam): boolean;
}

/** The share that one way of choosing a direction gets beside another (the power heuristic). */
export function weighAgainst(density: number, other: number): number {
  const ratio = other / density;
  return 1 / (1 + ratio * ratio);
}
