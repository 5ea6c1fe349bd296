export type ParameterKind = 'number' | 'range' | 'choice' | 'boolean' | 'flags' | 'string';

export interface Range {
  low: number;
  high: number;
}

export type Flags = Record<string, boolean>;

/** One setting of a tool; whatever is assigned to it is validated. */
export interface Parameter {
  readonly type: ParameterKind;
  defaultValue: unknown;
  validate: (value: unknown) => unknown;
  refreshValidator: () => void;
  hasMin: boolean;
  min: number;
  staticMin: number;
  hasMax: boolean;
  max: number;
  staticMax: number;
  gridSize: number;
  gridSizeFactor: number;
  gridSizeMinFactor: number;
  gridMin: number;
  useGridSizeAsMax: boolean;
  useGridSizeAsMin: boolean;
  useDefaultValues: boolean;
  hasOptions: boolean;
  options: unknown[];
  hidden: boolean;
  /** A length, shown in the user's unit. */
  isUnit?: boolean;
  value: unknown;
  getValue(): unknown;
  valueOf(): unknown;
  setValue(value: unknown, flag?: unknown): void;
  markAsHidden(): this;
  markAsVisible(): this;
  setHidden(hidden: boolean | { state?: unknown }): void;
}

export interface RangeParameter extends Parameter {
  setRangeAndLimits(low: number, high: number, min: number, max: number): void;
}

export interface FlagsParameter extends Parameter {
  isFlagSet(name: string): boolean;
  isFlagNotSet(name: string): boolean;
  updateFlag(name: string, value: unknown): void;
  setFlagsByList(names: readonly string[]): void;
}
