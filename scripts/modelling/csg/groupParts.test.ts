import { expect, test } from 'vitest';
import { makeBox } from '../../../tests/kernel/meshes';
import { Services } from '../../core/services';
import { regroup } from './groupParts';

Services.addFactory('materialService', () => ({ populateMaterialsFromMaterialData: () => {} }) as never);

const makeNamed = async (name: string) => Object.assign(await makeBox(), { name });

test('an object that is a group already keeps its parts below one name when another joins it', async () => {
  const car = Object.assign(await regroup([await makeNamed('Body'), await makeNamed('Wheel')]), { name: 'Car' });
  const { _groupObject: tree } = (await regroup([car, await makeNamed('Roof')])).geometry;
  expect(tree._children.map(({ _name }) => _name)).toEqual(['Car', 'Roof']);
  expect(tree.getAllLeaves().map(({ _name, _groupId }) => [_name, _groupId])).toEqual([
    ['Body', 0],
    ['Wheel', 1],
    ['Roof', 2],
  ]);
});
