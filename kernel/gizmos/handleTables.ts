/*
 * Describes as plain data the handles that belong to each transformation mode. A mode's list holds
 * one row for each handle: the first fields place a shape, the later ones say which plane it
 * belongs to, what a drag on it means and which row is its counterpart. Nothing is computed here.
 * The handle sets act on the direction strings, for example by taking 'Z+' apart into an axis
 * letter and a sign, or by treating 'XZfree' as a case of its own, so a changed string changes
 * what a drag does.
 */
import type { ShapeName } from './transformationGeometry';
import type { TransformationMode } from './transformationGizmos';

/**
 * Serves turns, places and scales alike, so the compiler catches a missing number but not two
 * triples in the wrong order. Turns are written in degrees, while three.js rotations take radians,
 * so they need converting before use.
 */
type Triple = readonly [x: number, y: number, z: number];
/**
 * Names a plane by two axes that lie in it. In `RINGS` these are the two axes other than the
 * ring's own: the X ring has '_YZ', the Z ring '_XY' and the Y ring '_XZ'.
 */
type PlaneNormal = '_XZ' | '_XY' | '_YZ';
/**
 * In the tables red goes with X, green with Y and blue with Z, with or without a sign. Greyish
 * marks the diagonals and the free handles, except that the single extrusion arrow is free and
 * green.
 */
type HandleColor = 'greyish' | 'red' | 'green' | 'blue';

/** What a handle does when it is dragged. */
export type HandleDirection =
  'X' | 'Y' | 'Z' | 'X+' | 'X-' | 'Y+' | 'Y-' | 'Z+' | 'Z-' | 'XZfree' | 'X+Z+' | 'X-Z-' | 'X+Z-' | 'X-Z+';

/**
 * The shape, its turn in degrees, place and scale, then the plane it belongs to, what it does, its colour, and its
 * counterpart's place in the table. The frame has +Z up, and -Y where the gizmo's Z axis points.
 */
export type HandleRow = readonly [
  shape: ShapeName,
  turn: Triple,
  position: Triple,
  scale: Triple,
  plane: PlaneNormal,
  direction: HandleDirection,
  color: HandleColor,
  opposite: number,
];

/**
 * One list for both rotating and twisting, so an edit here changes both modes. The directions
 * carry no sign, since a ring is dragged either way round its axis, and with no counterpart each
 * row ends in -1. The places differ only in height, at 0, 14 and 28.
 */
const RINGS: readonly HandleRow[] = [
  ['roatateGizmo', [180, 0, 90], [0, 0, 0], [0.5, 1, 0.5], '_YZ', 'X', 'red', -1],
  ['roatateGizmo', [-180, 0, 180], [0, 0, 14], [0.5, 1, 0.5], '_XY', 'Z', 'blue', -1],
  ['roatateGizmo', [-90, 180, 0], [0, 0, 28], [0.5, 1, 0.5], '_XZ', 'Y', 'green', -1],
];

/**
 * The last number of a row is an index into the same list, and pairs point at each other: in
 * `move`, row 2 names 3 and row 3 names 2. Inserting or moving a row therefore means renumbering
 * the pairs behind it, while -1 stands for no counterpart. Because the frame's -Y is the gizmo's
 * +Z, the 'Z+' handle of `scale` sits at y = -12 and 'X-Z+' at (-4, -4, 0). Signed letters tell
 * the two sides of the box apart; where both arrows of a pair share an unsigned direction, as in
 * `move`, they stand for the same axis. The record type demands a list for every mode.
 */
