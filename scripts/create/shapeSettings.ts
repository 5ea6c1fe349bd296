import type { PrimitiveSetting } from '../tools/predefinedToolsProvider';

/** The largest workspace. */
export const LARGEST = 10_000;
const SMALLEST = 0.1;
const MOST_SEGMENTS = 512;

/** A length; its slider ends at the workspace, a typed one may be larger. */
export const length = (name: string, defaultValue: number): PrimitiveSetting => ({
  name,
  type: 'number',
  defaultValue,
  isUnit: true,
  min: SMALLEST,
  max: LARGEST,
  gridSizeFactor: 1,
});

export const count = (name: string, defaultValue: number, min = 1, max = MOST_SEGMENTS): PrimitiveSetting => ({
  name,
  type: 'number',
  defaultValue,
  min,
  max,
});

export const arc: PrimitiveSetting = { name: 'arc', type: 'number', defaultValue: 360, min: 1, max: 360 };

export const toggle = (name: string, defaultValue: boolean): PrimitiveSetting => ({
  name,
  type: 'boolean',
  defaultValue,
});

/** From one wall to the other and up to the ceiling: which of the three axes is up depends on the workspace. */
const position = (name: string): PrimitiveSetting => ({
  name,
  type: 'number',
  defaultValue: 0,
  isUnit: true,
  max: LARGEST,
  gridSizeFactor: 1,
  gridSizeMinFactor: -0.5,
});

const rotation = (name: string): PrimitiveSetting => ({ name, type: 'number', defaultValue: 0, min: -360, max: 360 });

/** What every shape has. */
export const PLACEMENT: readonly PrimitiveSetting[] = [
  ...['positionX', 'positionY', 'positionZ'].map(position),
  ...['rotationX', 'rotationY', 'rotationZ'].map(rotation),
  toggle('localPosition', false),
];
