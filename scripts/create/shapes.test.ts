import { describe, expect, test } from 'vitest';
import '../../kernel/threekv';
import { checkSolid } from '../../kernel/base/solidCheck';
import { type PrimitiveParameters, readRotation, ShapeReader } from './primitiveParameters';
import { SHAPES } from './shapes';

type Key = keyof typeof SHAPES;

function build(key: Key, parameters: PrimitiveParameters = {}) {
  const shape = SHAPES[key];
  const defaults = Object.fromEntries(shape.settings.map(({ name, defaultValue }) => [name, Number(defaultValue)]));
  return shape.build(new ShapeReader(parameters, defaults), [0, 0, 0]);
}

test.each((Object.keys(SHAPES) as Key[]).filter((key) => key !== 'plane'))(
  'the usual %s is a closed solid, also when a panel sends nothing but zeros',
  async (key) => {
    const zeros = Object.fromEntries(SHAPES[key].settings.map(({ name }) => [name, 0]));
    const [usual, zeroed] = await Promise.all([build(key), build(key, zeros)]);
    expect(checkSolid(usual.getVertices(), usual.getFaces())).toMatchObject({ closed: true, outward: true });
    expect(zeroed.getVertices()).toEqual(usual.getVertices());
  },
);

describe('the cut of a round shape is closed on demand', () => {
  test.each([
    ['half, closed', { arc: 180, fill: true }, 544, true],
    ['half, open', { arc: 180, fill: false }, 512, false],
    ['whole', { arc: 360, fill: true }, 512, true],
  ])('%s', async (_, parameters, faces, closed) => {
    const sphere = await build('sphere', parameters);
    expect(checkSolid(sphere.getVertices(), sphere.getFaces())).toMatchObject({ faces, closed });
  });
});

test('a panel that counts z upwards turns about the same axis that it names', () => {
  expect(readRotation({ rotationX: 1, rotationY: 2, rotationZ: 3 }, 'XZY')).toEqual([1, 2, 3]);
  expect(readRotation({ rotationX: 1, rotationY: 2, rotationZ: 3 }, 'XYZ')).toEqual([1, 3, 2]);
});
