/*
 * Builds small models from simple shapes and pairs them with setting values, as scenes for trial
 * prints. The shapes are plain triangle lists with z pointing up, so they can be joined by putting
 * them one after another. The scenes share models and groups of values; in each, a later spread or
 * key wins over an earlier one.
 */
import { CylinderGeometry, LatheGeometry, SphereGeometry, Vector2 } from 'three';
import { box, type Triangles, trianglesOf, type Values } from './trialPrint';

/**
 * The values are laid over those of the plain printer, so a scene names only what differs.
 */
export interface Scene {
  objects: Triangles[];
  values: Values;
}

/**
 * Makes one object of several parts. Their faces are not merged, so parts that overlap still do so
 * within the object.
 */
export const joined = (...parts: Triangles[]): Triangles => new Float32Array(parts.flatMap((part) => [...part]));

export function tube(outer: number, inner: number, height: number, sides: number): Triangles {
  // Five corners of the cross-section as pairs of radius and height, with the first repeated to
  // close the inner wall. For tube(9, 6, 1, 12) they are (6,0), (9,0), (9,1), (6,1) and (6,0).
  const corners = [inner, 0, outer, 0, outer, height, inner, height, inner, 0];
  const outline = Array.from({ length: 5 }, (_, index) => new Vector2(corners[index * 2], corners[index * 2 + 1]));
  // The lathe turns the outline about the y axis; the quarter turn makes that axis point up.
  return trianglesOf(new LatheGeometry(outline, sides).rotateX(Math.PI / 2));
}

/**
 * The cylinder is centred on its own middle, so it is raised by half its height to stand at z.
 * Equal radii give a prism: with three sides, a triangular one.
 */
const cone = (bottom: number, top: number, height: number, x: number, y: number, z = 0, sides = 12) =>
  trianglesOf(new CylinderGeometry(top, bottom, height, sides).rotateX(Math.PI / 2).translate(x, y, z + height / 2));

/** Walls thick and thin, a step, a slope, a hole and islands to travel between. */
const VILLAGE = [
  joined(
    box(16, 16, 5),
    box(8, 8, 3, 0, 0, 5),
    box(0.3, 8, 2, 12),
    box(0.6, 8, 2, 22),
    box(1.1, 8, 2, 15),
    box(1.75, 8, 2, 19),
  ),
  cone(9, 1, 3, -20, 0),
  cone(4, 4, 4, 0, 16, 0, 3),
  box(4, 4, 3, 0, -14),
];
/** A roof over a post, over a slope and over the bare plate, and a crumb in the air. */
const SHELTER = [
  joined(box(4, 4, 8), box(30, 14, 1, 0, 0, 8), cone(7, 1, 2, 9, 0), cone(1, 7, 4, -8, 16), box(1.5, 1.5, 1, 22, 0, 6)),
  box(6, 6, 1, -9, 11, 8),
];
/**
 * With a radius of 8 and its centre at 7, the ball reaches from -1 to 15, so the plate cuts it and
 * it does not stand on a point.
 */
const BALL = [trianglesOf(new SphereGeometry(8, 12, 8).rotateX(Math.PI / 2).translate(0, 0, 7))];
/**
 * The first object overlaps itself in a square of 4 by 4. The second cuts into it, and the third
 * only touches it, at x = 8.
 */
const OVERLAPPING = [joined(box(8, 8, 1), box(8, 8, 1, 4, 4)), box(8, 8, 1, -5, -2), box(4, 4, 1, 10, 4)];
/** Without the side at which it touches another. */
const TORN = [joined(box(30, 30, 1).slice(18), box(4, 40, 1, 17))];

const EXTRAS: Values = {
  acceleration_enabled: true,
  jerk_enabled: true,
  retraction_hop_enabled: true,
  roofing_layer_count: 1,
  ironing_enabled: true,
  z_seam_type: 'back',
  speed_equalize_flow_enabled: true,
  prime_blob_enable: true,
  cool_min_layer_time: 15,
};
const SUPPORT: Values = { support_enable: true };
/**
 * Ironing is switched off after the spread, as EXTRAS switches it on.
 */
const INTERFACE: Values = { ...EXTRAS, ...SUPPORT, support_interface_enable: true, ironing_enabled: false };
/**
 * Five layers at the plain printer's layer height of 0.2, which keeps its scenes quick.
 */
const SLAB = [box(8, 8, 1)];

/** Between them they give every setting that can act the chance to; the cheap ones first. */
export const SCENES: Scene[] = [
  { objects: SLAB, values: { adhesion_type: 'skirt', ...EXTRAS, material_print_temperature_layer_0: 210 } },
  { objects: [tube(9, 6, 1, 12)], values: { adhesion_type: 'brim', machine_gcode_flavor: 'Griffin', ...EXTRAS } },
  { objects: SLAB, values: { __crv_output_type: 'x3g', machine_gcode_flavor: 'Makerbot' } },
  { objects: SLAB, values: { machine_nozzle_offset_x: 3, skirt_brim_minimal_length: 0, adhesion_type: 'skirt' } },
  {
    objects: SLAB,
    values: { cool_min_layer_time: 100, cool_fan_speed_min: 20, material_print_temperature_layer_0: 180 },
  },
  { objects: OVERLAPPING, values: { adhesion_type: 'raft', raft_margin: 3, ...EXTRAS } },
  { objects: OVERLAPPING.slice(0, 1), values: { machine_width: 18, machine_depth: 18 } },
  { objects: [joined(box(8, 8, 2), box(8, 8, 2, 0, 0, 2.2))], values: {} },
  { objects: TORN, values: {} },
  { objects: [box(6, 6, 1, 0, 0, 2)], values: {} },
  { objects: VILLAGE, values: {} },
  { objects: VILLAGE, values: { ...EXTRAS, gradual_infill_steps: 1, top_layers: 2, bottom_layers: 2 } },
  { objects: VILLAGE, values: { retraction_combing: 'off', retraction_count_max: 3, cool_min_layer_time: 0 } },
  { objects: BALL, values: { infill_pattern: 'cubicsubdiv', infill_sparse_density: 40, infill_support_enabled: true } },
  {
    objects: [joined(cone(12, 1, 4, 0, 0), box(24, 24, 1, 0, 0, 7))],
    values: { ...SUPPORT, support_bottom_stair_step_height: 2 },
  },
  { objects: SHELTER, values: SUPPORT },
  { objects: SHELTER, values: { ...INTERFACE, support_pattern: 'grid', gradual_support_infill_steps: 1 } },
];
