/*
 * Lays out the handles of each transformation mode as rows of plain data, from which HandleSet
 * builds one GizmoHandle per row, in order. Rows are first gathered in groups of one or two;
 * arrange joins the groups and adds to each row the index of its counterpart. Several groups and
 * whole tables are shared between modes, so changing one row changes every mode that uses it.
 * Reordering a table moves the children of the set with it.
 */
import type { ShapeName } from '../transformationGeometry';
import type { TransformationMode } from './handleSet';

type Triple = readonly [x: number, y: number, z: number];
/**
 * Keys into TransformationGizmos.parameters, where the handle's constructor looks up the plane
 * normal.
 */
type PlaneNormal = '_XZ' | '_XY' | '_YZ';
type HandleColor = 'greyish' | 'red' | 'green' | 'blue';

/** What a handle does when it is dragged. */
export type HandleDirection =
  'X' | 'Y' | 'Z' | 'X+' | 'X-' | 'Y+' | 'Y-' | 'Z+' | 'Z-' | 'XZfree' | 'X+Z+' | 'X-Z-' | 'X+Z-' | 'X-Z+';

/**
 * The shape, its turn in degrees, place and scale, then the plane it belongs to, what it does, and its colour. The frame
 * has +Z up, and -Y where the gizmo's Z axis points.
 */
type Row = readonly [
  shape: ShapeName,
  turn: Triple,
  position: Triple,
  scale: Triple,
  plane: PlaneNormal,
  direction: HandleDirection,
  color: HandleColor,
];

/** The same with the place of its counterpart in the table; -1 for none. */
export type HandleRow = readonly [...Row, opposite: number];

/** A lone handle, or two that are counterparts. */
type Group = readonly Row[];

/** Numbers the counterparts. */
function arrange(...groups: readonly Group[]): readonly HandleRow[] {
  let first = 0;
  return groups.flatMap((group) => {
    const at = first;
    first += group.length;
    // In a pair the two indices add up to 2 * at + 1. For a disc followed by a top and bottom
    // pair, at is 1 for the pair: the top, at place 1, gets 2, and the bottom, at place 2, gets 1.
    // The disc gets -1.
    return group.map((row, index): HandleRow => [...row, group.length === 2 ? at + 1 - index : -1]);
  });
}

const DISC: Group = [['gizmoBottom', [90, 0, 0], [0, 0, 0], [2, 1, 2], '_XZ', 'XZfree', 'greyish']];

/**
 * Each ring is a group of its own; two in one group would be numbered as counterparts. They stand
 * above one another at heights 0, 14 and 28.
 */
const RINGS = arrange(
  [['roatateGizmo', [180, 0, 90], [0, 0, 0], [0.5, 1, 0.5], '_YZ', 'X', 'red']],
  [['roatateGizmo', [-180, 0, 180], [0, 0, 14], [0.5, 1, 0.5], '_XY', 'Z', 'blue']],
  [['roatateGizmo', [-90, 180, 0], [0, 0, 28], [0.5, 1, 0.5], '_XZ', 'Y', 'green']],
);

/**
 * Height is a parameter because move has a single arrow at 14, while the pair below starts at 12.
 */
const upArrow = (height: number): Row => [
  'gizmoTopArrow',
  [90, 0, 0],
  [0, 0, height],
  [1.25, 1.5, 1.25],
  '_XY',
  'Y',
  'green',
];
const Y_ARROWS: Group = [
  upArrow(12),
  ['gizmoTopArrow', [90, 0, 180], [0, 0, -12], [1.25, 1.5, 1.25], '_XY', 'Y', 'green'],
];
/**
 * The plus arrow sits at y = -12, because the gizmo's Z axis points to -Y in this frame.
 */
const Z_ARROWS: Group = [
  ['gizmoArrowPlus', [90, 0, 0], [0, -12, 0], [2.5, 2.5, 2.5], '_XZ', 'Z', 'blue'],
  ['gizmoArrowMinus', [90, 180, 0], [0, 12, 0], [2.5, 2.5, 2.5], '_XZ', 'Z', 'blue'],
];
const X_ARROWS: Group = [
  ['gizmoArrowMinus', [90, -90, 0], [-12, 0, 0], [2.5, 2.5, 2.5], '_XZ', 'X', 'red'],
  ['gizmoArrowPlus', [90, 90, 0], [12, 0, 0], [2.5, 2.5, 2.5], '_XZ', 'X', 'red'],
];

/** Towards the four corners: each pair with the directions of its two ends. */
function makeDiagonals(
  shape: ShapeName,
  size: number,
  [back, front]: readonly [HandleDirection, HandleDirection],
  [left, right]: readonly [HandleDirection, HandleDirection],
): readonly [Group, Group] {
  const scale = [size, size, size] as const;
  return [
    [
      [shape, [90, -135, 0], [-4, 4, 0], scale, '_XZ', back, 'greyish'],
      [shape, [90, 45, 0], [4, -4, 0], scale, '_XZ', front, 'greyish'],
    ],
    [
      [shape, [90, -45, 0], [-4, -4, 0], scale, '_XZ', left, 'greyish'],
      [shape, [90, 135, 0], [4, 4, 0], scale, '_XZ', right, 'greyish'],
    ],
  ];
}
/**
 * Both ends of a diagonal share one direction, so either end drags alike. The scale table instead
 * gives each end its own.
 */
