import { useEffect, useState } from 'react';
import { findFreeName } from '../../core/freeName';
import { text } from '../../core/texts';
import type { LoadingJob } from '../hdriDownload';
import type { ProfilesStorage } from '../profilesStorage';
import { pick } from '../renderSettings';
import { SettingRow } from './rows';
import { IconButton, SelectBox } from './widgets';

interface ProfilesSectionProps<Values> {
  name: string;
  /** The group in the storage. */
  id: string;
  /** What a profile holds of `values`. */
  keys: readonly (keyof Values)[];
  values: Values;
  setter(content: Partial<Values>): void;
  storage: ProfilesStorage;
  /** What has to succeed before a profile is applied. */
  async?(content: Partial<Values>): LoadingJob;
}

const byUpperCase = (one: string, other: string) => (one.toUpperCase() < other.toUpperCase() ? -1 : 1);

function useNames(storage: ProfilesStorage, group: string): string[] {
  const [names, setNames] = useState(() => storage.list(group));
  useEffect(() => storage.listen(() => setNames(storage.list(group))), [storage, group]);
  return names;
}

/** A job that is dropped, or whose section goes, is aborted. */
function useJob() {
  const [job, setJob] = useState<LoadingJob>();
  useEffect(
    () => () => {
      if (job?.inProgress()) job.abort();
    },
    [job],
  );
  return [job, setJob] as const;
}

function SaveRow({ name, onRename, onSave }: { name: string; onRename(name: string): void; onSave(): void }) {
  const [typed, setTyped] = useState<string>();
  const endEditing = () => {
    const newName = typed?.trim();
    if (newName) onRename(newName);
    setTyped(undefined);
  };
  return (
    <SettingRow name={text('buttons/save')}>
      <div className="render-with-buttons">
        {typed === undefined ? (
          <button type="button" className="editable-text-display" onClick={() => setTyped(name)}>
            {name}
          </button>
        ) : (
          <input
            ref={(input) => input?.focus()}
            className="crv-form-control"
            aria-label={text('render/profiles/name')}
            value={typed}
            onChange={({ target }) => setTyped(target.value)}
            onKeyDown={({ key }) => key === 'Enter' && endEditing()}
            onBlur={endEditing}
          />
        )}
        <IconButton icon="crv-icon-save" name={text('render/profiles/save')} onClick={onSave} />
      </div>
    </SettingRow>
  );
}

export function ProfilesSection<Values extends object>(props: ProfilesSectionProps<Values>) {
  const { id, keys, storage } = props;
  const names = useNames(storage, id);
  const [isOpen, setOpen] = useState(false);
  const [loaded, setLoaded] = useState('');
  const [chosenName, setChosenName] = useState('');
  const [job, setJob] = useJob();
  const saveName = chosenName || findFreeName(text('render/profiles/usualName'), (name) => names.includes(name));

  const select = (name: string) => {
    setLoaded(name);
    setChosenName(name);
  };
  const load = async (name: string) => {
    if (!name) return select('');
    const content = pick(storage.load(id, name) as Values, keys) as Partial<Values>;
    const started = props.async?.(content);
    setJob(started);
    try {
      await started?.when();
    } catch {
      return;
    } finally {
      setJob(undefined);
    }
    select(name);
    props.setter(content);
  };
  const save = () => select(storage.store(id, loaded, saveName, pick(props.values, keys)));
  const remove = () => {
    storage.remove(id, loaded);
    select('');
  };
  const options = [
    { value: '', name: text('render/profiles/none') },
    ...names.toSorted(byUpperCase).map((name) => ({ value: name, name })),
  ];

  return (
    <div>
      <button
        type="button"
        className="section-title render-heading"
        aria-expanded={isOpen}
        onClick={() => setOpen(!isOpen)}
      >
        <i className="crv-icon-chevron-right" />
        {props.name}
      </button>
      {isOpen && (
        <div className="render-profile-rows">
          <div className={job ? 'render-covered' : ''}>
            <SettingRow name={text('render/profiles/load')}>
              <div className="render-with-buttons">
                <SelectBox name={text('render/profiles/load')} value={loaded} options={options} onChange={load} />
                {names.includes(loaded) && (
                  <IconButton icon="crv-icon-menu-delete" name={text('render/profiles/delete')} onClick={remove} />
                )}
              </div>
            </SettingRow>
            <SaveRow name={saveName} onRename={setChosenName} onSave={save} />
          </div>
          {job && (
            <div className="render-job">
              {text('render/loading')}
              <button type="button" className="btn" onClick={() => setJob(undefined)}>
                {text('buttons/cancel')}
              </button>
            </div>
          )}
        </div>
      )}
    </div>
  );
}
