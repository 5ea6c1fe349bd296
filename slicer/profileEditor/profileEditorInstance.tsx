import { useState } from 'react';
import { builtInMaterialProfiles, builtInQualityProfiles } from '../profiles/builtInProfiles';
import type { PrinterProfileData } from '../profiles/profileData';
import { SettingsContainerEditor } from '../profiles/settingsContainerEditor';
import { Tabs } from '../screens/controls/basics';
import { MATERIAL_PROFILE_IDS, QUALITY_PROFILE_IDS, VARIANCE_PROFILE_IDS } from '../settings/settingLists';
import { Pages } from '../state/states';
import { DefaultValues } from './defaultValues';
import { isSame } from './subProfiles';
import { SubProfilesView } from './subProfilesView';

const TABS = [
  [Pages.DefaultValues, 'Default Values'],
  [Pages.QualityProfiles, 'Quality Profiles'],
  [Pages.MaterialProfiles, 'Material Profiles'],
  [Pages.VarianceProfiles, 'Printer Variance Profiles'],
] as const;

/** The profile holds the list only while it differs from the built-in one. */
function editedList(profileData: PrinterProfileData, kind: 'quality' | 'material') {
  const builtIn = kind === 'quality' ? builtInQualityProfiles : builtInMaterialProfiles;
  const subProfilesData = profileData[kind] ?? builtIn();
  const subProfilesDataChanged = () => {
    if (isSame(subProfilesData, builtIn())) delete profileData[kind];
    else profileData[kind] = subProfilesData;
  };
  return { subProfilesData, subProfilesDataChanged };
}

/** Edits the profile in place. */
export function ProfileEditorInstance({ profileData }: { profileData: PrinterProfileData }) {
  const [tab, setTab] = useState(Pages.DefaultValues);
  const [defaultValuesEditor] = useState(() => new SettingsContainerEditor(profileData.defaultValues));
  const [tables] = useState(() => ({
    [Pages.QualityProfiles]: { ids: QUALITY_PROFILE_IDS, ...editedList(profileData, 'quality') },
    [Pages.MaterialProfiles]: { ids: MATERIAL_PROFILE_IDS, ...editedList(profileData, 'material') },
    [Pages.VarianceProfiles]: { ids: VARIANCE_PROFILE_IDS, subProfilesData: profileData.variance },
  }));
  return (
    <>
      <div className="profile-head">
        <label className="inline-form">
          {'Profile Name '}
          <input
            className="crv-form-control"
            defaultValue={profileData.name}
            onChange={({ target }) => Object.assign(profileData, { name: target.value })}
          />
        </label>
        <Tabs tabs={TABS} current={tab} onChoose={setTab} />
      </div>
      <div key={tab} className="profile-body">
        {tab === Pages.DefaultValues ? (
          <DefaultValues dataSourceEditor={defaultValuesEditor} />
        ) : (
          <SubProfilesView {...tables[tab]} parentSettingsContainer={defaultValuesEditor} />
        )}
      </div>
    </>
  );
}
