import { Vector3 } from 'three';
import type { FilmSettings } from '../texts/filmSettings';
import { weighInAtlas } from './atlas';
import { Camera } from './camera';
import { luminanceOf, strongestOf } from './colors';
import { Sky, Sun } from './daylight';
import { dielectricFresnel } from './directions';
import { Channel, PIXEL_SIZE } from './film';
import { Glow } from './glow';
import { Lamps } from './lamps';
import { Beam, type Light, weighAgainst } from './light';
import { MapLight } from './mapLight';
import { Rays } from './rays';
import { Sampler } from './sampler';
import { Scattering } from './scattering';
import type { Scene } from './scene';
import { Surface } from './surface';

const MOST_BOUNCES = 256;
const SURE_BOUNCES = 3;
const SHARPEST_ROUGHNESS = 0.003;
/** Seen in a matte surface, a sharp highlight would only be a stray bright pixel. */
const ROUGHNESS_AFTER_MATTE = 0.3;
/** A direction less likely than this was as good as a matte surface's. */
const MATTE_DENSITY = 1;
/** The most that an eye sees of the sun or a lamp: still white in one reflection from glass, without sparks in the next. */
const GLARE = 50;
const CATCHER_ROUNDS = 4;
/** Where glass has the index that it is named by, in micrometres. */
const SODIUM_LINE = 0.589;
/** How far inside its triangle a baked place stays, so that it does not lie in a neighbouring face. */
const TEXEL_INSET = 1e-3;

const radiance = new Vector3();
const turned = new Vector3();
const shadowOrigin = new Vector3();

/** Follows paths of light backwards from the film. One of them serves one thread. */
export class PathTracer {
  /** The latest sample, in the channels of a pixel. */
  readonly sample = new Float64Array(PIXEL_SIZE);
  readonly #scene: Scene;
  readonly #settings: FilmSettings;
  readonly #camera: Camera;
  readonly #rays: Rays;
  readonly #surface: Surface;
  readonly #scattering: Scattering;
  readonly #sampler = new Sampler();
  readonly #beam = new Beam();
  readonly #sun: Sun | undefined;
  readonly #sky: Sky | undefined;
  readonly #map: MapLight | undefined;
  readonly #lamps: Lamps;
  readonly #glow: Glow;
  /** The sky is not among them: it is so even that the materials' own choice of directions finds it best. */
  readonly #lights: Light[];
  readonly #shadowCasters: Light[];

  readonly #origin = new Vector3();
  readonly #direction = new Vector3();
  readonly #throughput = new Vector3();
  readonly #gathered = new Vector3();
  #bounces = 0;
  /** Whether the path has met anything but mirrors and glass. Until then it is an eye that looks. */
  #isScattered = false;
  /** How likely the direction was; 0 where no beam of a light could have stood in for it. */
  #density = 0.5;
  #leastRoughness = 0.5;
  /** In micrometres; 0 until glass has split the light. */
  #wavelength = 0.5;

