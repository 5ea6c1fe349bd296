import { MathUtils, Vector3 } from 'three';
import type { LampDescription } from '../texts/sceneDescription';
import { luminanceOf } from './colors';
import { directionAt, Frame } from './directions';
import type { Beam, Light } from './light';
import type { Sampler } from './sampler';

const toLamp = new Vector3();
const frame = new Frame();

export class Lamp {
  /** What leaves the surface of a sphere lamp. */
  readonly radiance: Vector3;
  readonly #position: Vector3;
  readonly #intensity: Vector3;
  readonly #radius: number;
  readonly #spot: LampDescription['spot'];
  /** From a spot's target to the spot. */
  readonly #backwards: Vector3;

  constructor({ position, gain, radius, spot }: LampDescription, lampDistance: number) {
    this.#position = new Vector3(...position);
    this.#intensity = new Vector3(...gain).multiplyScalar(Math.PI * lampDistance ** 2);
    this.#radius = radius;
    this.radiance = this.#intensity.clone().divideScalar(Math.PI * radius ** 2);
    this.#spot = spot;
    this.#backwards = this.#position
      .clone()
      .sub(new Vector3(...(spot?.target ?? position)))
      .normalize();
    if (this.#backwards.lengthSq() === 0) this.#backwards.set(0, 0, 1);
  }

  /** Per square of distance, and dimmed outside a spot's full cone. Leaves the way to the lamp in `toLamp`. */
  #findFalloff(place: Vector3): number {
    const squared = toLamp.subVectors(this.#position, place).lengthSq();
    const falloff = 1 / Math.max(squared, this.#radius ** 2, 1e-12);
    if (!this.#spot) return falloff;
    const cosine = toLamp.dot(this.#backwards) / Math.sqrt(squared) || 0;
    return falloff * MathUtils.smoothstep(cosine, this.#spot.darkCosine, this.#spot.fullCosine);
  }

  findImportance(place: Vector3): number {
    return luminanceOf(this.#intensity) * this.#findFalloff(place);
  }

  /** One minus the cosine of the cone that a sphere fills; from within it fills every direction. */
  #findOpening(): number {
    const squaredSine = this.#radius ** 2 / toLamp.lengthSq();
    return squaredSine >= 1 ? 2 : squaredSine / (1 + Math.sqrt(1 - squaredSine));
  }

  findDensity(place: Vector3): number {
    toLamp.subVectors(this.#position, place);
    return 1 / (2 * Math.PI * this.#findOpening());
  }

  /** Where a ray meets a sphere lamp; no number when it does not. */
  findDistance(origin: Vector3, direction: Vector3): number {
    if (this.#radius === 0) return Number.NaN;
    const middle = toLamp.subVectors(this.#position, origin).dot(direction);
    const halfChord = Math.sqrt(this.#radius ** 2 - toLamp.lengthSq() + middle * middle);
    return middle > halfChord ? middle - halfChord : middle + halfChord;
  }

  shine(place: Vector3, sampler: Sampler, beam: Beam): void {
    beam.strength.copy(this.#intensity).multiplyScalar(this.#findFalloff(place));
    beam.distance = toLamp.length();
    beam.density = Infinity;
    if (beam.distance > 0) beam.direction.copy(toLamp).divideScalar(beam.distance);
    else beam.direction.set(0, 0, 1);
    if (this.#radius === 0) return;
    const opening = this.#findOpening();
    frame.around(beam.direction);
    frame.toWorld(directionAt(1 - sampler.advance().u * opening, sampler.v, beam.direction), beam.direction);
    beam.density = 1 / (2 * Math.PI * opening);
    beam.strength.copy(this.radiance).divideScalar(beam.density);
    beam.distance = this.findDistance(place, beam.direction) || beam.distance;
  }
}

/** The user's lamps as one light: each beam comes from one of them, the nearer and brighter the likelier. */
export class Lamps implements Light {
  readonly all: readonly Lamp[];
  readonly #importances: Float64Array;
  readonly #rayOffset: number;

  constructor(lamps: readonly LampDescription[], lampDistance: number, rayOffset: number) {
    this.all = lamps.map((lamp) => new Lamp(lamp, lampDistance));
    this.#importances = new Float64Array(lamps.length);
    this.#rayOffset = rayOffset;
  }

  shine(place: Vector3, sampler: Sampler, beam: Beam): boolean {
    const importances = this.#importances;
    let total = 0;
    for (let index = 0; index < importances.length; index++) {
      importances[index] = this.all[index].findImportance(place);
      total += importances[index];
    }
    let chosen = 0;
    let rest = importances.length > 1 ? sampler.advance().u * total : 0;
    while (chosen < importances.length - 1 && rest >= importances[chosen]) rest -= importances[chosen++];
    if (!(importances[chosen] > 0)) return false;
    this.all[chosen].shine(place, sampler, beam);
    beam.strength.multiplyScalar(total / importances[chosen]);
    // A lamp that lies on a surface is not in that surface's shadow.
    beam.distance -= 16 * this.#rayOffset;
    beam.passesGlass = true;
    return true;
  }
}
