/*
 * Checks dimensions through the profile they belong to. The table compares the text made from
 * measured vertices, in several units and with degenerate points. The later tests follow one
 * dimension through a vertex change, a custom name, cloning, removal and a rebuild from undo
 * records.
 */
import { describe, expect, test } from 'vitest';
import { makeProfile, type Point } from '../../tests/kernel/profiles';
import { THREEkv } from '../base/namespace';
import type { Units } from '../base/units';
import { Profile } from '../geometry/profile';
import { MaterialUtils } from '../materials/materialUtils';
import type { DimensionType } from './contracts';
import './dimensionUtils';
import '../materials/profileMaterial';

const colors = ['#111111', '#222222', '#333333', '#444444'] as const;

/**
 * Builds a profile from the points and one dimension over all of them in the given order, so the
 * middle one of three points is the corner of the angle. The value passed is 0, so the text can
 * come only from measuring.
 */
function measure(points: Point[], type: DimensionType, units = 'mm') {
  const profile = new Profile(makeProfile(points, []), MaterialUtils.profileMaterial(10, 10));
  const ids = points.map((_, id) => id);
  // Callers without types may also say "inch".
  return { profile, dimension: profile.createAndAddDimension(type, ids, 0, units as Units, ...colors) };
}

/**
 * A point on the unit circle in the XZ plane: 0 gives (1, 0, 0) and 60 about (0.5, 0, 0.87).
 * Swapping the two arms is what turns 60 into 300 degrees below.
 */
const arc = (degrees: number): Point => [Math.cos((degrees * Math.PI) / 180), 0, Math.sin((degrees * Math.PI) / 180)];

const along = (length: number): Point[] => [
  [0, 0, 0],
  [length, 0, 0],
];

describe('values', () => {
  test.each<[string, Point[], DimensionType, string, string]>([
    ['a length', along(25.4), 'length', 'mm', '25.4 mm'],
    ['in inches', along(25.4), 'length', 'inch', '1.0 in'],
    ['a quarter of an inch', along(6.35), 'length', 'in', '0.25 in'],
    ['an angle', [arc(0), [0, 0, 0], arc(60)], 'angle', 'in', '60.0 °'],
    ['the other way round', [arc(60), [0, 0, 0], arc(0)], 'angle', 'mm', '300.0 °'],
    [
      'in a slanted plane always the inner one',
      [
        [1, 1, 0],
        [0, 0, 0],
        [0, 1, 1],
      ],
      'angle',
      'mm',
      '60.0 °',
    ],
    [
      'between opposite arms',
      [
        [-1, 0, 0],
        [0, 0, 0],
        [5, 0, 0],
      ],
      'angle',
      'mm',
      '180.0 °',
    ],
    [
      'between equal points',
      [
        [0, 0, 0],
        [0, 0, 0],
        [5, 0, 0],
      ],
      'angle',
      'mm',
      '0.0 °',
    ],
  ])('%s', (_, points, type, units, text) => {
    const { dimension } = measure(points, type, units);
    expect(dimension._name).toBe(text);
    // Opposite arms and equal points leave directions of length zero; a NaN from them would show
    // up in the box.
    const box = dimension.getBoundingBox();
    expect([...box.min.toArray(), ...box.max.toArray()].every(Number.isFinite)).toBe(true);
  });
});

test('a dimension follows its object until the user names it, and goes with it', () => {
  const { profile, dimension } = measure(
    [
      [0, 0, 0],
      [10, 0, 0],
    ],
    'length',
  );
  // Changes the vertex in place. The dimension keeps its old text until `updateDimensions` makes
  // it read the vertices again.
  profile.geometry.getVertices()[1].x = 30;
  profile.updateDimensions();
  expect(dimension._name).toBe('30.0 mm');
  // The label stands off by 20, is set back by 2 and reaches 15 above its centre, which gives 33.
  expect(profile.getDimensionBoundingBox().max.y).toBe(20 - 2 + 15);

  // The edited name has to be set first, because `useCustomName` takes it over from there.
  dimension._tmpName = 'width, left';
  dimension.useCustomName();
  // Must leave the text alone, since a custom name no longer follows units or value.
  profile.updateDimensionsUnits('in');
  dimension._tmpIsVisible = false;
  dimension.toggleVisibility();
  dimension.moveLabel(-5);

  const other = new Profile(profile.geometry.topologyClone(), profile.material);
  other.cloneDimensionsFromMesh(profile);
  const [copy] = other.getDimensions();
  expect(copy).toMatchObject({
    _name: 'width, left',
    _isVisible: false,
    _spriteDelta: -5,
    _relatedObjectUUID: other.uuid,
  });
  // Removing the copies must not touch the dimensions of the source profile.
  other.removeAllDimensions();
  expect([other.hasDimensions(), other.children.length, profile.hasDimensions()]).toEqual([false, 0, true]);
});

test('a dimension that is rebuilt says its value in the units of now', () => {
  const { profile } = measure(along(25.4), 'length');
  const records = THREEkv.DimensionUtils.extractDimensionsData(profile);
  // The record still says 25.4 mm, but that text is not the user's, so it is measured and written
  // anew as 25.4 / 25.4 = 1.0 in. The old dimension is removed first, which is why one name is
  // left.
  THREEkv.DimensionUtils.rebuildDimensionsFromExtractedData(profile, 'in', records);
  expect(profile.getDimensions().map(({ _name }) => _name)).toEqual(['1.0 in']);
});
