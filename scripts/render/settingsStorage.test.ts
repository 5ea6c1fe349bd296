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
