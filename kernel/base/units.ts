export const MILLIMETRES_PER_INCH = 25.4;

/** For showing a length in inches. */
export const INCHES_PER_MILLIMETRE = 1 / MILLIMETRES_PER_INCH;

/** So many decimals of a length are shown: a thousandth of a millimetre, or sixteenths of an inch, are whole there. */
export const lengthDecimals = (unit: string): number => (unit === 'mm' ? 3 : 4);

/** Typed lengths are kept to a thousandth of a millimetre. */
export const roundLength = (millimetres: number): number => Math.round(millimetres * 1000) / 1000;

const inches = new Intl.NumberFormat('en', {
  minimumFractionDigits: 1,
  maximumFractionDigits: lengthDecimals('in'),
  useGrouping: false,
  signDisplay: 'negative',
});

/** A measured length: of inches one decimal would be no measure. */
export const showInches = (millimetres: number): string => inches.format(millimetres * INCHES_PER_MILLIMETRE);
