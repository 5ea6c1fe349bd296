/*
 * Checks that the registry keeps ids, names, visibility, order and position right when planes are
 * copied, removed, restored or moved to other units. A stub of the main service supplies the grid
 * and the units. The ids come from a counter that all registries on the page share, so the tests
 * read the first id instead of assuming it.
 */
import { expect, test } from 'vitest';
import { Services } from '../core/services';
import { PlaneRegistry } from './planeRegistry';

/**
 * Read anew at each call of the stub; the last test switches it to inches and doesn't switch it
 * back.
 */
let units = 'mm';
Services.addFactory(
  'mainService',
  () => ({ getGridSize: () => 700, getGridStep: () => 50, getUnits: () => units }) as never,
);

test('a copy never takes the id of a plane that was stored on another page', () => {
  const registry = new PlaneRegistry();
  registry.reset();
  const [floor] = registry.store();
  // With the floor at n, the counter stands at n + 3 while the restored planes hold n to n + 7.
  // The copies must skip to n + 8 and n + 9, which makes ten ids.
  const number = Number(floor.planeId.split('_').at(-1));
  registry.restore(Array.from({ length: 8 }, (_, at) => ({ ...floor, planeId: `drawing_plane_${number + at}` })));
  registry.addCopy(0);
  registry.addCopy(7);
  expect(new Set(registry.planes.map(({ _planeId }) => _planeId)).size).toBe(10);
});

test('a copy after an undo takes a name of its own', () => {
  const registry = new PlaneRegistry();
  registry.reset();
  registry.addCopy(0);
  registry.restore(registry.store());
  registry.addCopy(0);
  registry.addCopy(3);
  expect(registry.planes.slice(3).map(({ _name }) => _name)).toEqual(['B/T_1', 'B/T_2', 'B/T_1 (1)']);
});

test('planes that every sketch begins with can be removed, and brought back', () => {
  const registry = new PlaneRegistry();
  registry.reset();
  const readNames = () => registry.planes.map(({ _name, _isVisible }) => [_name, _isVisible]);
  const atFirst = readNames();
  registry.addCopy(1);
  registry.planes.splice(0, 2);
  registry.bringBackDefaults();
  // The visible copy B/F_1 keeps the returning floor hidden; with an empty list the floor shows
  // again.
  expect(readNames()).toEqual([['Left / Right', false], ['B/F_1', true], ['Bottom / Top', false], atFirst[1]]);
  registry.planes.length = 0;
  registry.bringBackDefaults();
  expect(readNames()).toEqual(atFirst);
});

test('planes that are restored keep the order in which they came to show', () => {
  const registry = new PlaneRegistry();
  registry.reset();
  registry.planes[1]._visibleChangeTime = Date.now() + 10;
  registry.restore(registry.store());
  expect(registry.getSorted()[0]).toBe(registry.planes[1]);
});

test('a copy lies where its source does, also after the workspace has turned to inches', () => {
  const registry = new PlaneRegistry();
  registry.reset();
  registry.planes[0].setOffset(100);
  units = 'in';
  registry.followWorkspace();
  expect(registry.addCopy(0)?._center.y).toBeCloseTo(100, 2);
});
