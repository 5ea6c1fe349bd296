/** The units of printing formats, by the names that these use. */
export const MILLIMETRES: Record<string, number> = {
  micron: 0.001,
  micrometer: 0.001,
  millimeter: 1,
  centimeter: 10,
  inch: 25.4,
  foot: 304.8,
  feet: 304.8,
  meter: 1000,
};

/** Parts may hold parts, and a broken file may hold itself. */
export const DEEPEST_NESTING = 64;