export const HANDLES: Readonly<Record<TransformationMode, readonly HandleRow[]>> = {
  move: [
    ['gizmoBottom', [90, 0, 0], [0, 0, 0], [2, 1, 2], '_XZ', 'XZfree', 'greyish', -1],
    ['gizmoTopArrow', [90, 0, 0], [0, 0, 14], [1.25, 1.5, 1.25], '_XY', 'Y', 'green', -1],
    ['gizmoArrowPlus', [90, 0, 0], [0, -12, 0], [2.5, 2.5, 2.5], '_XZ', 'Z', 'blue', 3],
    ['gizmoArrowMinus', [90, 180, 0], [0, 12, 0], [2.5, 2.5, 2.5], '_XZ', 'Z', 'blue', 2],
    ['gizmoArrowMinus', [90, -90, 0], [-12, 0, 0], [2.5, 2.5, 2.5], '_XZ', 'X', 'red', 5],
    ['gizmoArrowPlus', [90, 90, 0], [12, 0, 0], [2.5, 2.5, 2.5], '_XZ', 'X', 'red', 4],
    ['gizmoArrow', [90, -135, 0], [-4, 4, 0], [1.5, 1.5, 1.5], '_XZ', 'X+Z+', 'greyish', 7],
    ['gizmoArrow', [90, 45, 0], [4, -4, 0], [1.5, 1.5, 1.5], '_XZ', 'X+Z+', 'greyish', 6],
    ['gizmoArrow', [90, -45, 0], [-4, -4, 0], [1.5, 1.5, 1.5], '_XZ', 'X+Z-', 'greyish', 9],
    ['gizmoArrow', [90, 135, 0], [4, 4, 0], [1.5, 1.5, 1.5], '_XZ', 'X+Z-', 'greyish', 8],
  ],
  scale: [
    ['gizmoBottom', [90, 0, 0], [0, 0, 0], [2, 1, 2], '_XZ', 'XZfree', 'greyish', -1],
    ['scaleGizmoTop', [90, 0, 0], [0, 0, 7], [1, 1.25, 1], '_XY', 'Y+', 'green', 2],
    ['scaleGizmoTop', [-90, 0, 0], [0, 0, -7], [1, 1.25, 1], '_XY', 'Y-', 'green', 1],
    ['scaleGizmoArrowMinus', [90, 180, 0], [0, 12, 0], [1.25, 1.5, 1.25], '_XZ', 'Z-', 'blue', 4],
    ['scaleGizmoArrowPlus', [90, 0, 0], [0, -12, 0], [1.25, 1.5, 1.25], '_XZ', 'Z+', 'blue', 3],
    ['scaleGizmoArrowMinus', [90, -90, 0], [-12, 0, 0], [1.25, 1.5, 1.25], '_XZ', 'X-', 'red', 6],
    ['scaleGizmoArrowPlus', [90, 90, 0], [12, 0, 0], [1.25, 1.5, 1.25], '_XZ', 'X+', 'red', 5],
    ['scaleGizmoBottomArrow', [90, -135, 0], [-4, 4, 0], [0.8, 0.8, 0.8], '_XZ', 'X-Z-', 'greyish', 8],
    ['scaleGizmoBottomArrow', [90, 45, 0], [4, -4, 0], [0.8, 0.8, 0.8], '_XZ', 'X+Z+', 'greyish', 7],
    ['scaleGizmoBottomArrow', [90, -45, 0], [-4, -4, 0], [0.8, 0.8, 0.8], '_XZ', 'X-Z+', 'greyish', 10],
    ['scaleGizmoBottomArrow', [90, 135, 0], [4, 4, 0], [0.8, 0.8, 0.8], '_XZ', 'X+Z-', 'greyish', 9],
  ],
  rotate: RINGS,
  twist: RINGS,
  skew: [
    ['gizmoArrowPlus', [90, 0, 0], [0, -12, 0], [2.5, 2.5, 2.5], '_XZ', 'Z', 'blue', 1],
    ['gizmoArrowMinus', [90, 180, 0], [0, 12, 0], [2.5, 2.5, 2.5], '_XZ', 'Z', 'blue', 0],
    ['gizmoArrowMinus', [90, -90, 0], [-12, 0, 0], [2.5, 2.5, 2.5], '_XZ', 'X', 'red', 3],
    ['gizmoArrowPlus', [90, 90, 0], [12, 0, 0], [2.5, 2.5, 2.5], '_XZ', 'X', 'red', 2],
    ['gizmoArrow', [90, -135, 0], [-4, 4, 0], [1.5, 1.5, 1.5], '_XZ', 'X+Z+', 'greyish', 5],
    ['gizmoArrow', [90, 45, 0], [4, -4, 0], [1.5, 1.5, 1.5], '_XZ', 'X+Z+', 'greyish', 4],
    ['gizmoArrow', [90, -45, 0], [-4, -4, 0], [1.5, 1.5, 1.5], '_XZ', 'X+Z-', 'greyish', 7],
    ['gizmoArrow', [90, 135, 0], [4, 4, 0], [1.5, 1.5, 1.5], '_XZ', 'X+Z-', 'greyish', 6],
    ['gizmoTopArrow', [90, 0, 0], [0, 0, 12], [1.25, 1.5, 1.25], '_XY', 'Y', 'green', 9],
    ['gizmoTopArrow', [90, 0, 180], [0, 0, -12], [1.25, 1.5, 1.25], '_XY', 'Y', 'green', 8],
  ],
  taper: [
    ['gizmoBottom', [90, 0, 0], [0, 0, 0], [2, 1, 2], '_XZ', 'XZfree', 'greyish', -1],
    ['scaleGizmoArrowMinus', [90, 180, 0], [0, 12, 0], [1.25, 1.5, 1.25], '_XZ', 'Z', 'blue', 2],
    ['scaleGizmoArrowPlus', [90, 0, 0], [0, -12, 0], [1.25, 1.5, 1.25], '_XZ', 'Z', 'blue', 1],
    ['scaleGizmoArrowMinus', [90, -90, 0], [-12, 0, 0], [1.25, 1.5, 1.25], '_XZ', 'X', 'red', 4],
    ['scaleGizmoArrowPlus', [90, 90, 0], [12, 0, 0], [1.25, 1.5, 1.25], '_XZ', 'X', 'red', 3],
    ['scaleGizmoBottomArrow', [90, 0, 0], [0, 0, 12], [1.25, 1.5, 1.25], '_XY', 'Y', 'green', 6],
    ['scaleGizmoBottomArrow', [90, 0, 180], [0, 0, -12], [1.25, 1.5, 1.25], '_XY', 'Y', 'green', 5],
  ],
  bend: [
    ['gizmoBottom', [90, 0, 0], [0, 0, 0], [2, 1, 2], '_XZ', 'XZfree', 'greyish', -1],
    ['gizmoTopArrow', [90, 0, 0], [0, 0, 12], [1.25, 1.5, 1.25], '_XY', 'Y', 'green', 2],
    ['gizmoTopArrow', [90, 0, 180], [0, 0, -12], [1.25, 1.5, 1.25], '_XY', 'Y', 'green', 1],
    ['gizmoArrowMinus', [90, 180, 0], [0, 12, 0], [2.5, 2.5, 2.5], '_XZ', 'Z', 'blue', 4],
    ['gizmoArrowPlus', [90, 0, 0], [0, -12, 0], [2.5, 2.5, 2.5], '_XZ', 'Z', 'blue', 3],
    ['gizmoArrowMinus', [90, -90, 0], [-12, 0, 0], [2.5, 2.5, 2.5], '_XZ', 'X', 'red', 6],
    ['gizmoArrowPlus', [90, 90, 0], [12, 0, 0], [2.5, 2.5, 2.5], '_XZ', 'X', 'red', 5],
    ['gizmoArrow', [90, -135, 0], [-4, 4, 0], [1.5, 1.5, 1.5], '_XZ', 'X+Z+', 'greyish', 8],
    ['gizmoArrow', [90, 45, 0], [4, -4, 0], [1.5, 1.5, 1.5], '_XZ', 'X+Z+', 'greyish', 7],
    ['gizmoArrow', [90, -45, 0], [-4, -4, 0], [1.5, 1.5, 1.5], '_XZ', 'X+Z-', 'greyish', 10],
    ['gizmoArrow', [90, 135, 0], [4, 4, 0], [1.5, 1.5, 1.5], '_XZ', 'X+Z-', 'greyish', 9],
  ],
  inflate: [
    ['scaleGizmoTop', [-90, 0, 0], [0, 0, -7], [1, 1.25, 1], '_XZ', 'Y-', 'green', 1],
    ['scaleGizmoTop', [90, 0, 0], [0, 0, 7], [1, 1.25, 1], '_XY', 'Y+', 'green', 0],
    ['scaleGizmoArrowMinus', [90, 180, 0], [0, 12, 0], [1, 1.25, 1], '_XY', 'Z-', 'blue', 3],
    ['scaleGizmoArrowPlus', [90, 0, 0], [0, -12, 0], [1, 1.25, 1], '_XZ', 'Z+', 'blue', 2],
    ['scaleGizmoArrowMinus', [90, -90, 0], [-12, 0, 0], [1, 1.25, 1], '_XZ', 'X-', 'red', 5],
    ['scaleGizmoArrowPlus', [90, 90, 0], [12, 0, 0], [1, 1.25, 1], '_XZ', 'X+', 'red', 4],
    ['gizmoBottom', [90, 0, 0], [0, 0, 0], [2, 1, 2], '_XZ', 'XZfree', 'greyish', -1],
  ],
  flatten: [
    ['scaleGizmoTop', [-90, 0, 0], [0, 0, -7], [1, 1.25, 1], '_XZ', 'Y-', 'green', 1],
    ['scaleGizmoTop', [90, 0, 0], [0, 0, 7], [1, 1.25, 1], '_XY', 'Y+', 'green', 0],
    ['scaleGizmoArrowMinus', [90, 180, 0], [0, 12, 0], [1, 1.25, 1], '_XY', 'Z-', 'blue', 3],
    ['scaleGizmoArrowPlus', [90, 0, 0], [0, -12, 0], [1, 1.25, 1], '_XZ', 'Z+', 'blue', 2],
    ['scaleGizmoArrowMinus', [90, -90, 0], [-12, 0, 0], [1, 1.25, 1], '_XZ', 'X-', 'red', 5],
    ['scaleGizmoArrowPlus', [90, 90, 0], [12, 0, 0], [1, 1.25, 1], '_XZ', 'X+', 'red', 4],
    ['gizmoBottom', [90, 0, 0], [0, 0, 0], [2, 1, 2], '_XZ', 'XZfree', 'greyish', -1],
  ],
  extrusion: [['gizmoTopArrow', [90, 0, 0], [0, 0, 0], [1.25, 1.5, 1.25], '_XZ', 'XZfree', 'green', -1]],
  cubeSelection: [
    ['scaleGizmoTop', [-90, 0, 0], [0, 0, 0], [1, 1.25, 1], '_XY', 'Y-', 'green', 1],
    ['scaleGizmoTop', [90, 0, 0], [0, 0, 20], [1, 1.25, 1], '_XY', 'Y+', 'green', 0],
    ['scaleGizmoTop', [0, 90, 0], [0, 12, 10], [1, 1.25, 1], '_XZ', 'Z-', 'blue', 3],
    ['scaleGizmoTop', [180, 90, 0], [0, -12, 10], [1, 1.25, 1], '_XZ', 'Z+', 'blue', 2],
    ['scaleGizmoTop', [-90, 0, 90], [-12, 0, 10], [1, 1.25, 1], '_XZ', 'X-', 'red', 5],
    ['scaleGizmoTop', [90, 0, -90], [12, 0, 10], [1, 1.25, 1], '_XZ', 'X+', 'red', 4],
  ],
};
