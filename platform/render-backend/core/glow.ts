/*
 * Samples emissive triangles in proportion to area times brightness. The constructor builds
 * running sums of power per object; `shine` searches them for an object, then the scene's area
 * sums for a triangle. One random number serves both searches and part of the place within the
 * triangle. Paths that run into a glow by themselves are weighed by the same `findDensity` as the
 * beams, so the two ways of finding it share the light without counting it twice.
 */
import { Vector3 } from 'three';
import { luminance } from './colors';
import type { Beam, Light } from './light';
import type { Sampler } from './sampler';
import type { Scene } from './scene';
import { findInSums } from './sharedArrays';
import { areaNormal, blendCorners } from './triangles';

const normal = new Vector3();

/** All glowing surfaces as one light: a place on them is chosen by how much it gives. */
export class Glow implements Light {
  readonly #scene: Scene;
  /** Per object, what a unit of its area gives. */
  readonly #brightnesses: Float64Array;
  readonly #powerSums: Float64Array;
  readonly power: number;

  constructor(scene: Scene) {
    const { areaSums, objectStarts } = scene.triangles;
    this.#scene = scene;
    this.#brightnesses = Float64Array.from(
      scene.materials,
      ({ emission, opacity }) => luminance(...emission) * opacity,
    );
    this.#powerSums = new Float64Array(scene.materials.length + 1);
    for (const [owner, brightness] of this.#brightnesses.entries()) {
      // The area sums run on through all objects, so an object's own area is the difference
      // between two starts.
      const area = areaSums[objectStarts[owner + 1]] - areaSums[objectStarts[owner]];
      this.#powerSums[owner + 1] = this.#powerSums[owner] + area * brightness;
    }
    this.power = this.#powerSums[scene.materials.length];
  }

  glows(owner: number): boolean {
    return this.#brightnesses[owner] > 0;
  }

  /**
   * Brightness over power is the likelihood per area; squared distance over cosine turns it into
   * one per solid angle. With brightness 1, power 4, distance 2 and cosine 1 it is 1.
   */
  findDensity(owner: number, distance: number, cosine: number): number {
    return (this.#brightnesses[owner] * distance * distance) / (this.power * cosine);
  }

  /**
   * Needs a power above 0; the path tracer leaves this light out otherwise.
   */
  shine(place: Vector3, sampler: Sampler, beam: Beam): boolean {
    const { areaSums, objectStarts, corners, rayOffset } = this.#scene.triangles;
    const power = sampler.advance().u * this.power;
    const owner = findInSums(this.#powerSums, 0, this.#brightnesses.length, power);
    // What is left of the power becomes area again: 4 past the object's start at brightness 2 is
    // an area of 2.
    const area = areaSums[objectStarts[owner]] + (power - this.#powerSums[owner]) / this.#brightnesses[owner];
    const triangle = findInSums(areaSums, objectStarts[owner], objectStarts[owner + 1], area);
    // The area within reach grows with its square, so the root spreads places evenly: a quarter of
    // the area gives 0.5.
    const reach = Math.sqrt((area - areaSums[triangle]) / (areaSums[triangle + 1] - areaSums[triangle]));
    blendCorners(corners, triangle, reach * sampler.v, reach * (1 - sampler.v), beam.direction).sub(place);
    const distance = beam.direction.length();
    // The absolute value lets a face shine from both sides. `divideScalar` also leaves the beam's
    // direction at unit length.
    const cosine = Math.abs(
      areaNormal(corners, triangle, normal).normalize().dot(beam.direction.divideScalar(distance)),
    );
    const { emission, emissionCosine, opacity } = this.#scene.materials[owner];
    // Written as a negation so that NaN, from a distance of 0, is refused too.
    if (!(cosine > emissionCosine)) return false;
    beam.density = this.findDensity(owner, distance, cosine);
    beam.strength.fromArray(emission).multiplyScalar(opacity / beam.density);
    // The beam is sent from a little off the place, and must still end before the glowing face.
    beam.distance = distance - (4 * rayOffset) / cosine;
    beam.passesGlass = false;
    return true;
  }
}
