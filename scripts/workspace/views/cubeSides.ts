import { Vector3 } from 'three';
import { directionOfSide } from '../../../kernel/scene/cameraSides';
import type { CameraSide } from '../../scene/camera/cameraService';

type Triple = readonly [x: number, y: number, z: number];

/** Steps of 45°: round to the right, and up. */
const ARROW_STEPS = {
  mainUpArrow: [0, 2],
  upLeftArrow: [-1, 1],
  secondaryUpArrow: [0, 1],
  upRightArrow: [1, 1],
  leftArrow: [-1, 0],
  rightArrow: [1, 0],
  downLeftArrow: [-1, -1],
  secondaryDownArrow: [0, -1],
  downRightArrow: [1, -1],
  mainDownArrow: [0, -2],
} as const;
export type Arrow = keyof typeof ARROW_STEPS;
export const ARROWS = Object.keys(ARROW_STEPS) as Arrow[];

/** Where each face looks, and what is right and up for somebody who reads it. */
const FACES: Readonly<Record<string, readonly [normal: Triple, right: Triple, up: Triple]>> = {
  top: [
    [0, 1, 0],
    [1, 0, 0],
    [0, 0, -1],
  ],
  front: [
    [0, 0, 1],
    [1, 0, 0],
    [0, 1, 0],
  ],
  right: [
    [1, 0, 0],
    [0, 0, -1],
    [0, 1, 0],
  ],
  back: [
    [0, 0, -1],
    [-1, 0, 0],
    [0, 1, 0],
  ],
  left: [
    [-1, 0, 0],
    [0, 0, 1],
    [0, 1, 0],
  ],
  bottom: [
    [0, -1, 0],
    [1, 0, 0],
    [0, 0, 1],
  ],
};
const ROWS = { Top: 1, Middle: 0, Bottom: -1 };
const COLUMNS = { Left: -1, Middle: 0, Right: 1 };
const STEP = Math.PI / 4;
const POLE = 2;

/** The side in that direction; only the signs count. */
function nameSide(x: number, y: number, z: number): CameraSide {
  const word = (value: number, below: string, above: string) => [below, '', above][Math.sign(value) + 1];
  const name = word(y, 'Bottom', 'Top') + word(z, 'Back', 'Front') + word(x, 'Left', 'Right');
  return (name[0].toLowerCase() + name.slice(1)) as CameraSide;
}

function sideAt(round: number, height: number): CameraSide {
  const reach = Math.abs(height) === POLE ? 0 : 1;
  return nameSide(Math.round(Math.sin(round * STEP)) * reach, height, Math.round(Math.cos(round * STEP)) * reach);
}

function stepsOf({ x, y, z }: Vector3): [round: number, height: number] {
  return [Math.round(Math.atan2(x, z) / STEP), Math.round(Math.atan2(y, Math.hypot(x, z)) / STEP)];
}

/** Of the 26 the one nearest to a camera that lies in that direction from its aim. */
export const findNearestSide = (direction: Vector3): CameraSide => sideAt(...stepsOf(direction));

/** Where an arrow leads from a side; none passes a pole. */
export function followArrow(side: CameraSide, arrow: Arrow): CameraSide | undefined {
  const [round, height] = stepsOf(directionOfSide(side) ?? new Vector3());
  const [right, up] = ARROW_STEPS[arrow];
  if (Math.abs(height) < POLE) return Math.abs(height + up) > POLE ? undefined : sideAt(round + right, height + up);
  // From above the back lies at the upper edge, from below the front.
  const pole = Math.sign(height);
  return nameSide(right, Math.abs(up) === POLE ? 0 : pole, -pole * up);
}

interface CubeCell {
  name: CameraSide;
  activeButtons: Arrow[];
}

function listCells(face: string): [string, CubeCell][] {
  const [normal, right, up] = FACES[face].map((axis) => new Vector3(...axis));
  return Object.entries(ROWS).flatMap(([row, upward]) =>
    Object.entries(COLUMNS).map(([column, rightward]): [string, CubeCell] => {
      const { x, y, z } = normal.clone().addScaledVector(right, rightward).addScaledVector(up, upward);
      const name = nameSide(x, y, z);
      return [face + row + column, { name, activeButtons: ARROWS.filter((arrow) => followArrow(name, arrow)) }];
    }),
  );
}

/** By the cells' names; a cell stands for the side where its faces meet. */
export const CELLS: ReadonlyMap<string, CubeCell> = new Map(Object.keys(FACES).flatMap(listCells));
