export type Units = 'mm' | 'in';

/** Lengths are kept in millimetres; this is how they are shown and typed. */
export interface LengthUnit {
  readonly name: Units;
  readonly millimetres: number;
  /** So many of a length are shown: a thousandth of a millimetre, or sixteenths of an inch, are whole there. */
  readonly decimals: number;
  toShown(millimetres: number): number;
  toMillimetres(shown: number): number;
}

const makeUnit = (name: Units, millimetres: number, decimals: number): LengthUnit => ({
  name,
  millimetres,
  decimals,
  toShown: (length) => length / millimetres,
  toMillimetres: (shown) => shown * millimetres,
});

const UNITS: Readonly<Record<Units, LengthUnit>> = { mm: makeUnit('mm', 1, 3), in: makeUnit('in', 25.4, 4) };

/** Callers may also say "inch". */
export const unitOf = (name: string): LengthUnit => UNITS[name === 'mm' ? 'mm' : 'in'];

/** Typed lengths are kept to a thousandth of a millimetre. */
export const roundLength = (millimetres: number): number => Math.round(millimetres * 1000) / 1000;

const inches = new Intl.NumberFormat('en', {
  minimumFractionDigits: 1,
  maximumFractionDigits: UNITS.in.decimals,
  useGrouping: false,
  signDisplay: 'negative',
});

/** A measured length: of inches one decimal would be no measure. */
export const showInches = (millimetres: number): string => inches.format(UNITS.in.toShown(millimetres));
