import type { Vector3 } from 'three';
import type { Geometry } from '../../../kernel/geometry/geometry';
import type { ProfileGeometry } from '../../../kernel/geometry/sketch/profileGeometry';
import type { PrimitiveSetting } from '../../tools/predefinedToolsProvider';
import type { PrimitiveParameters, ShapeReader, Turn } from '../primitiveParameters';

/** One object of those that a generator makes together; they stand as their geometries do. */
export interface Piece {
  /** What it is called, with a number behind it. */
  readonly type: string;
  readonly geometry: Geometry | ProfileGeometry;
  /** Shown so that one sees what is inside. */
  readonly isSeeThrough?: boolean;
  /** Stands where it was made, whatever the panel says of its position. */
  readonly staysInPlace?: boolean;
  /** The direction of its axis, which runs through the origin: the position names that, and not the middle of the box. */
  readonly axis?: Vector3;
  /** The surfaces of which it consists, three corners after each other: one of them can be lit, all can be clicked. */
  readonly parts?: readonly Float32Array[];
  readonly litPart?: number;
}

/** How a value is shown in the panel. */
interface RowLook {
  readonly name: string;
  readonly step?: number;
  readonly decimals?: number;
  readonly unit?: string;
  /** Whether the value matters with these others. */
  isShown?(values: ShapeReader): boolean;
}

/** A tool that makes one object or several from numbers. */
export interface GeneratorDeclaration {
  readonly settings: readonly PrimitiveSetting[];
  readonly rows: readonly RowLook[];
  /** Where the dictionary has the labels and hints of the rows; "generators" when absent. */
  readonly texts?: string;
  /** What is dragged into the scene, where that is not the usual one. */
  readonly sample?: PrimitiveParameters;
  build(values: ShapeReader, turn: Turn): Promise<readonly Piece[]>;
  /** The key of the warning when these values make nothing that can be kept. */
  findFault?(values: ShapeReader): string | undefined;
  /** The key of the warning when nothing is shown that could be added. */
  readonly emptyWarning?: string;
  /** Values that others rule out, and what they become instead. */
  limit?(values: ShapeReader): Readonly<Record<string, number>>;
  /** The pieces stand in a place of their own, and can't be turned. */
  isFixed?(values: ShapeReader): boolean;
  /** They can't be moved either. */
  isPlaced?(values: ShapeReader): boolean;
}
