import { GENERATORS } from './generators';
import { SHOW_FLAGS, type ShapeDeclaration, type ShowFlag } from './shapeDeclaration';
import { PLACEMENT } from './shapeSettings';
import { SHAPES } from './shapes';

/** The usual parameters of a shape or a generator, and which of the shapes' fields its panel offers. */
export type ShapeDefaults = Record<string, number | boolean> & Record<ShowFlag, boolean>;

const describe = ({ settings, shows = [] }: Pick<ShapeDeclaration, 'settings'> & Partial<ShapeDeclaration>) =>
  Object.fromEntries([
    ...[...settings, ...PLACEMENT].map(({ name, defaultValue }) => [name, defaultValue]),
    ...SHOW_FLAGS.map((flag) => [flag, shows.includes(flag)]),
  ]) as ShapeDefaults;

export const createParameterDefaults = (): Record<string, ShapeDefaults> =>
  Object.fromEntries(Object.entries({ ...SHAPES, ...GENERATORS }).map(([key, shape]) => [key, describe(shape)]));
