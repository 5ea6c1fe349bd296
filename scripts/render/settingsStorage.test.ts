// @vitest-environment happy-dom
import { expect, test, vi } from 'vitest';
import { Storage } from './settingsStorage';

const ENTRY = 'backendRenderer.settings';

test.each([
  ['nothing', '{}', { materials: {}, sun_gain: 1 }, 0],
  ['no JSON', '{oh', { materials: {}, sun_gain: 1 }, 1],
  [
    'a flag for the background',
    '{"transparent_background":true,"sun_gain":0}',
    { transparent_background: 'transparent', sun_gain: 0 },
    0,
  ],
  ['a paint by name', '{"carpaint_preset":"blue"}', { carpaint_settings: { m1: 0.15 } }, 0],
])('settings that hold %s are brought up to date', (_, stored, expected, reports) => {
  vi.stubGlobal('reportAppError', vi.fn());
  localStorage.setItem(ENTRY, stored);
  new Storage().get('sun_gain', 1);
  expect(JSON.parse(localStorage.getItem(ENTRY) ?? '')).toMatchObject(expected);
  expect(globalThis.reportAppError).toHaveBeenCalledTimes(reports);
});

test('the materials of one project outlive a render in another, up to a number', () => {
  localStorage.setItem(ENTRY, '{}');
  const storage = new Storage();
  const setMany = (name: string, amount: number) =>
    storage.setMaterials(Object.fromEntries(Array.from({ length: amount }, (_, at) => [`${name}${at}`, {}])));
  const countAll = () => Object.keys(storage.get('materials', {})).length;
  setMany('first', 2);
  setMany('second', 998);
  expect(countAll()).toBe(1000);
  setMany('third', 1);
  expect(Object.keys(storage.get('materials', {})).slice(0, 2)).toEqual(['first1', 'second0']);
  setMany('fourth', 1200);
  expect(countAll()).toBe(1200);
});
