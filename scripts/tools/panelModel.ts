/** A tool parameter as its panel binds to it. */
export interface PanelField {
  disabledByTutorial: boolean;
  value: unknown;
  /** The value in the user's unit. */
  unitsValue: unknown;
  gridSize: number;
  gridSizeMax: number;
  gridSizeMaxRound: number;
  gridSizeMin: number;
  gridSizeMinRound: number;
  min: number;
  max: number;
  limits: { min: number; max: number };
  rangeLimits?: { min: number; max: number };
  options?: unknown[];
  hidden: boolean;
  defaultValue?: unknown;
  setValue(value: unknown): void;
  /** The panel's field has changed. */
  valueChanged(): void;
  /** The user has finished changing the panel's field. */
  finalValueChanged(): void;
  applyDelta(delta: number, apply?: boolean): void;
  updateWithRangeAndLimits(min: number, max: number, defaultValue?: unknown): void;
}

export interface ToolParametersUIModel {
  parameters: Record<string, PanelField>;
}
