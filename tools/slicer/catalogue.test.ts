import { expect, test } from 'vitest';
import { readGcodeFacts } from '../../tests/gcodeFacts';
import { makeCatalogue } from './catalogue';
import { box, trialPrint } from './trialPrint';

const { catalogue } = makeCatalogue();

test('a printer brings its machine and its constants, and freezes nothing else', () => {
  const { values } = catalogue['prusa_i3_mk3'].defaultValues;
  const size = { machine_width: 250, machine_depth: 210, machine_height: 210 };
  expect(values).toMatchObject({ ...size, material_diameter: 1.75, retraction_amount: 0.8, adhesion_type: 'skirt' });
  const ids = Object.values(catalogue).flatMap(({ defaultValues }) => Object.keys(defaultValues.values));
  expect(ids.filter((id) => /^(speed_wall|layer_height|.*_temperature)$/.test(id))).toEqual([]);
});

test('every printer prints a cube, with no placeholder left and no flood of filament', {
  timeout: 600_000,
}, async () => {
  expect(Object.keys(catalogue).length).toBeGreaterThanOrEqual(200);
  for (const [id, { defaultValues }] of Object.entries(catalogue)) {
    const print = await trialPrint([box(10, 10, 10)], { ...defaultValues.values, layer_height: 1 });
    expect(print.layers.length, id).toBeGreaterThan(9);
    expect(print.gcode, id).not.toMatch(/^[^;\n]*[{[]/m);
    // Some flavours feed in cubic millimetres; a length of filament is a smaller figure than that.
    const volume = print.estimates?.materialEstimates[0].materialAmount ?? 0;
    expect(readGcodeFacts(print.gcode).filament, id).toBeLessThan(volume * 1.1);
    if (defaultValues.values['__crv_output_type'] === 'x3g') print.toX3g();
  }
});