const DIAGONALS = makeDiagonals('gizmoArrow', 1.5, ['X+Z+', 'X+Z+'], ['X+Z-', 'X+Z-']);

/** Pull at the sides that lie level; each end has its own direction, or both share one. */
function makeSides(scale: Triple, isSigned: boolean): readonly [Group, Group] {
  // For Z and minus this yields 'Z-' when signed, and plain 'Z' otherwise.
  const code = (axis: 'X' | 'Z', sign: '+' | '-') => (isSigned ? (`${axis}${sign}` as const) : axis);
  return [
    [
      ['scaleGizmoArrowMinus', [90, 180, 0], [0, 12, 0], scale, '_XZ', code('Z', '-'), 'blue'],
      ['scaleGizmoArrowPlus', [90, 0, 0], [0, -12, 0], scale, '_XZ', code('Z', '+'), 'blue'],
    ],
    [
      ['scaleGizmoArrowMinus', [90, -90, 0], [-12, 0, 0], scale, '_XZ', code('X', '-'), 'red'],
      ['scaleGizmoArrowPlus', [90, 90, 0], [12, 0, 0], scale, '_XZ', code('X', '+'), 'red'],
    ],
  ];
}

const TOP: Row = ['scaleGizmoTop', [90, 0, 0], [0, 0, 7], [1, 1.25, 1], '_XY', 'Y+', 'green'];
const BOTTOM: Row = ['scaleGizmoTop', [-90, 0, 0], [0, 0, -7], [1, 1.25, 1], '_XY', 'Y-', 'green'];

/**
 * Builds a new row with another plane and leaves the given one as it is; TOP and BOTTOM also serve
 * the scale table. The gap in the pattern skips the old plane.
 */
const onPlane = ([shape, turn, position, scale, , direction, color]: Row, plane: PlaneNormal): Row => [
  shape,
  turn,
  position,
  scale,
  plane,
  direction,
  color,
];
const [[BACK, FRONT], LEFT_AND_RIGHT] = makeSides([1, 1.25, 1], true);
/**
 * The places are bottom 0, top 1, back 2, front 3, left 4, right 5 and disc 6. Bottom and back get
 * a different plane from the one in their original rows, while their directions and counterparts
 * stay paired as usual.
 */
const PUSHED_SIDES = arrange([onPlane(BOTTOM, '_XZ'), TOP], [onPlane(BACK, '_XY'), FRONT], LEFT_AND_RIGHT, DISC);

/**
 * The Record type demands a table for each mode, so a new mode does not compile without one. In
 * bend, toReversed returns a copy; reversing in place would also turn the order in the other
 * tables that share Z_ARROWS.
 */
export const HANDLES: Readonly<Record<TransformationMode, readonly HandleRow[]>> = {
  move: arrange(DISC, [upArrow(14)], Z_ARROWS, X_ARROWS, ...DIAGONALS),
  scale: arrange(
    DISC,
    [TOP, BOTTOM],
    ...makeSides([1.25, 1.5, 1.25], true),
    ...makeDiagonals('scaleGizmoBottomArrow', 0.8, ['X-Z-', 'X+Z+'], ['X-Z+', 'X+Z-']),
  ),
  rotate: RINGS,
  twist: RINGS,
  skew: arrange(Z_ARROWS, X_ARROWS, ...DIAGONALS, Y_ARROWS),
  taper: arrange(DISC, ...makeSides([1.25, 1.5, 1.25], false), [
    ['scaleGizmoBottomArrow', [90, 0, 0], [0, 0, 12], [1.25, 1.5, 1.25], '_XY', 'Y', 'green'],
    ['scaleGizmoBottomArrow', [90, 0, 180], [0, 0, -12], [1.25, 1.5, 1.25], '_XY', 'Y', 'green'],
  ]),
  bend: arrange(DISC, Y_ARROWS, Z_ARROWS.toReversed(), X_ARROWS, ...DIAGONALS),
  inflate: PUSHED_SIDES,
  flatten: PUSHED_SIDES,
  extrusion: arrange([['gizmoTopArrow', [90, 0, 0], [0, 0, 0], [1.25, 1.5, 1.25], '_XZ', 'XZfree', 'green']]),
  cubeSelection: arrange(
    [
      ['scaleGizmoTop', [-90, 0, 0], [0, 0, 0], [1, 1.25, 1], '_XY', 'Y-', 'green'],
      ['scaleGizmoTop', [90, 0, 0], [0, 0, 20], [1, 1.25, 1], '_XY', 'Y+', 'green'],
    ],
    [
      ['scaleGizmoTop', [0, 90, 0], [0, 12, 10], [1, 1.25, 1], '_XZ', 'Z-', 'blue'],
      ['scaleGizmoTop', [180, 90, 0], [0, -12, 10], [1, 1.25, 1], '_XZ', 'Z+', 'blue'],
    ],
    [
      ['scaleGizmoTop', [-90, 0, 90], [-12, 0, 10], [1, 1.25, 1], '_XZ', 'X-', 'red'],
      ['scaleGizmoTop', [90, 0, -90], [12, 0, 10], [1, 1.25, 1], '_XZ', 'X+', 'red'],
    ],
  ),
};
