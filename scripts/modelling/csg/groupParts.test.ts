import { expect, test } from 'vitest';
import type { Mesh as SceneMesh } from '../../../kernel/geometry/contracts';
import type { Mesh } from '../../../kernel/geometry/mesh';
import { makeBox } from '../../../tests/kernel/meshes';
import { Services } from '../../core/services';
import { listSolids, putTogether, regroup, takeApart } from './groupParts';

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

test('a group within a group comes back with its names and hidden parts, less what has gone', async () => {
  const car = await regroup([await makeNamed('Body'), await makeNamed('Wheel'), await makeNamed('Door')]);
  const street = await regroup([Object.assign(car, { name: 'Car' }), await makeNamed('House')]);
  street.geometry._groupObject._children[0]._children[1]._visible = false;
  const tree = await takeApart(street, {});
  const results = new Map<SceneMesh, Mesh>();
  for (const solid of listSolids(tree)) if (solid.name !== 'Door') results.set(solid, await makeBox());
  const parts: string[] = [];
  const rebuilt = await putTogether(tree, results);
  rebuilt?.geometry._groupObject.traverse(({ _name, _visible }) => parts.push(_visible ? _name : `(${_name})`));
  expect(parts.slice(1)).toEqual(['Car', 'Body', '(Wheel)', 'House']);
});
