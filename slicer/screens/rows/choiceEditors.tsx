import { CheckBox, Icon, Picker, Tabs } from '../controls/basics';
import { Tip } from '../controls/tip';
import { Caption, Covered, type EditorProps } from './editorParts';

export function BooleanSetting({ beforeChange, ...props }: EditorProps & { beforeChange?(): void }) {
  const { id, dataSource, disabled, settingDescription } = props;
  const undo = () => {
    beforeChange?.();
    dataSource.deleteValue(id);
  };
  const toggle = (isChecked: boolean) => {
    beforeChange?.();
    dataSource.setValue(id, isChecked);
  };
  return (
    <div className="setting-line">
      <Caption {...props} hasCaret={false} onUndo={undo} />
      <Tip className="setting-check" text={props.whyDisabled}>
        <Covered disabled={disabled}>
          <CheckBox
            aria-label={settingDescription.label}
            disabled={disabled}
            checked={Boolean(dataSource.values[id])}
            onChange={toggle}
          />
        </Covered>
      </Tip>
    </div>
  );
}

/** Its children follow it again whenever it is switched, so it stays usable when they all have own values. */
export function BooleanSettingWithChildren(props: EditorProps) {
  const { id, dataSource, settingDescription } = props;
  const resetChildren = () => {
    for (const child of settingDescription.children ?? []) dataSource.deleteValue(child);
  };
  const disabled = Boolean(dataSource.locked[id]) || !dataSource.applicable[id];
  return <BooleanSetting {...props} disabled={disabled} beforeChange={resetChildren} />;
}

export function EnumSetting(props: EditorProps) {
  const { id, dataSource, disabled, settingDescription } = props;
  const entries = settingDescription.options?.map(({ id, value }) => ({ id, name: value })) ?? [];
  return (
    <Tip className="setting-line wide" text={props.whyDisabled}>
      <Caption {...props} />
      <Covered disabled={disabled}>
        <Picker
          aria-label={settingDescription.label}
          entries={entries}
          disabled={disabled}
          value={String(dataSource.values[id])}
          onChange={(option) => dataSource.setValue(id, option)}
        />
      </Covered>
    </Tip>
  );
}

const MOST_ROWS = 8;

export function StrSetting(props: EditorProps) {
  const { id, dataSource, disabled, settingDescription } = props;
  const text = String(dataSource.values[id]);
  return (
    <div className="setting-block">
      <Caption {...props} />
      <Tip text={props.whyDisabled}>
        <Covered disabled={disabled}>
          <textarea
            className="crv-form-control"
            aria-label={settingDescription.label}
            rows={Math.min(MOST_ROWS, text.split('\n').length + 1)}
            spellCheck={false}
            disabled={disabled}
            value={text}
            onChange={({ target }) => dataSource.setValue(id, target.value)}
          />
        </Covered>
      </Tip>
    </div>
  );
}

const ADHESION_TILES = ['None', 'Skirt', 'Brim', 'Raft'].map((name) => {
  const value = name.toLowerCase();
  const face = (
    <>
      <Icon name={`adhesion_${value}`} />
      {name}
    </>
  );
  return [value, face] as const;
});

export function AdhesionSetting(props: EditorProps) {
  const { id, dataSource, disabled } = props;
  return (
    <div className="setting-block">
      <Caption {...props} />
      <Tip text={props.whyDisabled}>
        <Covered disabled={disabled}>
          <Tabs
            className="tiles"
            tabs={ADHESION_TILES}
            disabled={disabled}
            current={String(dataSource.values[id])}
            onChoose={(value) => dataSource.setValue(id, value)}
          />
        </Covered>
      </Tip>
    </div>
  );
}
