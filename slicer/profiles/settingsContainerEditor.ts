/*
 * Lets one settings layer be edited while its effect stays visible, evaluated over the layers of
 * its parents. Each edit writes into the given data object, then runs `updateValue` on this editor
 * and, through `children`, on those that lie over it, and at last tells the `delegate`. A child
 * has to be registered with `addChild` to follow its parent; passing the parent to the constructor
 * only lets it read the parent's layers.
 */
import type { SettingValue } from '../settings/expression';
import type { SettingsContainerData } from './profileData';
import { type Flags, SettingDataSource } from './settingDataSource';

/** Edits one layer of a printer profile in place, over the printer's own layer where it has a parent. */
export class SettingsContainerEditor<
  Data extends SettingsContainerData = SettingsContainerData,
> extends SettingDataSource {
  readonly overriddenMin: Flags = {};
  readonly overriddenMax: Flags = {};
  readonly children = new Set<SettingsContainerEditor>();
  delegate: { settingsContainerDataUpdated(): void } | undefined;

  constructor(
    readonly settingsContainerData: Data,
    readonly parentSettingsContainerEditor?: SettingsContainerEditor,
  ) {
    super();
    // Settings that no layer mentions stand at their definitions already.
    for (const id of this.givenIds()) this.updateValue(id);
  }

  getAllProfiles(): SettingsContainerData[] {
    // The own layer comes first, so its values and bounds win over those of the parent.
    return [this.settingsContainerData, ...(this.parentSettingsContainerEditor?.getAllProfiles() ?? [])];
  }

  addChild(editor: SettingsContainerEditor): void {
    this.children.add(editor);
  }

  removeChild(editor: SettingsContainerEditor): void {
    this.children.delete(editor);
  }

  setValue(id: string, value: SettingValue): void {
    this.settingsContainerData.values[id] = value;
    this.#edited(id);
  }

  deleteValue(id: string): void {
    this.#delete('values', id);
  }

  /** Null states that there is no such bound. */
  setMin(id: string, bound: number | null): void {
    this.settingsContainerData.min[id] = bound;
    this.#edited(id);
  }

  deleteMin(id: string): void {
    this.#delete('min', id);
  }

  setMax(id: string, bound: number | null): void {
    this.settingsContainerData.max[id] = bound;
    this.#edited(id);
  }

  deleteMax(id: string): void {
    this.#delete('max', id);
  }

  lock(id: string): void {
    this.settingsContainerData.locked[id] = true;
    this.#edited(id);
  }

  unlock(id: string): void {
    this.#delete('locked', id);
  }

  /** Makes the given settings exactly those of `values`; bounds and locks stay. */
  copyValues(ids: readonly string[], values: Readonly<Record<string, SettingValue>>): void {
    for (const id of ids) {
      // With ids for height and speed but a value for the height alone, the height is written and
      // an own speed is removed, so that the parent's shows again.
      if (Object.hasOwn(values, id)) this.setValue(id, values[id]);
      else this.deleteValue(id);
    }
  }

  updateValue(id: string): void {
    const { values, min, max, locked } = this.settingsContainerData;
    // The presence of the key decides, not its value: a bound of null or a value of 0 or false is
    // the layer's own.
    this.overriddenValues[id] = Object.hasOwn(values, id);
    this.overriddenMin[id] = Object.hasOwn(min, id);
    this.overriddenMax[id] = Object.hasOwn(max, id);
    this.locked[id] = Object.hasOwn(locked, id);
    this.applyValue(id);
    this.applyBounds(id);
    this.applyLock(id);
    this.onChange.notify(id);
    // A child may take this setting from here, so it is evaluated again after its parent; a value
    // of its own still wins.
    for (const child of this.children) child.updateValue(id);
  }

  /**
   * The key itself goes, since a key left with undefined would still count as given.
   */
  #delete(map: keyof SettingsContainerData, id: string): void {
    delete this.settingsContainerData[map][id];
    this.#edited(id);
  }

  #edited(id: string): void {
    this.updateValue(id);
    // Called once per edit, on the edited editor alone; children are updated without a call to
    // their delegates.
    this.delegate?.settingsContainerDataUpdated();
  }
}
