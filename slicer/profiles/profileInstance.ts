/*
 * Holds the state of a print's settings for one printer: which quality, material and variance
 * profile is chosen, and which user profile is being worked on. The chosen profiles and the
 * printer's defaults form the layers that the base class evaluates, and the user's values are put
 * on top. A change of one setting is stored and then recomputed, while a change of profile
 * reapplies every setting and notifies `onProfilesChange` at the end.
 */
import type { SettingValue } from '../settings/expression';
import { dag } from '../settings/settingDefinitions';
import { Observable } from '../state/observables';
import { randomId } from '../state/page';
import { store } from '../state/stored';
import { builtInMaterialProfiles, builtInQualityProfiles } from './builtInProfiles';
import {
  type PrinterProfileData,
  type SettingsContainerData,
  type SubProfileData,
  SubProfileDataType,
  type UserProfileData,
} from './profileData';
import { SettingDataSource } from './settingDataSource';
import type { UserProfilesStorage } from './userProfilesStorage';

/** By `SubProfileDataType`; all printers share them. */
const CHOICE_KEYS = ['Slicer3.Quality', 'Slicer3.Material', 'Slicer3.Variance'];

/** The settings of one print: the user's values over quality, material, variance and printer. */
export class ProfileInstance extends SettingDataSource {
  readonly qualityProfiles: SubProfileData[];
  readonly materialProfiles: SubProfileData[];
  userProfile: UserProfileData;
  /** Another profile is chosen, or the user's profiles have changed. */
  readonly onProfilesChange = new Observable();
  readonly #storage: UserProfilesStorage;
  readonly #lists: SubProfileData[][];
  readonly #chosen: (SubProfileData | undefined)[];

  constructor(
    readonly profileData: PrinterProfileData,
    storage: UserProfilesStorage,
  ) {
    super();
    this.#storage = storage;
    this.qualityProfiles = profileData.quality ?? builtInQualityProfiles();
    this.materialProfiles = profileData.material ?? builtInMaterialProfiles();
    // Same order as in `SubProfileDataType`, whose numbers index this array, `#chosen` and
    // `CHOICE_KEYS`.
    this.#lists = [this.qualityProfiles, this.materialProfiles, profileData.variance];
    this.#chosen = this.#lists.map((list, type) => {
      const storedId = localStorage.getItem(CHOICE_KEYS[type]);
      // The stored id may be missing from this printer's list, as all printers share the keys.
      // Then the default is taken, and without one the layer stays out.
      return list.find(({ id }) => id === storedId) ?? list.find(({ isDefault }) => isDefault);
    });
    this.userProfile = this.#findUserProfile(storage.getLastProfileId());
    // Nothing has been applied yet, so it is enough to go through the settings that a layer or the
    // user gives. A later change of profile needs the whole `dag`, since a setting may lose its
    // source.
    this.#reapply(this.givenIds(this.userProfile.values));
  }

  get qualityProfile(): SubProfileData | undefined {
    return this.#chosen[SubProfileDataType.Quality];
  }

  get materialProfile(): SubProfileData | undefined {
    return this.#chosen[SubProfileDataType.Material];
  }

  get varianceProfile(): SubProfileData | undefined {
    return this.#chosen[SubProfileDataType.Variance];
  }

  get userProfiles(): readonly UserProfileData[] {
    return this.#storage.getAllProfiles();
  }

  getAllProfiles(): SettingsContainerData[] {
    // Highest first: Nylon's `retraction_amount` of 8 wins over a printer's 1.
    return [...this.#chosen.filter((profile) => profile !== undefined), this.profileData.defaultValues];
  }

  setProfile(id: string, type: SubProfileDataType): void {
    this.#chosen[type] = this.#lists[type].find((profile) => profile.id === id);
    store(CHOICE_KEYS[type], id);
    this.#reapply(dag);
  }

  setUserProfile(id: string): void {
    this.userProfile = this.#findUserProfile(id);
    this.#storage.setLastProfileId(this.userProfile.id);
    this.#reapply(dag);
  }

  /** Names the implicit profile, or goes on with a copy of the named one. */
  addUserProfile(name: string): void {
    if (this.userProfile.implicit) {
      this.#describeUserProfile({ name, implicit: false });
      return;
    }
    // A deep copy, so that later edits do not reach the values of the old profile as well. It has
    // to be in the storage before `setUserProfile` looks it up, or the first profile would be
    // taken instead.
    const copy = { ...structuredClone(this.userProfile), id: randomId(), name };
    this.#storage.addProfile(copy);
    this.setUserProfile(copy.id);
  }

  updateUserProfile(name: string): void {
    this.#describeUserProfile({ name });
  }

  /** The only profile becomes implicit again, and keeps its values. */
  deleteUserProfile(): void {
    const { userProfile, userProfiles } = this;
    if (userProfiles.length === 1) {
      this.#describeUserProfile({ implicit: true });
      return;
    }
    const index = userProfiles.indexOf(userProfile);
    this.#storage.deleteProfile(userProfile.id);
    // Picks from the list as read before the deletion: after the first profile comes the second,
    // after another one the profile before it.
    this.setUserProfile(userProfiles[index === 0 ? 1 : index - 1].id);
  }

  setValue(id: string, value: SettingValue): void {
    // Written even while a layer locks the setting; `updateValue` holds it back until the lock is
    // gone.
    this.userProfile.values[id] = value;
    this.#changedByUser(id);
  }

  deleteValue(id: string): void {
    delete this.userProfile.values[id];
    this.#changedByUser(id);
  }

  updateValue(id: string): void {
    // A lock sets the user's value aside without deleting it, so the highest layer that has a
    // value, or else the definition, decides.
    const isOwn = Object.hasOwn(this.userProfile.values, id) && !this.isLockedByLayer(id);
    this.overriddenValues[id] = isOwn;
    this.applyValue(id, isOwn ? this.userProfile.values[id] : undefined);
  }

  updateMinMax(id: string): void {
    this.applyBounds(id);
  }

  updateEnabled(id: string): void {
    this.locked[id] = this.isLockedByLayer(id);
    this.applyLock(id);
  }

  getAllSettingsAsStrings(): Record<string, string> {
    return this.settings.getAllSettingsAsStrings();
  }

  #findUserProfile(id: string): UserProfileData {
    // Falls back on the first profile, so the list must not be empty.
    return this.userProfiles.find((profile) => profile.id === id) ?? this.userProfiles[0];
  }

  #describeUserProfile(change: Partial<Pick<UserProfileData, 'name' | 'implicit'>>): void {
    this.#storage.updatedMetadata(Object.assign(this.userProfile, change));
    this.onProfilesChange.notify();
  }

  #changedByUser(id: string): void {
    this.#storage.updatedValues(this.userProfile, id);
    this.updateValue(id);
    this.onChange.notify(id);
  }

  #reapply(ids: readonly string[]): void {
    // Joins the five flags into text such as "true,false,false,false,true". Flags not set yet
    // count as false, so turning them from undefined to false reports no change.
    const flagsOf = (id: string) =>
      [this.overriddenValues, this.manualValues, this.manualMin, this.manualMax, this.locked]
        .map((flags) => Boolean(flags[id]))
        .join();
    for (const id of ids) {
      const before = flagsOf(id);
      this.updateValue(id);
      this.updateMinMax(id);
      this.updateEnabled(id);
      // A row also shows where its value comes from, and why it is disabled.
      if (flagsOf(id) !== before) this.onChange.notify(id);
    }
    this.onProfilesChange.notify();
  }
}
