import { type Units, unitOf } from '../../../kernel/base/units';

export type SideUnit = Units | 'percent';

/** Where the two sides of one axis stand, from the low end of the whole box. */
export interface Sides {
  low: number;
  high: number;
}

/** Rounding noise must not make a whole number one larger. */
const roundUp = (value: number): number => Math.ceil(value - 1e-6) + 0;

/** One axis of the box, between what its slider shows and the offsets of its sides in millimetres. */
export class BoxScale {
  /** The end of the slider. */
  readonly limit: number;
  readonly #extent: number;
  readonly #unit: SideUnit;

  constructor(extent: number, unit: SideUnit) {
    this.#extent = extent;
    this.#unit = unit;
    if (unit === 'percent') this.limit = roundUp(extent) > 0 ? 100 : 0;
    else this.limit = roundUp(this.#fromMillimetres(extent));
  }

  /** A side at its slider's end has not moved, however that end was rounded. */
  toOffsets({ low, high }: Sides): [low: number, high: number] {
    const fromEnd = high >= this.limit ? 0 : Math.min(this.#toMillimetres(high) - this.#extent, 0);
    return [Math.min(this.#toMillimetres(low), this.#extent), fromEnd];
  }

  fromOffsets(low: number, high: number): Sides {
    if (this.limit === 0) return { low: 0, high: 0 };
    if (this.#unit === 'percent') {
      return { low: roundUp((low * 100) / this.#extent), high: roundUp(100 + (high * 100) / this.#extent) };
    }
    return {
      low: this.#fromMillimetres(low),
      high: high === 0 ? this.limit : this.#fromMillimetres(this.#extent + high),
    };
  }

  /** The same sides as another scale of this axis shows them. */
  convert(sides: Sides, from: BoxScale): Sides {
    const convertOne = (value: number) =>
      value >= from.limit ? this.limit : Math.min(this.#fromMillimetres(from.#toMillimetres(value)), this.limit);
    return { low: convertOne(sides.low), high: convertOne(sides.high) };
  }

  #toMillimetres(value: number): number {
    if (this.#unit === 'percent') return (this.#extent * value) / 100;
    return unitOf(this.#unit).toMillimetres(value);
  }

  #fromMillimetres(length: number): number {
    if (this.#unit === 'percent') return this.limit === 0 ? 0 : (100 * length) / this.#extent;
    return unitOf(this.#unit).toShown(length);
  }
}
