import { Vector3 } from 'three';
import type { Triple } from '../texts/properties';
import type { MaterialDescription, MetalName } from '../texts/sceneDescription';
import { luminanceOf, strongestOf } from './colors';
import { directionAt } from './directions';
import type { Sampler } from './sampler';
import type { Surface } from './surface';

/** Measured index and extinction at red, green and blue. */
const METALS: Record<MetalName, { n: Triple; k: Triple }> = {
  aluminium: { n: [1.657, 0.88, 0.521], k: [9.224, 6.27, 4.837] },
  silver: { n: [0.155, 0.117, 0.138], k: [4.828, 3.122, 2.147] },
  copper: { n: [0.2, 0.924, 1.102], k: [3.912, 2.452, 2.142] },
  gold: { n: [0.143, 0.374, 1.4425], k: [3.983, 2.385, 1.603] },
  'amorphous carbon': { n: [2.944, 2.228, 1.981], k: [0.886, 0.799, 0.815] },
};
const METAL_ROUGHNESS = 0.1;
/** Measured car paints count their lobes without the quarter of the usual formula. */
const PAINT_SCALE = 4;
/** The least that a coat of roughness 1 loses between its facets. */
const MASKED_SHARE = 0.35;

function conductorFresnel(cosine: number, n: number, k: number): number {
  const cos2 = cosine * cosine;
  const sin2 = 1 - cos2;
  const base = n * n - k * k - sin2;
  const modulus = Math.sqrt(base * base + 4 * n * n * k * k);
  const twice = 2 * cosine * Math.sqrt((modulus + base) / 2);
  const across = (modulus + cos2 - twice) / (modulus + cos2 + twice);
  const common = cos2 * modulus + sin2 * sin2;
  return (across * (1 + (common - twice * sin2) / (common + twice * sin2))) / 2;
}

/** Schlick's rise of a reflection towards grazing angles. */
function grazing(cosine: number): number {
  const rest = 1 - cosine;
  return rest * rest * rest * rest * rest;
}

/** A reflection from facets that lie by the GGX distribution. */
class Lobe {
  /** As the viewer sees it. */
  readonly color = new Vector3();
  roughnessX = 0.5;
  roughnessY = 0.5;
  chance = 0.5;

  density({ x, y, z }: Vector3): number {
    const spread = (x / this.roughnessX) ** 2 + (y / this.roughnessY) ** 2 + z * z;
    return 1 / (Math.PI * this.roughnessX * this.roughnessY * spread * spread);
  }

  unmasked({ x, y, z }: Vector3): number {
    return (2 * z) / (z + Math.sqrt((x * this.roughnessX) ** 2 + (y * this.roughnessY) ** 2 + z * z));
  }

  /** Reflects the view at one of the facets that it sees. */
  reflect(view: Vector3, u: number, v: number, target: Vector3): void {
    half.set(view.x * this.roughnessX, view.y * this.roughnessY, view.z).normalize();
    half.add(directionAt((1 - u) * (1 + half.z) - half.z, v, target));
    half.set(half.x * this.roughnessX, half.y * this.roughnessY, half.z).normalize();
    target.copy(view).negate().reflect(half);
  }
}

const half = new Vector3();
const local = new Vector3();
const tint = new Vector3();

/** How a matte, glossy, metal or painted surface scatters: a Lambert base under up to three lobes. */
export class Scattering {
  /** After `evaluate`: the share that goes to the viewer, cosine included, and how likely `sample` goes that way. */
  readonly value = new Vector3();
  density = 0.5;
  readonly #surface: Surface;
  readonly #view = new Vector3();
  readonly #base = new Vector3();
  readonly #lobes = [new Lobe(), new Lobe(), new Lobe()];
  #lobeCount = 0;
  #baseChance = 0.5;
  #leastRoughness = 0.5;

  constructor(surface: Surface) {
    this.#surface = surface;
  }

