import { UserProfilesStorage } from './userProfilesStorage';

/** The page's one storage, shared by the profile editor and every slicer instance. */
export const userProfiles = new UserProfilesStorage();
