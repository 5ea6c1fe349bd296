import { useState } from 'react';
import type { ProfileInstance } from '../profiles/profileInstance';
import { FIRST_PROFILE_NAME } from '../profiles/userProfilesStorage';
import { Material, MESH_FIXES, Support } from '../settings/settingLists';
import { inBuildFolder } from '../state/page';
import { Icon, IconButton, LinkButton, Tabs } from './controls/basics';
import { Adhesion, Quality, SettingPage } from './settingPages';

export enum LeftPanelState {
  Quality,
  Material,
  Support,
  Adhesion,
  MeshFixes,
}

const CATEGORIES = [
  [LeftPanelState.Quality, 'Quality'],
  [LeftPanelState.Material, 'Material'],
  [LeftPanelState.Support, 'Support'],
  [LeftPanelState.Adhesion, 'Adhesion'],
  [LeftPanelState.MeshFixes, 'Mesh Fixes'],
] as const;

const focusAtOnce = (field: HTMLInputElement | null) => field?.select();

function NameField({ name, onCommit, onCancel }: { name: string; onCommit(name: string): void; onCancel(): void }) {
  const [typed, setTyped] = useState(name);
  return (
    <div className="profile-row">
      <input
        ref={focusAtOnce}
        className="crv-form-control"
        aria-label="Profile name"
        value={typed}
        onChange={({ target }) => setTyped(target.value)}
        onKeyDown={({ key }) => {
          if (key === 'Enter') onCommit(typed);
          else if (key === 'Escape') onCancel();
        }}
      />
      <button type="button" className="small-button" onClick={() => onCommit(typed)}>
        <img src={inBuildFolder('assets/icons/checkmark.svg')} alt="Submit" />
      </button>
      <IconButton icon="close" label="Cancel" onClick={onCancel} />
    </div>
  );
}

function UserProfileRows({ profile }: { profile: ProfileInstance }) {
  const [naming, setNaming] = useState<'add' | 'rename'>();
  const { name, implicit } = profile.userProfile;
  const proposal = implicit ? FIRST_PROFILE_NAME : `Copy of ${name}`;
  const commit = (typed: string) => {
    if (naming === 'add') profile.addUserProfile(typed);
    else profile.updateUserProfile(typed);
    setNaming(undefined);
  };
  return (
    <div className="panel-section">
      <LinkButton className="create-profile" onClick={() => setNaming('add')}>
        <Icon name="plus" /> Create profile
      </LinkButton>
      {naming && (
        <NameField
          key={naming}
          name={naming === 'add' ? proposal : name}
          onCommit={commit}
          onCancel={() => setNaming(undefined)}
        />
      )}
      {!naming && !implicit && (
        <div className="profile-row">
          <button type="button" className="profile-name" title="Rename" onClick={() => setNaming('rename')}>
            {name}
          </button>
          <IconButton icon="close" label="Delete profile" onClick={() => profile.deleteUserProfile()} />
        </div>
      )}
    </div>
  );
}

function CategoryPage({ category, dataSource }: { category: LeftPanelState; dataSource: ProfileInstance }) {
  if (category === LeftPanelState.Quality) return <Quality dataSource={dataSource} />;
  if (category === LeftPanelState.Adhesion) return <Adhesion dataSource={dataSource} />;
  const lists = {
    [LeftPanelState.Material]: Material,
    [LeftPanelState.Support]: Support,
    [LeftPanelState.MeshFixes]: { basic: MESH_FIXES, advanced: [] },
  };
  return <SettingPage lists={lists[category]} dataSource={dataSource} />;
}

interface LeftPanelProps {
  profile: ProfileInstance;
  category: LeftPanelState;
  /** Nothing closes the panel. */
  onCategory(category: LeftPanelState | undefined): void;
}

/** The user's profiles and all settings. */
export function LeftPanel({ profile, category, onCategory }: LeftPanelProps) {
  const chosen = [...profile.getAllProfiles(), profile.userProfile].map((layer) => ('id' in layer ? layer.id : ''));
  return (
    <aside className="side-panel left" aria-label="Settings">
      <header>
        <b>Settings</b>
        <IconButton icon="close" label="Close settings" onClick={() => onCategory(undefined)} />
      </header>
      {/* Another choice of profiles closes an open name field. */}
      <UserProfileRows key={chosen.join()} profile={profile} />
      <div className="panel-section">
        <Tabs tabs={CATEGORIES} current={category} onChoose={onCategory} />
      </div>
      <div key={category} className="side-panel-content">
        <CategoryPage category={category} dataSource={profile} />
      </div>
    </aside>
  );
}
