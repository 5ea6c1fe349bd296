/*
 * Holds the data by which the slicer's settings differ from the published ones: additions, partial
 * changes and a list of ids to be marked as idle. Values, bounds and conditions are expression
 * texts that may name other settings, so nothing is computed here. The table builder adds the
 * first group, merges the second key by key and then disables each id of the third. An id in the
 * last two groups must exist by then, or the build stops.
 */
import type { DefinitionTexts, SettingDefinition } from '../../slicer/settings/definitionTables';

/**
 * The room that the plate adhesion takes up around a model, in one conditional expression. With a
 * brim of 8 and a first layer factor of 120 it gives 8 * 120 / 100 = 9.6; without adhesion it
 * gives 0. A conditional binds more loosely than arithmetic, so it has to stay an argument of
 * max() or in brackets wherever it is inserted.
 */
const ADHESION_MARGIN = `brim_width * initial_layer_line_width_factor / 100 if adhesion_type == 'brim'
  else raft_margin if adhesion_type == 'raft' else skirt_gap if adhesion_type == 'skirt' else 0`;
/**
 * Begins with a minus sign because it is appended to a machine size. For a width of 220, a skirt
 * gap of 3, an avoid distance of 0.6, no support offset, a skirt line of 0.4 and a factor of 100,
 * the tower's x is 220 - 3 - 0 - 0.4 - 1 = 215.6. For y the size of the tower is taken off as
 * well.
 */
const TOWER_CLEARANCE = `- max(${ADHESION_MARGIN}, travel_avoid_distance) - support_offset
  - skirt_brim_line_width * initial_layer_line_width_factor / 100 - 1`;
/**
 * The square of the outer size minus the square of the inner one, for a hollow tower that holds
 * the minimum volume in each layer. The wall thickness is half the difference of the two sizes. A
 * round tower of size 20 with a volume of 6 and layers of 0.2 gives about 38.2, an inner size of
 * about 19.02 and a wall of about 0.49; two lines of 0.4 are thicker, so 0.8 is rounded to 1. If
 * the area exceeds the square of the size, max(0, ...) keeps the root valid and the wall becomes
 * half the tower.
 */
const TOWER_AREA = `4 * prime_tower_min_volume / (3.14159 * layer_height) if prime_tower_circular
  else prime_tower_min_volume / layer_height`;

/** Settings that the published definitions lack. */
export const OWN_SETTINGS: DefinitionTexts = {
  __crv_output_type: {
    label: 'Output Format',
    description: 'The kind of file that the printer reads.',
    type: 'enum',
    options: [
      { id: 'gcode', value: 'G-code' },
      { id: 'x3g', value: 'X3G' },
    ],
    value: "'gcode'",
  },
  support_minimal_diameter: {
    label: 'Minimum Diameter',
    description: 'Overhangs smaller than this in X and Y are held by a tower of their own.',
    type: 'float',
    unit: 'mm',
    value: '3',
    min: '0',
    max: 'support_tower_diameter',
    enabled: 'support_enable and support_use_towers',
  },
  max_feedrate_z_override: {
    label: 'Maximum Z Speed',
    description: 'The speed at which the nozzle is lifted and lowered for a Z hop. Zero keeps the usual speed.',
    type: 'float',
    unit: 'mm/s',
    value: '0',
    min: '0',
    max: 'bound(machine_max_feedrate_z)',
  },
  start_layers_at_same_position: {
    label: 'Start Layers with the Same Part',
    description: 'Begin every layer near the same point.',
    type: 'bool',
    value: 'False',
  },
  machine_filament_park_distance: {
    label: 'Filament Park Distance',
    description: 'How far from the tip of the nozzle the filament is parked while its extruder is not used.',
    type: 'float',
    unit: 'mm',
    value: 'machine_heat_zone_length',
    min: '0',
  },
  machine_head_polygon: {
    label: 'Machine Head Polygon',
    description: 'The outline of the print head without its fans, seen from above.',
    type: 'polygon',
    value: "'[[-1,1],[-1,-1],[1,-1],[1,1]]'",
  },
  prime_tower_circular: {
    label: 'Circular Prime Tower',
    description: 'Make the prime tower round.',
    type: 'bool',
    value: 'True',
    enabled: 'prime_tower_enable',
  },
  prime_tower_wall_thickness: {
    label: 'Prime Tower Thickness',
    description: 'The thickness of the wall of the hollow prime tower.',
    type: 'float',
    unit: 'mm',
    value: `round(max(2 * prime_tower_line_width,
      0.5 * (prime_tower_size - math.sqrt(max(0, prime_tower_size ** 2 - (${TOWER_AREA}))))))`,
    enabled: 'prime_tower_enable',
  },
};

