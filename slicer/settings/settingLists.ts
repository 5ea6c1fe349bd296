const ids = (list: string) => list.trim().split(/\s+/);

/** What a page shows at once, and what waits behind "Advanced settings". */
export interface PageLists {
  basic: string[];
  advanced: string[];
}

const page = (basic: string, advanced?: string): PageLists => ({
  basic: ids(basic),
  advanced: advanced ? ids(advanced) : [],
});

export const allOf = ({ basic, advanced }: PageLists): string[] => [...basic, ...advanced];

const LayerHeight = page('layer_height layer_height_0 line_width');

const Shell = page(
  'wall_thickness top_bottom_thickness',
  `wall_0_wipe_dist roofing_layer_count top_bottom_pattern top_bottom_pattern_0 wall_0_inset
  optimize_wall_printing_order outer_inset_first alternate_extra_perimeter travel_compensate_overlapping_walls_enabled
  fill_perimeter_gaps filter_out_tiny_gaps fill_outline_gaps xy_offset xy_offset_layer_0 z_seam_type z_seam_x z_seam_y
  z_seam_corner z_seam_relative skin_no_small_gaps_heuristic skin_outline_count ironing_enabled
  ironing_only_highest_layer ironing_pattern ironing_line_spacing ironing_flow ironing_inset speed_ironing
  acceleration_ironing jerk_ironing`,
);

const Infill = page(
  'infill_sparse_density infill_pattern',
  `zig_zaggify_infill infill_offset_x infill_offset_y sub_div_rad_add infill_overlap skin_overlap infill_wipe_dist
  infill_sparse_thickness gradual_infill_steps gradual_infill_step_height infill_before_walls min_infill_area
  infill_support_enabled infill_support_angle skin_preshrink expand_skins_expand_distance max_skin_angle_for_expansion`,
);

const Speed = page(
  'speed_print speed_travel',
  `speed_layer_0 skirt_brim_speed max_feedrate_z_override speed_slowdown_layers speed_equalize_flow_enabled
  speed_equalize_flow_max acceleration_enabled acceleration_print acceleration_travel acceleration_layer_0
  acceleration_skirt_brim jerk_enabled jerk_print jerk_travel jerk_layer_0 jerk_skirt_brim`,
);

const Travel = page(
  `retraction_combing retraction_combing_max_distance travel_retract_before_outer_wall travel_avoid_other_parts
  travel_avoid_supports travel_avoid_distance start_layers_at_same_position layer_start_x layer_start_y
  retraction_hop_enabled retraction_hop_only_when_collides retraction_hop retraction_hop_after_extruder_switch`,
);

const Cooling = page(
  'cool_fan_enabled cool_fan_speed',
  `cool_min_layer_time_fan_speed_max cool_fan_speed_0 cool_fan_full_at_height cool_min_layer_time cool_min_speed
  cool_lift_head`,
);

export const Material = page(
  'material_print_temperature material_bed_temperature',
  `default_material_print_temperature material_print_temperature_layer_0 material_initial_print_temperature
  material_final_print_temperature material_extrusion_cool_down_speed default_material_bed_temperature
  material_bed_temperature_layer_0 material_diameter material_adhesion_tendency material_surface_energy
  material_shrinkage_percentage material_flow material_flow_layer_0 retraction_enable retract_at_layer_change
  retraction_amount retraction_speed retraction_extra_prime_amount retraction_min_travel retraction_count_max
  retraction_extrusion_window limit_support_retractions material_standby_temperature switch_extruder_retraction_amount
  switch_extruder_retraction_speeds`,
);

export const Support = page(
  'support_enable support_type support_angle',
  `support_pattern support_wall_count zig_zaggify_support support_connect_zigzags support_infill_rate support_z_distance
  support_xy_distance support_xy_overrides_z support_xy_distance_overhang support_bottom_stair_step_height
  support_bottom_stair_step_width support_join_distance support_offset support_infill_sparse_thickness
  gradual_support_infill_steps gradual_support_infill_step_height support_interface_enable support_interface_height
  support_interface_skip_height support_interface_density support_interface_pattern support_use_towers
  support_tower_diameter support_minimal_diameter support_tower_roof_angle support_mesh_drop_down`,
);

export const MESH_FIXES = ids(
  `meshfix_union_all meshfix_union_all_remove_holes meshfix_extensive_stitching meshfix_keep_open_polygons
  multiple_mesh_overlap carve_multiple_volumes alternate_carve_order remove_empty_first_layers`,
);

