import type { SettingsContainerEditor } from '../../profiles/settingsContainerEditor';
import type { SettingDefinition } from '../../settings/definitionTables';
import { classes, IconButton, LinkButton, Sign } from '../controls/basics';
import { TypingField } from './editorParts';
import { FLOAT } from './numberTexts';

interface MinMaxProps {
  id: string;
  dataSource: SettingsContainerEditor;
  settingDescription: SettingDefinition;
  precision: number;
}

const CAPTIONS = { Min: 'Minimum', Max: 'Maximum' };

function Bound({ side, id, dataSource, precision }: MinMaxProps & { side: 'Min' | 'Max' }) {
  const bound = (side === 'Min' ? dataSource.min : dataSource.max)[id];
  const enter = (text: string) => {
    const number = text === '' ? null : FLOAT.parseNumber(text);
    if (number !== undefined) dataSource[`set${side}`](id, number);
  };
  const keep = () => {
    const isOwn = dataSource[`overridden${side}`][id];
    return () => (isOwn ? dataSource[`set${side}`](id, bound) : dataSource[`delete${side}`](id));
  };
  return (
    <div className="bound">
      {CAPTIONS[side]}
      <TypingField
        aria-label={CAPTIONS[side]}
        value={bound === null ? '' : FLOAT.toText(bound, precision, dataSource[`manual${side}`][id])}
        onType={enter}
        keep={keep}
        mayBeEmpty
      />
      {dataSource[`overridden${side}`][id] && (
        <IconButton icon="undo" label={`Reset ${CAPTIONS[side]}`} onClick={() => dataSource[`delete${side}`](id)} />
      )}
    </div>
  );
}

/** The edited profile's own bounds and lock for one setting. */
export function MinMax(props: MinMaxProps) {
  const { id, dataSource, settingDescription } = props;
  const [min, max] = [dataSource.min[id], dataSource.max[id]];
  const isLocked = dataSource.locked[id];
  return (
    <div className={classes('min-max', min !== null && max !== null && min > max && 'out-of-range')}>
      {['int', 'float'].includes(settingDescription.type) && (
        <>
          <Bound {...props} side="Min" />
          <Bound {...props} side="Max" />
        </>
      )}
      <div className="lock">
        <Sign sign={isLocked ? '🔒' : '🔓'} />{' '}
        <LinkButton onClick={() => (isLocked ? dataSource.unlock(id) : dataSource.lock(id))}>
          {isLocked ? 'Unlock' : 'Lock'}
        </LinkButton>
      </div>
    </div>
  );
}