  constructor(scene: Scene, settings: FilmSettings) {
    this.#scene = scene;
    this.#settings = settings;
    this.#camera = new Camera(scene.camera, settings.width / settings.height);
    this.#rays = new Rays(scene.tree, scene.triangles, scene.materials);
    this.#surface = new Surface(scene);
    this.#scattering = new Scattering(this.#surface);
    this.#sun = scene.sun && new Sun(scene.sun);
    this.#sky = scene.sky && new Sky(scene.sky);
    this.#map = scene.map && scene.environment && new MapLight(scene.environment, scene.map);
    this.#lamps = new Lamps(scene.lamps, settings.lampDistance, scene.triangles.rayOffset);
    this.#glow = new Glow(scene);
    const lights = [this.#sun, this.#map, scene.lamps.length > 0 && this.#lamps, this.#glow.power > 0 && this.#glow];
    this.#lights = lights.flatMap((light) => light || []);
    this.#shadowCasters = this.#sky ? [...this.#lights, this.#sky] : this.#lights;
  }

  /** Fills `sample` with a pixel's sample of that number. */
  trace(column: number, row: number, index: number): void {
    const { width, height } = this.#settings;
    const pixel = row * width + column;
    this.#sampler.start(pixel, index);
    this.#startPath();
    const { u, v } = this.#sampler.advance();
    const { texelTriangles } = this.#scene;
    if (!texelTriangles) {
      this.#camera.aim((column + u) / width, (row + v) / height, this.#sampler, this.#origin, this.#direction);
      this.#follow();
    } else if (texelTriangles[pixel] >= 0) {
      this.#standOnTexel(texelTriangles[pixel], (column + u) / width, 1 - (row + v) / height);
      if (this.#bounce()) this.#follow();
    }
    if (Number.isFinite(luminanceOf(this.#gathered))) this.#gathered.toArray(this.sample, Channel.light);
  }

  #startPath(): void {
    for (let channel = 0; channel < PIXEL_SIZE; channel++) this.sample[channel] = 0;
    this.#throughput.set(1, 1, 1);
    this.#gathered.set(0, 0, 0);
    this.#bounces = 0;
    this.#isScattered = false;
    this.#density = 0;
    this.#leastRoughness = SHARPEST_ROUGHNESS;
    this.#wavelength = 0;
  }

  /** As if a ray had come down the normal. A place of the margin takes the nearest edge's light. */
  #standOnTexel(triangle: number, s: number, t: number): void {
    const { hit } = this.#rays;
    weighInAtlas(this.#scene.triangles.atlasUvs, triangle, s, t, hit);
    const u = Math.max(TEXEL_INSET, hit.u);
    const v = Math.max(TEXEL_INSET, hit.v);
    const total = u + v + Math.max(TEXEL_INSET, 1 - hit.u - hit.v);
    hit.triangle = triangle;
    hit.distance = 1;
    hit.u = u / total;
    hit.v = v / total;
    this.#surface.moveTo(hit);
    this.#direction.copy(this.#surface.normal).negate();
  }

  #follow(): void {
    const { hit } = this.#rays;
    let near = 0;
    while (this.#bounces < MOST_BOUNCES) {
      const hasHit = this.#rays.cast(this.#origin, this.#direction, near);
      if (this.#bounces > 0) this.#meetSphereLamps(near, hit.distance);
      if (!hasHit) {
        this.#escape();
        return;
      }
      this.#surface.moveTo(hit);
      const { opacity, catchesShadows } = this.#surface.material;
      if (opacity < 1 && this.#sampler.advance().u >= opacity) {
        near = hit.distance + this.#scene.triangles.rayOffset;
      } else if (catchesShadows && this.#bounces === 0) {
        this.#catchShadow();
        return;
      } else if (this.#bounce()) near = 0;
      else return;
    }
  }

  #gather(light: Vector3, share: number): void {
    this.#gathered.addScaledVector(light.multiply(this.#throughput), share);
  }

  /** The share of a light that the path has run into. The rest is counted by the light's own beams. */
  #weighFound(lightDensity: number): number {
    return this.#density > 0 ? weighAgainst(this.#density, lightDensity) : 1;
  }

  /** The beams of sun and lamps pass through glass, so a scattered path must not count them behind it again. */
  #canFindLamps(): boolean {
    return !this.#isScattered || this.#density > 0;
  }

  #gatherDisc(light: Vector3, density: number): void {
    const share = this.#isScattered ? this.#weighFound(density) : Math.min(1, GLARE / strongestOf(light));
    this.#gather(radiance.copy(light), share);
  }

  #meetSphereLamps(near: number, far: number): void {
    if (!this.#canFindLamps()) return;
    for (const lamp of this.#lamps.all) {
      const distance = lamp.findDistance(this.#origin, this.#direction);
      if (!(distance > near && distance < far)) continue;
      this.#gatherDisc(lamp.radiance, lamp.findDensity(this.#origin));
    }
  }

  #escape(): void {
    const direction = this.#direction;
    const map = this.#map;
    if (this.#sky) this.#gather(this.#sky.findLight(direction, radiance), 1);
    if (map && this.#isScattered) this.#gather(map.findLight(direction, radiance), this.#weighFound(map.density));
    else if (map) this.#gather(map.findPicture(direction, radiance), 1);
    if (this.#sun?.covers(direction) && this.#canFindLamps()) this.#gatherDisc(this.#sun.radiance, this.#sun.density);
    if (this.#bounces > 0) return;
    this.#gathered.toArray(this.sample, Channel.background);
    this.#gathered.set(0, 0, 0);
  }

  /** Shows what lies behind, and notes how much of the light that would arrive here is kept away. */
  #catchShadow(): void {
    const surface = this.#surface;
    const beam = this.#beam;
    surface.dress(this.#rays.hit, this.#direction);
    surface.normal.toArray(this.sample, Channel.normal);
    this.sample[Channel.depth] = this.#rays.hit.distance;
    let offered = 0;
    let arrived = 0;
    for (let round = 0; round < CATCHER_ROUNDS; round++) {
      for (const light of this.#shadowCasters) {
        if (!light.shine(surface.position, this.#sampler, beam)) continue;
        const amount = luminanceOf(beam.strength) * beam.direction.dot(surface.normal);
        if (!(amount > 0) || beam.direction.dot(surface.faceNormal) <= 0) continue;
        offered += amount;
        arrived += amount * this.#rays.findPassing(surface.leave(beam.direction, shadowOrigin), beam);
      }
    }
    this.sample[Channel.shadow] = 1 - arrived / offered || 0;
    this.#escape();
  }

  /** Gathers what the surface sends along the path, and goes on from it; false when the path ends here. */
  #bounce(): boolean {
    const surface = this.#surface;
    surface.dress(this.#rays.hit, this.#direction);
    if (this.#bounces === 0) {
      this.sample[Channel.cover] = 1;
      this.sample[Channel.depth] = this.#rays.hit.distance;
    }
    if (this.#glow.glows(surface.owner)) this.#gatherGlow();
    const { type } = surface.material;
    if (type === 'mirror') this.#reflect();
    else if (type === 'glass') this.#meetGlass();
    else if (!this.#scatter()) return false;
    surface.leave(this.#direction, this.#origin);
    return ++this.#bounces <= SURE_BOUNCES || this.#survivesRoulette();
  }

  #survivesRoulette(): boolean {
    const chance = Math.min(0.97, strongestOf(this.#throughput));
    if (this.#sampler.advance().u >= chance) return false;
    this.#throughput.divideScalar(chance);
    return true;
  }

  /** An eye sees a glow from every side; it lights others only within its angle. */
  #gatherGlow(): void {
    const { material, faceNormal, owner } = this.#surface;
    const cosine = -faceNormal.dot(this.#direction);
    if (this.#isScattered && cosine <= material.emissionCosine) return;
    const density = this.#glow.findDensity(owner, this.#rays.hit.distance, cosine);
    this.#gather(radiance.fromArray(material.emission), this.#weighFound(density));
  }

  /** Where a smoothed normal would send the ray into the face, the face's own normal does it. */
  #reflect(): void {
    const { normal, faceNormal } = this.#surface;
    const leaves = turned.copy(this.#direction).reflect(normal).dot(faceNormal) > 0;
    this.#direction.reflect(leaves ? normal : faceNormal);
    this.#density = 0;
  }

  #meetGlass(): void {
    const { material, normal, faceNormal, isFront } = this.#surface;
    const { u, v } = this.#sampler.advance();
    if (material.cauchy !== 0 && this.#wavelength === 0) this.#chooseWavelength(v);
    const spread = material.cauchy && material.cauchy * (this.#wavelength ** -2 - SODIUM_LINE ** -2);
    const ratio = isFront ? material.ior + spread : 1 / (material.ior + spread);
    const cosine = -this.#direction.dot(normal);
    if (u < dielectricFresnel(cosine, ratio)) {
      this.#reflect();
      return;
    }
    const beyond = Math.sqrt(1 - (1 - cosine * cosine) / (ratio * ratio));
    this.#direction.divideScalar(ratio).addScaledVector(normal, cosine / ratio - beyond);
    if (this.#direction.dot(faceNormal) > 0) this.#direction.reflect(faceNormal);
    this.#density = 0;
  }

  /** From blue to red; the colours of all wavelengths add up to white. */
  #chooseWavelength(share: number): void {
    const redness = 2 * share - 1;
    this.#wavelength = 0.42 + 0.26 * share;
    radiance.set(4 * Math.max(0, redness), 2 * (1 - Math.abs(redness)), 4 * Math.max(0, -redness));
    this.#throughput.multiply(radiance);
  }

  #scatter(): boolean {
    const surface = this.#surface;
    const scattering = this.#scattering;
    if (!this.#isScattered) {
      surface.color.toArray(this.sample, Channel.color);
      surface.normal.toArray(this.sample, Channel.normal);
      this.#isScattered = true;
    }
    scattering.prepare(this.#direction, this.#leastRoughness);
    for (const light of this.#lights) this.#gatherBeam(light);
    if (!scattering.sample(this.#sampler, this.#direction)) return false;
    this.#throughput.multiply(scattering.value).divideScalar(scattering.density);
    this.#density = scattering.density;
    if (this.#density < MATTE_DENSITY) this.#leastRoughness = ROUGHNESS_AFTER_MATTE;
    if (this.#direction.dot(surface.faceNormal) < 0) {
      // Folded back above the face, the light that a smoothed normal asks from below it is not lost.
      this.#direction.reflect(surface.faceNormal);
      this.#density = 0;
    }
    return strongestOf(this.#throughput) > 0;
  }

  #gatherBeam(light: Light): void {
    const surface = this.#surface;
    const beam = this.#beam;
    if (!light.shine(surface.position, this.#sampler, beam)) return;
    if (!(beam.direction.dot(surface.faceNormal) > 0 && this.#scattering.evaluate(beam.direction))) return;
    const passing = this.#rays.findPassing(surface.leave(beam.direction, shadowOrigin), beam);
    if (passing === 0) return;
    const share = passing * weighAgainst(beam.density, this.#scattering.density);
    this.#gather(beam.strength.multiply(this.#scattering.value), share);
  }
}
