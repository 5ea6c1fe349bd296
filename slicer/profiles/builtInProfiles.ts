/*
 * Supplies the quality and material profiles for printers that bring no lists of their own. Both
 * lists are functions that build new objects on every call, because profiles are edited in place
 * and a shared list would carry one editor's changes to the next user of it. The profiles give
 * values only, without bounds or locks; what they leave out falls to the layers below.
 */
import { layerOf, type SubProfileData } from './profileData';

// The ids are fixed: stored choices name them.
const profile = (id: string, name: string, values: SubProfileData['values']): SubProfileData => ({
  id,
  name,
  isDefault: name === 'Normal' || name === 'PLA',
  ...layerOf(values),
});

/**
 * "Normal" gives no values at all, so with it the settings come from the layers below.
 */
export const builtInQualityProfiles = (): SubProfileData[] => [
  profile('7nWCbsJjMw', 'High', { layer_height: 0.06, speed_topbottom: 15, speed_infill: 80 }),
  profile('1jkqpX4Et4', 'Normal', {}),
  profile('mjIne3zQpn', 'Fast', {
    infill_sparse_density: 10,
    layer_height: 0.15,
    cool_min_layer_time: 3,
    speed_wall_0: 40,
    speed_wall_x: 80,
    speed_infill: 100,
    wall_thickness: 1,
    speed_topbottom: 30,
  }),
  profile('AGUBE09R6d', 'Draft', { layer_height: 0.2 }),
  profile('MZi8tUBQLX', 'Coarse', { layer_height: 0.4 }),
  profile('SX52sQ6ZY7', 'Extra Coarse', { layer_height: 0.6 }),
];

/**
 * The order matters: a number's place in a material's row picks its setting from here.
 */
const MATERIAL_COLUMNS = [
  'default_material_print_temperature',
  'default_material_bed_temperature',
  'material_standby_temperature',
  'material_adhesion_tendency',
  'material_surface_energy',
  'material_shrinkage_percentage',
];

function material(id: string, name: string, row: (number | null)[], further = {}): SubProfileData {
  // Null skips a setting and a short row leaves out the rest, while zero counts as given. PVA's
  // [215, null, 175] yields the print temperature 215 and the standby temperature 175 but no bed
  // temperature, since `column` counts the skipped place too.
  const given = row.flatMap((value, column) => (value === null ? [] : [[MATERIAL_COLUMNS[column], value]]));
  return profile(id, name, { ...Object.fromEntries(given), ...further });
}

export const builtInMaterialProfiles = (): SubProfileData[] => [
  material('JJZ2naU729', 'PLA', [200, 60, 175, 0, 100]),
  material('bbhj7uFDj2', 'ABS', [230, 80, 200, 0, 70, 0.9]),
  material('O1r0NQX4nV', 'PETG', [215, 70, 120]),
  material('7lipQBXGYD', 'Nylon', [245, 60, 175, 2, 100], { retraction_amount: 8, retraction_speed: 25 }),
  material('RFjsnBH13j', 'PC', [270, 107, 175, 0, 65, 0.7]),
  material('GAzUITBth4', 'TPU', [228, 0, 175, 3, 100]),
  material('bQyPV7EfPf', 'PVA', [215, null, 175]),
  material('xU1c4SoqA9', 'CPE', [240, 70, 175, 0, 70]),
  material('Ku6VjVyliN', 'CPE+', [260, 107, 175, 0, 65, 0.9]),
  material('oKrOJvm3Oc', 'PP', [220, 100, 185, null, null, 2.5], { cool_fan_speed: 20, retraction_speed: 35 }),
  material('zNZHGW3kfB', 'HIPS', [225, 85, 160]),
];
