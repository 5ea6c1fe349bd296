import type { Range } from './parameter';
import type { ToolParameter } from './toolParameter';

/** Validation warnings are for whoever develops a tool. */
let isLogging = false;

export function setValidationLogging(enabled: boolean): void {
  isLogging = enabled;
}

export const isValidationLogged = (): boolean => isLogging;

function warn(message: string): void {
  if (isLogging) globalThis.reportAppWarning(message);
}

function atLeast(value: number, bound: number): number {
  if (!(value < bound)) return value;
  warn(`Value ${value} beyond min constraint, min value ${bound} is used`);
  return bound;
}

function withinGrid(parameter: ToolParameter, value: number): number {
  const gridBound = parameter.gridSize * parameter.gridSizeFactor;
  const upper = parameter.hasMax ? Math.max(gridBound, parameter.max) : gridBound;
  if (value > upper) {
    warn(`Value ${value} beyond gridSize constraint, gridSize value ${upper} is used`);
    return upper;
  }
  if (parameter.useGridSizeAsMin) return atLeast(value, parameter.gridSize * parameter.gridSizeMinFactor);
  return atLeast(value, parameter.hasMin ? parameter.min : parameter.gridMin);
}

/** A number is kept within its bounds; what is no finite number leaves the value as it is. */
export const numberValidator = (parameter: ToolParameter) => (given: unknown) => {
  const value = Number(given);
  if (!Number.isFinite(value))
    return Number.isNaN(Number(parameter._value)) ? parameter.defaultValue : parameter._value;
  if (parameter.useGridSizeAsMax) return withinGrid(parameter, value);
  if (parameter.hasMax && value > parameter.max) {
    warn(`Value ${value} beyond max constraint, max value ${parameter.max} is used`);
    return parameter.max;
  }
  return parameter.hasMin ? atLeast(value, parameter.min) : value;
};

function endsOf(value: unknown): Partial<Record<keyof Range, unknown>> | undefined {
  if (typeof value === 'number') return { low: value, high: value };
  if (typeof value === 'string') {
    const [low, high = low] = value.split(/[;,]+/);
    return { low, high };
  }
  return typeof value === 'object' && value !== null ? value : undefined;
}

export const rangeValidator = (parameter: ToolParameter) => (value: unknown) => {
  const defaults = parameter.defaultValue as Range;
  const ends = endsOf(value);
  if (!ends) return { ...defaults };
  const clamp = (end: unknown, fallback: number) => {
    const read = typeof end === 'string' ? Number.parseFloat(end) : Number(end ?? Number.NaN);
    const number = Number.isNaN(read) ? fallback : read;
    if (parameter.hasMin && number < parameter.min) return parameter.min;
    return parameter.hasMax && number > parameter.max ? parameter.max : number;
  };
  return { low: clamp(ends.low, defaults.low), high: clamp(ends.high, defaults.high) };
};

export const optionValidator = (parameter: ToolParameter) => (value: unknown) => {
  if (!parameter.hasOptions || parameter.options.includes(value)) return value;
  warn(`Used default value ${parameter.defaultValue} insted of unknown option ${value}`);
  return parameter.defaultValue;
};

export const stringValidator = (parameter: ToolParameter) => (value: unknown) => {
  const text = String(value);
  if (text.length < parameter.min) return parameter.defaultValue;
  return parameter.hasMax ? text.slice(0, parameter.max) : text;
};
