import { Matrix3, Matrix4, Vector3 } from 'three';
import type { Picture } from '../files/pictures';
import type { MapLightDescription } from '../texts/sceneDescription';
import { luminance, luminanceOf } from './colors';
import { directionAt } from './directions';
import { readPanorama } from './filtering';
import type { Beam, Light } from './light';
import type { Sampler } from './sampler';
import { findInSums, share } from './sharedArrays';

/** A panorama with the tables by which its texels are chosen by brightness. */
export interface EnvironmentMap extends Picture<Float32Array> {
  /** The rows below these are seen but give no light. */
  litRows: number;
  /** Per row one more than its width: the brightness left of each texel. */
  columnSums: Float32Array;
  /** The light of the rows above each row, and of all. */
  rowSums: Float64Array;
}

const heightOfRow = (row: number, rows: number) => Math.cos((Math.PI * row) / rows);

export function prepareEnvironment(picture: Picture<Float32Array>, light: MapLightDescription): EnvironmentMap {
  const { width, height, rgb } = picture;
  if (light.gamma !== 1) for (let at = 0; at < rgb.length; at++) rgb[at] = Math.min(1e20, rgb[at] ** light.gamma);
  const litRows = light.isUpperHalfOnly ? Math.ceil(height / 2) : height;
  const columnSums = share(Float32Array, litRows * (width + 1));
  const rowSums = share(Float64Array, litRows + 1);
  for (let row = 0; row < litRows; row++) {
    let sum = 0;
    for (let column = 0; column < width; column++) {
      const at = (row * width + column) * 3;
      sum += luminance(rgb[at], rgb[at + 1], rgb[at + 2]);
      columnSums[row * (width + 1) + column + 1] = sum;
    }
    const solidAngle = ((heightOfRow(row, height) - heightOfRow(row + 1, height)) * 2 * Math.PI) / width;
    rowSums[row + 1] = rowSums[row] + sum * solidAngle;
  }
  return { ...picture, litRows, columnSums, rowSums };
}

/** The surroundings as a photograph: its top is +Z, and it reads from left to right as seen from within. */
export class MapLight implements Light {
  /** Of the direction that `findLight` was last asked for. */
  density = 0.5;
  readonly #map: EnvironmentMap;
  readonly #gain: Vector3;
  readonly #toScene: Matrix3;
  readonly #toMap: Matrix3;
  readonly #local = new Vector3();
  #across = 0.5;
  #down = 0.5;

  constructor(map: EnvironmentMap, { gain, matrix }: MapLightDescription) {
    this.#map = map;
    this.#gain = new Vector3(...gain);
    this.#toScene = new Matrix3().setFromMatrix4(new Matrix4().fromArray(matrix));
    this.#toMap = this.#toScene.clone().invert();
  }

  #aim(direction: Vector3): void {
    const { x, y, z } = this.#local.copy(direction).applyMatrix3(this.#toMap).normalize();
    this.#across = 0.5 - Math.atan2(y, x) / (2 * Math.PI);
    this.#down = Math.acos(Math.min(1, Math.max(-1, z))) / Math.PI;
  }

  /** As an eye sees it: smooth, and with its lower half. */
  findPicture(direction: Vector3, target: Vector3): Vector3 {
    this.#aim(direction);
    return readPanorama(this.#map, this.#across, this.#down, target).multiply(this.#gain);
  }

  /** As it lights: texel by texel, the way `shine` chooses. */
  findLight(direction: Vector3, target: Vector3): Vector3 {
    const { width, height } = this.#map;
    this.#aim(direction);
    const row = Math.min(height - 1, Math.floor(this.#down * height));
    return this.#readTexel(row, Math.min(width - 1, Math.floor(this.#across * width)), target);
  }

  #readTexel(row: number, column: number, target: Vector3): Vector3 {
    const { width, rgb, litRows, rowSums } = this.#map;
    if (row < litRows) target.fromArray(rgb, (row * width + column) * 3);
    else target.set(0, 0, 0);
    this.density = luminanceOf(target) / rowSums[litRows] || 0;
    return target.multiply(this.#gain);
  }

  shine(_place: Vector3, sampler: Sampler, beam: Beam): boolean {
    const { width, height, litRows, rowSums, columnSums } = this.#map;
    const down = sampler.advance().u * rowSums[litRows];
    const row = findInSums(rowSums, 0, litRows, down);
    const first = row * (width + 1);
    const across = sampler.v * columnSums[first + width];
    const at = findInSums(columnSums, first, first + width, across);
    this.#readTexel(row, at - first, beam.strength);
    if (this.density === 0) return false;
    const top = heightOfRow(row, height);
    const inRow = (down - rowSums[row]) / (rowSums[row + 1] - rowSums[row]);
    const column = at - first + (across - columnSums[at]) / (columnSums[at + 1] - columnSums[at]);
    directionAt(top + (heightOfRow(row + 1, height) - top) * inRow, 0.5 - column / width, beam.direction);
    beam.direction.applyMatrix3(this.#toScene).normalize();
    beam.strength.divideScalar(this.density);
    beam.density = this.density;
    beam.distance = Infinity;
    beam.passesGlass = false;
    return true;
  }
}
