import { Box3, Vector3 } from 'three';
import { Services } from '../../core/services';
import { ToolFlagsParameter } from './flagsParameter';
import type { Flags, FlagsParameter, Parameter, RangeParameter } from './parameter';
import {
  isValidationLogged,
  numberValidator,
  optionValidator,
  rangeValidator,
  setValidationLogging,
  stringValidator,
} from './parameterValidators';
import { ToolParameter } from './toolParameter';

/** Makes the typed settings of tools. An empty text as a bound means none. */
export interface ParametersFactory {
  readonly Parameter: typeof ToolParameter;
  createNumberParameter(
    defaultValue: number,
    min?: number | '',
    max?: number | '',
    isUnit?: boolean,
    gridSizeFactor?: number,
    gridSizeMinFactor?: number,
  ): Parameter;
  createRangeParameter(low: number, high: number, min?: number | '', max?: number | ''): RangeParameter;
  /** A length whose bounds follow the selected object. */
  createSizeParameter(defaultValue: number): Parameter;
  createChoiceParameter(defaultValue: unknown, ...options: unknown[]): Parameter;
  createBooleanParameter(defaultValue: boolean, keepDefault?: boolean): Parameter;
  createFlagsParameter(flags: Flags): FlagsParameter;
  createStringParameter(defaultValue: string, minLength?: number, maxLength?: number): Parameter;
  enableValidationLogging(): void;
  disableValidationLogging(): void;
  isValidationLoggingEnabled(): boolean;
}

declare module '../../core/services' {
  interface ServiceMap {
    parametersFactory: ParametersFactory;
  }
}

const extents = new Vector3();
const bounds = new Box3();

/** A pair of numbers whose limits the tool may move. */
class ToolRangeParameter extends ToolParameter implements RangeParameter {
  setRangeAndLimits(low: number, high: number, min: number, max: number): void {
    this.defaultValue = { low, high };
    this.min = this.staticMin = min;
    this.max = this.staticMax = max;
    this.setValue(this.defaultValue);
  }
}

/** Lets the bounds of a length reach from the smallest to the largest side of the one selected object. */
function fitToSelection(parameter: ToolParameter, selected: readonly { geometry: { boundingBox: Box3 | null } }[]) {
  parameter.setBounds(0.001, 100);
  const box = selected.length === 1 ? selected[0]?.geometry.boundingBox : undefined;
  if (box) {
    parameter.setBounds(1, 100);
    const sides = bounds.copy(box).getSize(extents).toArray();
    parameter.setBounds(Math.min(parameter.min, ...sides), Math.max(parameter.max, ...sides));
  }
  const isOutside = (value: unknown) => Number(value) < parameter.min || Number(value) > parameter.max;
  if (isOutside(parameter.defaultValue)) parameter.defaultValue = parameter.min;
  if (isOutside(parameter._value)) parameter._value = parameter.min;
}

Services.addFactory('parametersFactory', [
  'mainService',
  'threejsService',
  (mainService, threejsService) => {
    const create = (type: Parameter['type'], defaultValue: unknown) =>
      new ToolParameter(type, defaultValue, mainService.getGridSize());
    return {
      Parameter: ToolParameter,
      createNumberParameter(defaultValue, min, max, isUnit = false, gridSizeFactor = 0, gridSizeMinFactor = 0) {
        const parameter = create('number', defaultValue).setBounds(min, max);
        const useGridSizeAsMax = !!gridSizeFactor;
        const useGridSizeAsMin = !!gridSizeMinFactor;
        Object.assign(parameter, { isUnit, gridSizeFactor, useGridSizeAsMax, gridSizeMinFactor, useGridSizeAsMin });
        return parameter.validateWith(numberValidator(parameter));
      },
      createRangeParameter(low, high, min, max) {
        const parameter = new ToolRangeParameter('range', { low, high }, mainService.getGridSize());
        return parameter.setBounds(min, max).validateWith(rangeValidator(parameter));
      },
      createSizeParameter(defaultValue) {
        const parameter = create('number', defaultValue).setBounds(0.001, 100);
        parameter.refreshValidator = () => fitToSelection(parameter, threejsService.getSelectedObjects());
        parameter.validateWith(numberValidator(parameter)).refreshValidator();
        return parameter;
      },
      createChoiceParameter(defaultValue, ...options) {
        const parameter = create('choice', defaultValue);
        const [first] = options;
        parameter.options = options.length === 1 && Array.isArray(first) ? first : options;
        parameter.hasOptions = parameter.options.length > 0;
        return parameter.validateWith(optionValidator(parameter));
      },
      createBooleanParameter(defaultValue, keepDefault) {
        const parameter = create('boolean', false);
        Object.assign(parameter, { options: [true, false], hasOptions: true });
        parameter.defaultValue = defaultValue;
        parameter.validateWith(optionValidator(parameter));
        parameter.useDefaultValues = keepDefault === true;
        return parameter;
      },
      createFlagsParameter: (flags) => new ToolFlagsParameter(flags, mainService.getGridSize()),
      createStringParameter(defaultValue, minLength = 0, maxLength = 0) {
        const parameter = create('string', defaultValue);
        parameter.min = minLength;
        parameter.hasMin = minLength !== 0;
        parameter.max = maxLength;
        parameter.hasMax = maxLength !== 0;
        return parameter.validateWith(stringValidator(parameter));
      },
      enableValidationLogging: () => setValidationLogging(true),
      disableValidationLogging: () => setValidationLogging(false),
      isValidationLoggingEnabled: isValidationLogged,
    };
  },
]);
