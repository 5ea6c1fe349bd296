const powersOfTen = Array.from({ length: 16 }, (_, digits) => 10 ** digits);

/** Shorter sides can't be scaled: a flat sketch that was turned in several steps is not flat to the last digit. */
export const LEAST_LENGTH = 1e-4;

/**
 * Rounds to 1 / scale, then to the given number of digits. Coordinates that agree after rounding give equal
 * numbers, so the result serves as a key; negative zero becomes zero.
 */
export function roundFloat(value: number, scale: number, digits: number): number {
  const power = powersOfTen[digits] ?? 10 ** digits;
  return Math.round((Math.round(value * scale) / scale) * power) / power + 0;
}

export const roundToHundredths = (value: number): number => Math.round(value * 100) / 100;
