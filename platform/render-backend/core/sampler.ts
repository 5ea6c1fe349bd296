function reverseBits(value: number): number {
  let bits = ((value >>> 1) & 0x55555555) | ((value & 0x55555555) << 1);
  bits = ((bits >>> 2) & 0x33333333) | ((bits & 0x33333333) << 2);
  bits = ((bits >>> 4) & 0x0f0f0f0f) | ((bits & 0x0f0f0f0f) << 4);
  bits = ((bits >>> 8) & 0x00ff00ff) | ((bits & 0x00ff00ff) << 8);
  return (bits >>> 16) | (bits << 16);
}

/** Flips each bit by the bits below it only, which keeps strata whole. */
function scramble(value: number, seed: number): number {
  let bits = value ^ Math.imul(value, 0x3d20adea);
  bits = Math.imul((bits + seed) | 0, (seed >>> 16) | 1);
  bits ^= Math.imul(bits, 0x05526c56);
  return bits ^ Math.imul(bits, 0x53a22864);
}

export function mixBits(value: number): number {
  let bits = Math.imul(value ^ (value >>> 16), 0x21f0aaad);
  bits = Math.imul(bits ^ (bits >>> 15), 0x735a2d97);
  return bits ^ (bits >>> 15);
}

/** Sobol's second dimension, lowest bit first. */
function secondDimension(index: number): number {
  let bits = index ^ ((index >>> 1) & 0x55555555);
  bits ^= (bits >>> 2) & 0x33333333;
  bits ^= (bits >>> 4) & 0x0f0f0f0f;
  bits ^= (bits >>> 8) & 0x00ff00ff;
  return bits ^ (bits >>> 16);
}

const toShare = (bits: number) => (reverseBits(bits) >>> 0) / 2 ** 32;

/** Pairs of numbers from 0 to below 1. Each pair of a pixel is spread evenly over its samples (scrambled Sobol). */
export class Sampler {
  u = 0.5;
  v = 0.5;
  #reversedIndex = 0;
  #seed = 0;

  start(pixel: number, sample: number): void {
    this.#reversedIndex = reverseBits(sample);
    this.#seed = mixBits(pixel + 1);
  }

  advance(): this {
    this.#seed = (this.#seed + 0x9e3779b9) | 0;
    const seed = mixBits(this.#seed);
    const index = reverseBits(scramble(this.#reversedIndex, seed));
    this.u = toShare(scramble(index, mixBits(seed + 1)));
    this.v = toShare(scramble(secondDimension(index), mixBits(seed + 2)));
    return this;
  }
}
