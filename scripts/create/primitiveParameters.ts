import { Euler, MathUtils, Vector3 } from 'three';
import type { OrientationMode } from '../scene/grid/gridSettings';
import type { PrimitiveSetting } from '../tools/predefinedToolsProvider';

/** What a panel says of a shape, by name: sizes in millimetres, angles in degrees, counts and switches. */
export interface PrimitiveParameters {
  readonly positionX?: number;
  readonly positionY?: number;
  readonly positionZ?: number;
  readonly rotationX?: number;
  readonly rotationY?: number;
  readonly rotationZ?: number;
  /** The position names the foot of the shape itself, about which it turns, and not that of its box. */
  readonly localPosition?: boolean;
  readonly [name: string]: unknown;
}

/** In the scene's axes. */
export type Turn = readonly [x: number, y: number, z: number];

const FULL_TURN = 2 * Math.PI;

/** Where the top of a shape points that was turned as it was made. */
export const findUpright = (turn: Turn): Vector3 =>
  new Vector3(0, 1, 0).applyEuler(new Euler(...(turn.map(MathUtils.degToRad) as [number, number, number])));

const isGiven = (value: unknown): value is number => typeof value === 'number' && value !== 0 && !Number.isNaN(value);

/** Panels that count z upwards swap the last two axes. */
export function toSceneAxes(x: number, y: number, z: number, orientation: OrientationMode): Turn {
  return orientation === 'XYZ' ? [x, z, y] : [x, y, z];
}

/** In degrees. */
export function readRotation(parameters: PrimitiveParameters, orientation: OrientationMode): Turn {
  const { rotationX = 0, rotationY = 0, rotationZ = 0 } = parameters;
  return toSceneAxes(rotationX, rotationY, rotationZ, orientation);
}

/** Reads the parameters of one shape; what is missing or 0 has the shape's default. */
export class ShapeReader {
  readonly #parameters: PrimitiveParameters;
  readonly #defaults: Readonly<Record<string, unknown>>;

  constructor(parameters: PrimitiveParameters, defaults: Readonly<Record<string, unknown>>) {
    this.#parameters = parameters;
    this.#defaults = defaults;
  }

  size(name: string): number {
    const value = this.#parameters[name];
    return isGiven(value) ? value : Number(this.#defaults[name]);
  }

  count(name: string): number {
    return Math.floor(this.size(name));
  }

  all(): Record<string, unknown> {
    return { ...this.#defaults, ...this.#parameters };
  }

  flag(name: string): boolean {
    return Boolean(this.#parameters[name] ?? this.#defaults[name]);
  }

  choice(name: string): unknown {
    return this.#parameters[name] ?? this.#defaults[name];
  }

  /** In radians. */
  arc(): number {
    const { arc } = this.#parameters;
    return isGiven(arc) ? MathUtils.degToRad(arc) : FULL_TURN;
  }

  /** Only a shape that is cut open has sides to close. */
  fill(name = 'fill'): boolean {
    return this.arc() < FULL_TURN && Boolean(this.#parameters[name]);
  }
}

/** The parameters with the defaults that the declaration gives. */
export const readValues = (
  { settings }: { readonly settings: readonly PrimitiveSetting[] },
  parameters: PrimitiveParameters,
): ShapeReader =>
  new ShapeReader(parameters, Object.fromEntries(settings.map(({ name, defaultValue }) => [name, defaultValue])));