const SKIRT = ids('skirt_line_count skirt_gap skirt_brim_minimal_length');
const BRIM = ids('brim_width brim_outside_only');
const RAFT = ids(
  `raft_margin raft_smoothing raft_airgap raft_surface_layers raft_surface_thickness raft_surface_line_width
  raft_surface_line_spacing raft_interface_thickness raft_interface_line_width raft_interface_line_spacing
  raft_base_thickness raft_base_line_width raft_base_line_spacing raft_speed raft_acceleration raft_jerk raft_fan_speed`,
);
const EVERY_ADHESION = ids('prime_blob_enable extruder_prime_pos_x extruder_prime_pos_y layer_0_z_overlap');

export const ADHESION_IDS = ['adhesion_type', ...SKIRT, ...BRIM, ...RAFT, ...EVERY_ADHESION];

const BY_ADHESION_TYPE = new Map([
  ['skirt', SKIRT],
  ['brim', BRIM],
  ['raft', RAFT],
]);

export const adhesionLists = (adhesionType: string): PageLists => ({
  basic: ['adhesion_type'],
  advanced: [...(BY_ADHESION_TYPE.get(adhesionType) ?? []), ...EVERY_ADHESION],
});

const CODES = ids('machine_start_gcode machine_end_gcode');
const PLATE = ids(
  `material_bed_temp_wait material_print_temp_wait material_print_temp_prepend material_bed_temp_prepend machine_width
  machine_depth machine_shape machine_buildplate_type machine_height machine_heated_bed machine_center_is_zero`,
);
const NOZZLE = ids(
  `machine_nozzle_tip_outer_diameter machine_nozzle_head_distance machine_nozzle_expansion_angle
  machine_heat_zone_length machine_filament_park_distance machine_nozzle_temp_enabled machine_nozzle_heat_up_speed
  machine_nozzle_cool_down_speed machine_min_cool_heat_time_window machine_gcode_flavor`,
);
const DRIVES = ids(
  `machine_nozzle_size machine_use_extruder_offset_to_offset_coords extruder_prime_pos_z extruder_prime_pos_abs
  machine_max_feedrate_x machine_max_feedrate_y machine_max_feedrate_z machine_max_feedrate_e machine_max_acceleration_x
  machine_max_acceleration_y machine_max_acceleration_z machine_max_acceleration_e machine_acceleration
  machine_max_jerk_xy machine_max_jerk_z machine_max_jerk_e machine_steps_per_mm_x machine_steps_per_mm_y
  machine_steps_per_mm_z machine_steps_per_mm_e machine_endstop_positive_direction_x
  machine_endstop_positive_direction_y machine_endstop_positive_direction_z machine_minimum_feedrate
  machine_feeder_wheel_diameter machine_nozzle_offset_x machine_nozzle_offset_y machine_extruder_start_code
  machine_extruder_start_pos_abs machine_extruder_start_pos_x machine_extruder_start_pos_y machine_extruder_end_code
  machine_extruder_end_pos_abs machine_extruder_end_pos_x machine_extruder_end_pos_y`,
);

export const PRINTER_IDS = [
  ...CODES,
  ...PLATE,
  ...NOZZLE,
  ...ids('__crv_output_type machine_firmware_retract gantry_height'),
  ...DRIVES,
];

export const VARIANCE_PROFILE_IDS = [
  ...ids('machine_name machine_show_variants'),
  ...CODES,
  'material_guid',
  ...PLATE,
  ...ids('machine_extruder_count extruders_enabled_count'),
  ...NOZZLE,
  ...ids(`machine_firmware_retract machine_disallowed_areas nozzle_disallowed_areas machine_head_polygon
  machine_head_with_fans_polygon gantry_height machine_nozzle_id`),
  ...DRIVES,
];

/** In the order of `QualityPage`. */
export const QUALITY_PAGES = [
  { title: 'Layer Height', lists: LayerHeight },
  { title: 'Shell', lists: Shell },
  { title: 'Infill', lists: Infill },
  { title: 'Speed', lists: Speed },
  { title: 'Travel', lists: Travel },
  { title: 'Cooling', lists: Cooling },
];

export const QUALITY_PROFILE_IDS = QUALITY_PAGES.flatMap(({ lists }) => allOf(lists));
export const MATERIAL_PROFILE_IDS = [...Material.advanced, ...allOf(Cooling)];

/** Every setting that some page lists; their children are shown too. */
export const LISTED_IDS = [
  ...new Set([
    ...QUALITY_PROFILE_IDS,
    ...[Material, Support].flatMap(allOf),
    ...ADHESION_IDS,
    ...MESH_FIXES,
    ...PRINTER_IDS,
    ...VARIANCE_PROFILE_IDS,
  ]),
];