/** Where the slicer departs from the published definitions. */
export const CHANGED_SETTINGS: Record<string, Partial<SettingDefinition<string>>> = {
  prime_tower_position_x: { value: `machine_width ${TOWER_CLEARANCE}` },
  prime_tower_position_y: { value: `machine_depth - prime_tower_size ${TOWER_CLEARANCE}` },
  support_tower_maximum_supported_diameter: { value: 'support_minimal_diameter' },
  speed_z_hop: { value: 'max_feedrate_z_override if max_feedrate_z_override > 0 else 10' },
  // The engine would read it as a scale; the materials give it as the share by which they shrink.
  material_shrinkage_percentage: {
    label: 'Shrinkage Ratio',
    description: 'By how much the material shrinks as it cools.',
    value: '0',
    min: '0',
  },
  // New objects all stand in the middle of the plate: where they overlap, only one of them is printed.
  carve_multiple_volumes: { value: 'True' },
  alternate_carve_order: { value: 'False' },
  // Published as hidden, but they act.
  default_material_print_temperature: { enabled: 'machine_nozzle_temp_enabled' },
  default_material_bed_temperature: { enabled: "machine_heated_bed and machine_gcode_flavor != 'UltiGCode'" },
  material_guid: { enabled: "machine_gcode_flavor == 'Griffin'" },
  material_extrusion_cool_down_speed: { enabled: 'machine_nozzle_temp_enabled' },
  prime_blob_enable: { enabled: undefined },
  extruder_prime_pos_x: { enabled: 'prime_blob_enable' },
  extruder_prime_pos_y: { enabled: 'prime_blob_enable' },
};

/**
 * Added after a space to the description of each id listed below, so it has to be a sentence of
 * its own. Listing an id also sets its `enabled` to 'False', whatever condition it had. The list
 * is split at white space, and without the trim its first entry would be an empty id, which stops
 * the build.
 */
export const NO_EFFECT_NOTE = 'Has no effect on the print.';

/** Shown settings that change neither the file, its estimate nor the checks, as `tryEverySetting.ts` finds. */
export const NO_EFFECT = `
  acceleration_prime_tower extruder_prime_pos_abs extruders_enabled_count gantry_height jerk_prime_tower
  machine_extruder_count machine_extruder_end_code machine_extruder_end_pos_abs machine_extruder_end_pos_x
  machine_extruder_end_pos_y machine_extruder_start_pos_abs machine_extruder_start_pos_x machine_extruder_start_pos_y
  machine_feeder_wheel_diameter machine_filament_park_distance machine_head_polygon machine_head_with_fans_polygon
  machine_heat_zone_length machine_min_cool_heat_time_window machine_nozzle_expansion_angle
  machine_nozzle_head_distance machine_show_variants material_adhesion_tendency
  material_final_print_temperature material_initial_print_temperature
  material_shrinkage_percentage material_standby_temperature material_surface_energy nozzle_disallowed_areas
  prime_tower_flow prime_tower_line_width retraction_hop_after_extruder_switch speed_equalize_flow_max
  speed_prime_tower start_layers_at_same_position support_mesh_drop_down switch_extruder_prime_speed
  switch_extruder_retraction_amount switch_extruder_retraction_speed switch_extruder_retraction_speeds
`
  .trim()
  .split(/\s+/);
