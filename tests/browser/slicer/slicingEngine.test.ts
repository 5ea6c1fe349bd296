import { afterAll, expect, test } from 'vitest';
import {
  box,
  gatherPrint,
  PLAIN_PRINTER,
  requestFor,
  settingTexts,
  type Values,
} from '../../../tools/slicer/trialPrint';
import { deviation, readGcodeFacts } from '../../gcodeFacts';
import { openEditor } from '../../openEditor';
import { askSlicingWorker, slicerBuildAddress } from '../../slicingWorker';

const { page, close } = await openEditor({
  address: `${slicerBuildAddress()}source.cura-wasm.txt`,
  prepare: async (page) => void (await page.route('**/favicon.ico', (route) => route.fulfill())),
});
afterAll(close);

const cube = (values: Values) => requestFor([box(20, 20, 20)], settingTexts({ ...PLAIN_PRINTER, ...values }));

test('the built worker gets ready, slices, and converts with the settings of that print', async () => {
  const { answers, error } = await askSlicingWorker(page, [
    ['slice', cube({ machine_steps_per_mm_x: 80 })],
    ['x3g', new TextEncoder().encode('G92 X2 Y0 Z0')],
  ]);
  expect([error, answers[0]]).toEqual([undefined, {}]);
  const print = gatherPrint(answers);
  expect(print.layers.length).toBe(100);
  expect(deviation(readGcodeFacts(print.gcode).filament, 1269.6)).toBeLessThan(0.01);
  expect(answers.at(-1)).toEqual({ fn: 'x3g', args: [new Uint8Array([140, 160, ...Array(19).fill(0)])] });
});

test('a refused print is an error of the worker', async () => {
  const { answers, error } = await askSlicingWorker(page, [['slice', cube({ machine_width: 10 })]]);
  expect(error).toContain('The print does not fit the printer');
  expect(gatherPrint(answers)).toMatchObject({ gcode: '', isFinished: false });
});
