/*
 * Packs the animation of a small profile, reads it into an empty one and compares the two. It also
 * checks the times and names that records get, and how reading copes with records it doesn't know.
 */
import { Color, Matrix4 } from 'three';
import { expect, test } from 'vitest';
import { region, settings, v } from '../../tests/kernel/recordedMove';
import { ProfileVertex } from '../geometry/sketch/profileElements';
import { ProfileGeometry } from '../geometry/sketch/profileGeometry';
import {
  packAnimationData,
  packAnimationGeometryData,
  type RecordLayout,
  unpackAnimationData,
  unpackAnimationGeometryData,
} from './animationPacking';

/**
 * Makes one record of each kind. The snapshot is taken before them, and its two vertices match the
 * six numbers in each morph list, since reading takes the length of those lists from the snapshot.
 */
function record(name: string): ProfileGeometry {
  const geometry = new ProfileGeometry();
  geometry.setVertices([new ProfileVertex(1, 2, 3), new ProfileVertex(4, 5, 6.1)]);
  geometry.drawGeometry();
  geometry.computeVertexRings();
  geometry.storeGeometryDataForAnimation(new Matrix4().makeTranslation(7, 8, 9));
  geometry.registerTransformationDataForAnimation('move', v(100), settings, name, 'region', region);
  geometry.registerChangeColorDataForAnimation(name, new Color(0x112233), new Color(0xfedcba));
  geometry.registerMorphTargetDataForAnimation([1, 2, 3, 4, 5, 6], [6, 5, 4, 3, 2, 1], name, 'sculpting');
  return geometry;
}

/**
 * `_variableId` is blanked to leave it out of the comparison.
 */
const plain = (geometry: ProfileGeometry) =>
  geometry.getRegisteredAnimations().map((one) => ({ ...one, _variableId: undefined }));

// The name holds a comma, which would split it in joined text. The undo layout writes names
// unchanged, so it is tried as a list of values.
test.each<[RecordLayout, 'text' | 'values']>([
  ['current', 'text'],
  ['undo', 'values'],
])('recorded animation comes back whole in the %s layout', (layout, form) => {
  const source = record('Cube, left');
  const packed = packAnimationData(source, layout);
  // The type and fixed fields take 66 values, followed by two vertex ids.
  expect(packed[0]).toBe(68);
  const read = new ProfileGeometry();
  // The snapshot goes first, because reading the morph target needs its vertex amount.
  unpackAnimationGeometryData(packAnimationGeometryData(source), read);
  unpackAnimationData(form === 'text' ? packed.join(',') : packed, 0, read, layout);
  expect(plain(read)).toEqual(plain(source));
  const [state, before] = [read, source].map((one) => one.getAnimationData()._storedBeforeGeometryData);
  expect(state).toEqual(before);
  expect(read.getAnimationData()._maxTime).toBe(6);
});

test('records follow each other for two seconds each and are named after object and change', () => {
  const spans = record('Cube')
    .getRegisteredAnimations()
    .map((one) => [one._name, one._startTime, one._endTime]);
  expect(spans).toEqual([
    ['Cube_move', 0, 2],
    ['Cube_color', 2, 4],
    ['Cube_sculpting', 4, 6],
  ]);
});

test('unknown records are skipped, a broken size ends the list', () => {
  const read = new ProfileGeometry();
  const color = [7, 'colorChange', 1, 9, 'linear', 'x', 255, 0];
  // "future" has size 2, its type and one value, and is stepped over. The colour record has 7
  // values. "no size" is not a number above zero, so the colour record after it is never read.
  unpackAnimationData([2, 'future', 5, ...color, 'no size', 'colorChange', ...color].join(','), 0, read);
  expect(read.getRegisteredAnimations().map(({ _name }) => _name)).toEqual(['x']);
  expect(read.getAnimationData()._maxTime).toBe(9);
});
