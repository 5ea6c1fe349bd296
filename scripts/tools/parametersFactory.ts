import type { Flags, FlagsParameter, Parameter, RangeParameter } from './parameter';

/** Makes the typed settings of tools. An empty text as a bound means none. */
export interface ParametersFactory {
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

declare module '../core/services' {
  interface ServiceMap {
    parametersFactory: ParametersFactory;
  }
}
