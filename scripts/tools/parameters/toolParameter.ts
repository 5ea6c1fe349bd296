import type { Parameter, ParameterKind } from './parameter';

/** One setting of a tool. The factory gives each kind its validator. */
export class ToolParameter implements Parameter {
  readonly type: ParameterKind;
  defaultValue: unknown;
  _value: unknown;
  validate: (value: unknown) => unknown = (value) => value;
  refreshValidator: () => void = () => {};
  hasMin = false;
  min = 0;
  staticMin = 0;
  hasMax = false;
  max = 100;
  staticMax = 0;
  gridSize: number;
  gridSizeFactor = 0;
  gridSizeMinFactor = 0;
  gridMin = 0.1;
  useGridSizeAsMax = false;
  useGridSizeAsMin = false;
  useDefaultValues = false;
  hasOptions = false;
  options: unknown[] = [];
  hidden = false;
  isUnit?: boolean;

  constructor(type: ParameterKind, defaultValue: unknown, gridSize: number) {
    this.type = type;
    this.defaultValue = defaultValue;
    this._value = defaultValue;
    this.gridSize = gridSize;
  }

  get value(): unknown {
    return this.getValue();
  }

  set value(value: unknown) {
    this.setValue(value);
  }

  getValue(): unknown {
    return this._value;
  }

  valueOf(): unknown {
    return this.getValue();
  }

  setValue(value: unknown, _flag?: unknown): void {
    const isAbsent = value === undefined || value === null || (value === '' && this.type !== 'string');
    if (isAbsent) globalThis.reportAppWarning(`Used default value for parameter: ${this.defaultValue}`);
    this._value = this.validate(isAbsent || this.useDefaultValues ? this.defaultValue : value);
  }

  markAsHidden(): this {
    this.hidden = true;
    return this;
  }

  markAsVisible(): this {
    this.hidden = false;
    return this;
  }

  setHidden(hidden: boolean | { state?: unknown }): void {
    this.hidden = hidden === true || (typeof hidden === 'object' && hidden?.state === true);
  }

  /** Bounds as declared; an absent or empty one is none. */
  setBounds(min?: number | '' | null, max?: number | '' | null): this {
    const isGiven = (bound?: number | '' | null): bound is number =>
      bound !== undefined && bound !== null && bound !== '';
    this.hasMin = isGiven(min);
    this.hasMax = isGiven(max);
    if (isGiven(min)) this.min = this.staticMin = min;
    if (isGiven(max)) this.max = this.staticMax = max;
    return this;
  }

  /** Takes the validator, then the validated default as default and value. */
  validateWith(validate: (value: unknown) => unknown): this {
    this.validate = validate;
    this.defaultValue = validate(this.defaultValue);
    this.setValue(this.defaultValue);
    return this;
  }
}
