import { randomId } from '../state/page';
import { readStored, store } from '../state/stored';
import type { UserProfileData } from './profileData';
import { isUserProfileList } from './profileForms';

const PROFILES_KEY = 'Slicer3.UserProfiles';
const LAST_PROFILE_KEY = 'Slicer3.LastUserProfile';

export const FIRST_PROFILE_NAME = 'My profile';

const readProfiles = () => readStored(PROFILES_KEY, isUserProfileList);

/** The user's own values, for all printers. Each change is made to the list as it is stored now, by whatever window. */
export class UserProfilesStorage {
  #profiles = readProfiles() ?? [{ id: randomId(), name: '', values: {}, implicit: true }];
  #lastId = localStorage.getItem(LAST_PROFILE_KEY) ?? this.#profiles[0].id;

  getAllProfiles(): readonly UserProfileData[] {
    return this.#profiles;
  }

  getLastProfileId(): string {
    return this.#lastId;
  }

  setLastProfileId(id: string): void {
    this.#lastId = id;
    this.#save(this.#readAnew());
  }

  addProfile(profile: UserProfileData): void {
    const stored = this.#readAnew();
    this.#profiles = [...this.#profiles, profile];
    this.#save([...stored, profile]);
  }

  deleteProfile(id: string): void {
    const isKept = (profile: UserProfileData) => profile.id !== id;
    this.#profiles = this.#profiles.filter(isKept);
    const stored = this.#readAnew().filter(isKept);
    this.#save(stored.length > 0 ? stored : this.#profiles);
  }

  /** After one value of the profile was set or removed. */
  updatedValues(profile: UserProfileData, settingId: string): void {
    this.#changeStored(profile, ({ values }) => {
      if (Object.hasOwn(profile.values, settingId)) values[settingId] = profile.values[settingId];
      else delete values[settingId];
    });
  }

  /** After the profile got another name, or became named or implicit. */
  updatedMetadata(profile: UserProfileData): void {
    this.#changeStored(profile, (twin) => Object.assign(twin, { name: profile.name, implicit: profile.implicit }));
  }

  #readAnew(): UserProfileData[] {
    return readProfiles() ?? structuredClone(this.#profiles);
  }

  #changeStored(profile: UserProfileData, change: (twin: UserProfileData) => void): void {
    const stored = this.#readAnew();
    let twin = stored.find(({ id }) => id === profile.id);
    // Windows that began with an empty storage have each made up an id for the same first profile.
    if (!twin && (profile.implicit || stored[0].implicit)) {
      twin = stored[0];
      if (this.#lastId === profile.id) this.#lastId = twin.id;
      profile.id = twin.id;
    }
    if (twin) change(twin);
    this.#save(twin ? stored : [...stored, profile]);
  }

  #save(profiles: readonly UserProfileData[]): void {
    const written = profiles.map(({ id, name, values, implicit }) => {
      const mustBeNamed = implicit && profiles.length > 1;
      return { id, name: mustBeNamed ? name || FIRST_PROFILE_NAME : name, values, implicit: implicit && !mustBeNamed };
    });
    store(PROFILES_KEY, JSON.stringify(written));
    store(LAST_PROFILE_KEY, this.#lastId);
  }
}
