/*
 * Holds measured car paint values as compact rows and turns them once, at load, into named
 * presets. `fillInCarPaint` uses these presets to complete records that carry only a preset's
 * name.
 */
import type { CarPaintPreset } from './contracts';

/** The base colour and the three layers' colours; then the layers' reflectances and roughnesses. */
const MEASURED: Record<string, number[][]> = {
  'ford f8': [
    [0.0012, 0.0015, 0.0018],
    [0.0049, 0.0076, 0.012],
    [0.01, 0.013, 0.018],
    [0.007, 0.0065, 0.0077],
    [0.15, 0.087, 0.9],
    [0.32, 0.11, 0.013],
  ],
  'polaris silber': [
    [0.055, 0.063, 0.071],
    [0.065, 0.082, 0.088],
    [0.11, 0.11, 0.13],
    [0.008, 0.013, 0.015],
    [1, 0.92, 0.9],
    [0.38, 0.17, 0.013],
  ],
  'opel titan': [
    [0.011, 0.013, 0.015],
    [0.057, 0.066, 0.078],
    [0.11, 0.12, 0.13],
    [0.0095, 0.014, 0.016],
    [0.85, 0.86, 0.9],
    [0.38, 0.17, 0.014],
  ],
  bmw339: [
    [0.012, 0.015, 0.016],
    [0.062, 0.076, 0.08],
    [0.11, 0.12, 0.12],
    [0.0083, 0.015, 0.016],
    [0.92, 0.87, 0.9],
    [0.39, 0.17, 0.013],
  ],
  '2k acrylack': [
    [0.42, 0.32, 0.1],
    [0, 0, 0],
    [0.028, 0.026, 0.006],
    [0.017, 0.0075, 0.0041],
    [1, 0.9, 0.17],
    [0.88, 0.8, 0.015],
  ],
  white: [
    [0.61, 0.63, 0.55],
    [0.0000026, 0.00031, 0.000000031],
    [0.013, 0.011, 0.0083],
    [0.049, 0.042, 0.037],
    [0.049, 0.45, 0.17],
    [1, 0.15, 0.015],
  ],
  blue: [
    [0.0079, 0.023, 0.1],
    [0.0011, 0.0015, 0.0019],
    [0.025, 0.03, 0.043],
    [0.059, 0.074, 0.082],
    [1, 0.094, 0.17],
    [0.15, 0.043, 0.02],
  ],
  'blue matte': [
    [0.0099, 0.036, 0.12],
    [0.0032, 0.0045, 0.0059],
    [0.18, 0.23, 0.28],
    [0.04, 0.049, 0.051],
    [1, 0.046, 0.17],
    [0.16, 0.075, 0.034],
  ],
};

/**
 * Expects six rows in the order given at the table. For "ford f8", `kd` becomes r 0.0012, g
 * 0.0015, b 0.0018, while `r1` is 0.15 and `m3` is 0.013.
 */
function toPreset(rows: number[][]): CarPaintPreset {
  // All six rows are mapped, but only the first four are taken as colours.
  const [kd, ks1, ks2, ks3] = rows.map(([r, g, b]) => ({ r, g, b }));
  const [[r1, r2, r3], [m1, m2, m3]] = rows.slice(4);
  return { kd, ks1, ks2, ks3, r1, r2, r3, m1, m2, m3 };
}

export const CAR_PAINT_PRESETS: Readonly<Record<string, CarPaintPreset>> = Object.fromEntries(
  Object.entries(MEASURED).map(([name, rows]) => [name, toPreset(rows)]),
);

/** Older records name a preset without holding its values. */
export function fillInCarPaint<Values extends { carpaint_preset?: unknown; carpaint_settings?: unknown }>(
  values: Values,
): Values {
  // A missing preset becomes the text "undefined", which is no key of the table, so such a record
  // comes back unchanged.
  const name = String(values.carpaint_preset);
  // Existing settings win over the preset. The own-key check keeps inherited names such as
  // "constructor" from passing as presets.
  if (values.carpaint_settings || !Object.hasOwn(CAR_PAINT_PRESETS, name)) return values;
  // The clone keeps later edits of one material's settings out of the shared preset.
  return { ...values, carpaint_settings: structuredClone(CAR_PAINT_PRESETS[name]) };
}
