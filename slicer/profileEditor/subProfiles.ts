/*
 * Keeps a list of sub-profiles and a row of editors for it in step. Edits of settings go through a
 * column into its profile object and on to `subProfilesDataChanged`. Adding, renaming, moving,
 * deleting or choosing a default works on the columns, then copies them back into `list` and also
 * notifies `onChange`. The columns are children of the parent editor, so `destructor` has to
 * detach them at the end.
 */
import { layerOf, type SubProfileData } from '../profiles/profileData';
import { SettingsContainerEditor } from '../profiles/settingsContainerEditor';
import { Observable } from '../state/observables';
import { randomId } from '../state/page';

export type Column = SettingsContainerEditor<SubProfileData>;

/** Deep equality of values as JSON has them; the order of keys does not matter. */
export function isSame(a: unknown, b: unknown): boolean {
  // Null has the type "object" too, so it is settled here with the primitives, before
  // `Object.keys` would throw on it.
  if (typeof a !== 'object' || typeof b !== 'object' || !a || !b) return a === b;
  if (Array.isArray(a) !== Array.isArray(b) || Object.keys(a).length !== Object.keys(b).length) return false;
  return Object.entries(a).every(([key, value]) => Object.hasOwn(b, key) && isSame(value, Reflect.get(b, key)));
}

/** Edits one list of sub-profiles in place, with an editor for each. */
export class SubProfiles {
  /** The list has changed, or a name in it. */
  readonly onChange = new Observable();
  readonly columns: Column[];

  constructor(
    readonly list: SubProfileData[],
    readonly parent: SettingsContainerEditor,
    readonly subProfilesDataChanged: () => void,
  ) {
    this.columns = list.map((profile) => this.#open(profile));
  }

  destructor(): void {
    for (const column of this.columns) this.#close(column);
  }

  add(): void {
    const profile = { id: randomId(), name: 'New Custom Profile', isDefault: this.list.length === 0, ...layerOf({}) };
    this.columns.push(this.#open(profile));
    this.#changed();
  }

  rename({ settingsContainerData }: Column, name: string): void {
    settingsContainerData.name = name;
    this.#changed();
  }

  setDefault(chosen: Column): void {
    for (const column of this.columns) column.settingsContainerData.isDefault = column === chosen;
    this.#changed();
  }

  move(column: Column, places: -1 | 1): void {
    const index = this.columns.indexOf(column);
    // Past either end there is no neighbour, so the first column does not move left, nor the last
    // one right.
    if (!this.columns[index + places]) return;
    this.columns.splice(index, 1);
    this.columns.splice(index + places, 0, column);
    this.#changed();
  }

  delete(column: Column): void {
    const index = this.columns.indexOf(column);
    this.columns.splice(index, 1);
    this.#close(column);
    // The column has left `columns` by now, so the default passes to its left neighbour, or for
    // index 0 to the column that has moved up into its place. An emptied list has no heir.
    const heir = this.columns.at(Math.max(0, index - 1));
    if (column.settingsContainerData.isDefault && heir) this.setDefault(heir);
    else this.#changed();
  }

  #open(profile: SubProfileData): Column {
    const column = new SettingsContainerEditor(profile, this.parent);
    column.delegate = { settingsContainerDataUpdated: this.subProfilesDataChanged };
    this.parent.addChild(column);
    return column;
  }

  #close(column: Column): void {
    this.parent.removeChild(column);
    column.delegate = undefined;
  }

  #changed(): void {
    // The array is refilled and not replaced, because the caller that passed it in holds the same
    // one.
    this.list.splice(0, this.list.length, ...this.columns.map(({ settingsContainerData }) => settingsContainerData));
    this.subProfilesDataChanged();
    this.onChange.notify();
  }
}