  prepare(arriving: Vector3, leastRoughness: number): void {
    const { material, color, frame } = this.#surface;
    frame.toLocal(arriving, this.#view).negate();
    this.#base.copy(color);
    this.#lobeCount = 0;
    this.#leastRoughness = leastRoughness;
    if (material.type === 'glossy2') this.#prepareCoat(material);
    else if (material.type === 'carpaint') this.#preparePaint(material);
    else if (material.type === 'metal2') {
      this.#base.set(0, 0, 0);
      this.#findTint(material, this.#view.z, this.#addLobe(METAL_ROUGHNESS, METAL_ROUGHNESS).color);
    }
    this.#shareOutChances();
  }

  #addLobe(roughnessX: number, roughnessY: number): Lobe {
    const lobe = this.#lobes[this.#lobeCount++];
    lobe.roughnessX = Math.min(1, Math.max(this.#leastRoughness, roughnessX));
    lobe.roughnessY = Math.min(1, Math.max(this.#leastRoughness, roughnessY));
    return lobe;
  }

  /** The base gets what the coat lets through, less what the coat swallows on the way in and out. */
  #prepareCoat(material: MaterialDescription): void {
    const { roughnessU, roughnessV, absorption, multibounce } = material.coat;
    const lobe = this.#addLobe(roughnessU, roughnessV);
    this.#findTint(material, this.#view.z, lobe.color);
    this.#base.multiply(tint.set(1, 1, 1).sub(lobe.color));
    if (absorption > 0) this.#base.multiplyScalar(Math.exp(-absorption * (1 / this.#view.z + 1.5)));
    if (multibounce) this.#base.addScaledVector(lobe.color, MASKED_SHARE * lobe.roughnessX * lobe.roughnessY);
  }

  #preparePaint({ paintLobes }: MaterialDescription): void {
    const rise = grazing(this.#view.z);
    tint.copy(this.#base);
    for (const { color, reflectance, roughness } of paintLobes) {
      const strength = PAINT_SCALE * (reflectance + (1 - reflectance) * rise);
      tint.add(this.#addLobe(roughness, roughness).color.fromArray(color).multiplyScalar(strength));
    }
    const excess = strongestOf(tint);
    if (excess <= 1) return;
    this.#base.divideScalar(excess);
    for (const lobe of this.#lobes) lobe.color.divideScalar(excess);
  }

  #findTint({ type, metal, coat }: MaterialDescription, cosine: number, target: Vector3): Vector3 {
    if (type === 'glossy2') {
      const rise = grazing(cosine);
      return target
        .fromArray(coat.color)
        .multiplyScalar(1 - rise)
        .addScalar(rise);
    }
    const { n, k } = METALS[metal];
    return target.set(
      conductorFresnel(cosine, n[0], k[0]),
      conductorFresnel(cosine, n[1], k[1]),
      conductorFresnel(cosine, n[2], k[2]),
    );
  }

  #shareOutChances(): void {
    let total = luminanceOf(this.#base) + 1e-9;
    this.#baseChance = total;
    for (let index = 0; index < this.#lobeCount; index++) total += luminanceOf(this.#lobes[index].color);
    this.#baseChance /= total;
    for (let index = 0; index < this.#lobeCount; index++) {
      this.#lobes[index].chance = luminanceOf(this.#lobes[index].color) / total;
    }
  }

  /** False for a direction from which no light is taken. */
  evaluate(direction: Vector3): boolean {
    const { frame, material } = this.#surface;
    if (!(frame.toLocal(direction, local).z > 0)) return false;
    this.value.copy(this.#base).multiplyScalar(local.z / Math.PI);
    this.density = (this.#baseChance * local.z) / Math.PI;
    if (this.#lobeCount === 0) return true;
    const view = this.#view;
    half.addVectors(view, local).normalize();
    for (let index = 0; index < this.#lobeCount; index++) {
      const lobe = this.#lobes[index];
      const density = (lobe.density(half) * lobe.unmasked(view)) / (4 * view.z);
      const color = material.type === 'carpaint' ? lobe.color : this.#findTint(material, view.dot(half), tint);
      this.value.addScaledVector(color, density * lobe.unmasked(local));
      this.density += lobe.chance * density;
    }
    return true;
  }

  /** Chooses a direction and evaluates it. */
  sample(sampler: Sampler, direction: Vector3): boolean {
    let { u } = sampler.advance();
    if (u < this.#baseChance) directionAt(Math.sqrt(1 - u / this.#baseChance), sampler.v, local);
    else {
      u -= this.#baseChance;
      let index = 0;
      while (index < this.#lobeCount - 1 && u >= this.#lobes[index].chance) u -= this.#lobes[index++].chance;
      const lobe = this.#lobes[index];
      lobe.reflect(this.#view, Math.min(1, u / lobe.chance), sampler.v, local);
    }
    return this.evaluate(this.#surface.frame.toWorld(local, direction)) && this.density > 0;
  }
}
