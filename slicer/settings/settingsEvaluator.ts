import type { DefinitionTables } from './definitionTables';
import { evaluate, type SettingValue } from './expression';

export enum EvaluatorSettingType {
  Value,
  Min,
  Max,
  Enabled,
}

/** The four properties by setting id. As given values, a key that is present overrides the expression. */
export interface SettingOverrides {
  values: Record<string, SettingValue>;
  min: Record<string, number | null>;
  max: Record<string, number | null>;
  enabled: Record<string, boolean>;
}

type Property = SettingValue | null;

const MAPS = ['values', 'min', 'max', 'enabled'] as const;
const EXPRESSIONS = ['value', 'min', 'max', 'enabled'] as const;
const { Value, Min, Max, Enabled } = EvaluatorSettingType;

const mapOf = (maps: SettingOverrides, type: EvaluatorSettingType): Record<string, Property> => maps[MAPS[type]];

export const noOverrides = (): SettingOverrides => ({ values: {}, min: {}, max: {}, enabled: {} });

/** Keeps value, bounds and state of every setting consistent with the given values. */
export class SettingsEvaluator {
  readonly values = noOverrides();
  /** Is told in the middle of a propagation: settings further down may still hold their old results. */
  delegate: { updated(id: string, type: EvaluatorSettingType): void } | undefined;
  readonly #given: SettingOverrides;
  readonly #tables: DefinitionTables;

  /** Keeps the given maps and changes them in place. */
  constructor(given: SettingOverrides, tables: DefinitionTables) {
    this.#given = given;
    this.#tables = tables;
    for (const type of [Value, Min, Max, Enabled]) {
      for (const id of tables.dag) mapOf(this.values, type)[id] = this.evaluateValue(id, type);
    }
  }

  evaluateValue(id: string, type: EvaluatorSettingType): Property {
    const given = mapOf(this.#given, type);
    if (Object.hasOwn(given, id)) return given[id];
    const expression = this.#tables.settingDefinitions[id][EXPRESSIONS[type]];
    if (!expression) return type === Enabled ? true : null;
    const result = evaluate(expression, this.values.values);
    return type === Enabled ? Boolean(result) : result;
  }

  update(id: string, type: EvaluatorSettingType): void {
    const result = this.evaluateValue(id, type);
    const stored = mapOf(this.values, type);
    if (result === stored[id]) return;
    stored[id] = result;
    this.delegate?.updated(id, type);
    const readers = this.#tables.deps[id];
    if (type !== Value || !readers) return;
    for (const readerType of [Value, Min, Max, Enabled]) {
      for (const reader of readers[EXPRESSIONS[readerType]] ?? []) this.update(reader, readerType);
    }
  }

  setValue(id: string, type: EvaluatorSettingType, value: Property): void {
    mapOf(this.#given, type)[id] = value;
    this.update(id, type);
  }

  deleteValue(id: string, type: EvaluatorSettingType): void {
    delete mapOf(this.#given, type)[id];
    this.update(id, type);
  }

  getAllSettingsAsStrings(): Record<string, string> {
    return Object.fromEntries(this.#tables.dag.map((id) => [id, String(this.values.values[id])]));
  }
}
