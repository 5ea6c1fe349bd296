import type { SettingValue } from '../settings/expression';
import { dag, definitionTables } from '../settings/settingDefinitions';
import { EvaluatorSettingType, noOverrides, SettingsEvaluator } from '../settings/settingsEvaluator';
import { KeyObservable } from '../state/observables';
import type { SettingsContainerData } from './profileData';

export type Flags = Record<string, boolean | undefined>;

const { Value, Min, Max, Enabled } = EvaluatorSettingType;

/** What the setting rows read and write: layers of given settings, evaluated over the definitions. */
export abstract class SettingDataSource {
  protected readonly settings = new SettingsEvaluator(noOverrides(), definitionTables);
  readonly values = this.settings.values.values;
  readonly min = this.settings.values.min;
  readonly max = this.settings.values.max;
  readonly applicable = this.settings.values.enabled;
  /** A layer gives it, and not the definitions. */
  readonly manualValues: Flags = {};
  readonly manualMin: Flags = {};
  readonly manualMax: Flags = {};
  /** The value is the source's own, and can be taken back. */
  readonly overriddenValues: Flags = {};
  readonly locked: Flags = {};
  readonly onChange = new KeyObservable();

  constructor() {
    this.settings.delegate = { updated: (id) => this.onChange.notify(id) };
  }

  /** The layers, the highest first. */
  abstract getAllProfiles(): SettingsContainerData[];
  abstract setValue(id: string, value: SettingValue): void;
  abstract deleteValue(id: string): void;

  /** The settings of which some layer, or one of the further maps, says something. */
  protected givenIds(...further: object[]): string[] {
    const maps = [
      ...this.getAllProfiles().flatMap(({ values, min, max, locked }) => [values, min, max, locked]),
      ...further,
    ];
    return dag.filter((id) => maps.some((map) => Object.hasOwn(map, id)));
  }

  protected isLockedByLayer(id: string): boolean {
    return this.getAllProfiles().some(({ locked }) => locked[id]);
  }

  /** `topmost` lies above all layers. */
  protected applyValue(id: string, topmost?: SettingValue): void {
    const ofLayer = this.#ofFirstLayer('values', id);
    this.manualValues[id] = ofLayer !== undefined;
    this.#give(id, Value, topmost ?? ofLayer);
  }

  protected applyBounds(id: string): void {
    const [min, max] = [this.#ofFirstLayer('min', id), this.#ofFirstLayer('max', id)];
    this.manualMin[id] = min !== undefined;
    this.manualMax[id] = max !== undefined;
    this.#give(id, Min, min);
    this.#give(id, Max, max);
  }

  protected applyLock(id: string): void {
    this.#give(id, Enabled, this.isLockedByLayer(id) ? false : undefined);
  }

  #ofFirstLayer(map: 'values' | 'min' | 'max', id: string): SettingValue | null | undefined {
    return this.getAllProfiles().find((layer) => Object.hasOwn(layer[map], id))?.[map][id];
  }

  #give(id: string, type: EvaluatorSettingType, given: SettingValue | null | undefined): void {
    if (given === undefined) this.settings.deleteValue(id, type);
    else this.settings.setValue(id, type, given);
  }
}
