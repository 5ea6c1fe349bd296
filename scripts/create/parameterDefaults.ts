import { SHOW_FLAGS, type ShowFlag } from './shapeDeclaration';
import { PLACEMENT } from './shapeSettings';
import { SHAPES } from './shapes';

/** The usual parameters of a shape, and which fields its panel offers. */
export type ShapeDefaults = Record<string, number | boolean> & Record<ShowFlag, boolean>;

const describe = ({ settings, shows }: (typeof SHAPES)[keyof typeof SHAPES]) =>
  Object.fromEntries([
    ...[...settings, ...PLACEMENT].map(({ name, defaultValue }) => [name, defaultValue]),
    ...SHOW_FLAGS.map((flag) => [flag, (shows as readonly string[]).includes(flag)]),
  ]) as ShapeDefaults;

export const createParameterDefaults = (): Record<string, ShapeDefaults> =>
  Object.fromEntries(Object.entries(SHAPES).map(([key, shape]) => [key, describe(shape)]));
