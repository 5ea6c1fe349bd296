import { useState } from 'react';
import type { SettingsContainerEditor } from '../profiles/settingsContainerEditor';
import { userProfiles } from '../profiles/userProfiles';
import { Button, Picker } from '../screens/controls/basics';

/** Takes the given settings over from one of the user's named profiles; is absent while there is none. */
export function CopySettings({ ids, editor }: { ids: readonly string[]; editor: SettingsContainerEditor }) {
  const profiles = userProfiles.getAllProfiles();
  const [chosenId, setChosenId] = useState<string>();
  if (profiles.every(({ implicit }) => implicit)) return null;
  const chosen = profiles.find(({ id }) => id === chosenId) ?? profiles[0];
  return (
    <div className="inline-form">
      Copy settings from
      <Picker aria-label="Copy settings from" entries={profiles} value={chosen.id} onChange={setChosenId} />
      <Button onClick={() => editor.copyValues(ids, chosen.values)}>Copy</Button>
    </div>
  );
}
