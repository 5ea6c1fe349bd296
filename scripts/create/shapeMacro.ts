import type { OrientationMode } from '../scene/grid/gridSettings';
import type { Macro } from '../tools/parameters/macrosManagerFactory';
import { isSegment, readSegment, type Segment, type Stack } from './generators/shapeStack';
import { type PrimitiveParameters, readRotation, toSceneAxes } from './primitiveParameters';

export const MACRO_TOOL = 'shape-generator';
const PLACEMENT = ['positionX', 'positionY', 'positionZ', 'rotationX', 'rotationY', 'rotationZ'] as const;

/** A stack under a name. Its place and its turn are in the scene's axes. */
export interface ShapeMacro extends Macro, Record<string, unknown> {
  name: string;
  segments: Segment[];
}

export const makeEmptyMacro = (): ShapeMacro => ({ name: `Macro ${String(Date.now()).slice(6)}`, segments: [] });

export function packMacro(
  name: string,
  { segments }: Stack,
  parameters: PrimitiveParameters,
  orientation: OrientationMode,
): ShapeMacro {
  const { positionX = 0, positionY = 0, positionZ = 0, localPosition = false } = parameters;
  const placement = [
    ...toSceneAxes(positionX, positionY, positionZ, orientation),
    ...readRotation(parameters, orientation),
  ];
  const own = Object.fromEntries(PLACEMENT.map((key) => [key, Number(parameters[key] ?? 0)]));
  return {
    name,
    ...Object.fromEntries(PLACEMENT.map((key, at) => [key, placement[at]])),
    localPosition,
    segments: segments.map((segment) => ({ ...segment, ...own, localPosition })),
  };
}

/** Checks what comes from a file or from the user's storage. */
export function unpackMacro(
  stored: unknown,
  orientation: OrientationMode,
): { macro: ShapeMacro; segments: Segment[]; placement: Record<string, number | boolean> } {
  const record = Object(stored) as Record<string, unknown>;
  const { name, segments, localPosition } = record;
  const numbers = PLACEMENT.map((key) => record[key] ?? 0);
  const isSound = Array.isArray(segments) && segments.length > 0 && segments.every(isSegment);
  if (!isSound || !numbers.every((value) => typeof value === 'number' && Number.isFinite(value))) {
    throw new Error('Invalid macro format.');
  }
  const [x, y, z, turnX, turnY, turnZ] = numbers as number[];
  // Changing places twice brings the axes back.
  const own = [...toSceneAxes(x, y, z, orientation), ...toSceneAxes(turnX, turnY, turnZ, orientation)];
  const read = segments.map((segment) => readSegment(segment as Record<string, unknown>));
  return {
    macro: { name: String(name ?? ''), segments: read },
    segments: read,
    placement: {
      localPosition: localPosition === true,
      ...Object.fromEntries(PLACEMENT.map((key, at) => [key, own[at]])),
    },
  };
}
