import { describe, expect, test } from 'vitest';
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

describe('a group within a group comes back with its names and with its parts hidden and locked', () => {
  test.each([
    ['less what has gone', ['Door'], ['Car', 'Body', '(Wheel)', 'House [locked]']],
    ['also when one of its groups is all that is left', ['House'], ['Body', '(Wheel)', 'Door']],
    ['also when one part is left of a group', ['Body', 'Door'], ['(Car)', 'House [locked]']],
    ['but for what alone is left', ['Body', 'Door', 'House'], []],
  ])('%s', async (_, gone, expected) => {
    const car = await regroup([await makeNamed('Body'), await makeNamed('Wheel'), await makeNamed('Door')]);
    const street = await regroup([Object.assign(car, { name: 'Car' }), await makeNamed('House')]);
    const [first, second] = street.geometry._groupObject._children;
    first._children[1]._visible = false;
    second._locked = true;
    const tree = await takeApart(street, {});
    const results = new Map<SceneMesh, Mesh>();
    for (const solid of listSolids(tree)) if (!gone.includes(solid.name)) results.set(solid, await makeBox());
    const parts: string[] = [];
    const rebuilt = await putTogether(tree, results);
    rebuilt?.geometry._groupObject.traverse(({ _name, _visible, _locked }) =>
      parts.push(`${_visible ? _name : `(${_name})`}${_locked ? ' [locked]' : ''}`),
    );
    expect(parts.slice(1)).toEqual(expected);
    expect(rebuilt?.geometry._groupObject._visible).toBe(true);
  });
});
