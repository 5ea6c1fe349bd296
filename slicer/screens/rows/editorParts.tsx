import { type ComponentProps, type ReactNode, type SyntheticEvent, useState } from 'react';
import type { SettingDataSource } from '../../profiles/settingDataSource';
import type { SettingDefinition } from '../../settings/definitionTables';
import { Caret, Icon, IconButton } from '../controls/basics';
import { Tip } from '../controls/tip';

export interface EditorProps {
  id: string;
  settingDescription: SettingDefinition;
  dataSource: SettingDataSource;
  disabled: boolean;
  whyDisabled: string | null;
  precision: number;
  showChildren: boolean;
  toggleChildren(): void;
}

export const labelWithUnit = ({ label, unit }: SettingDefinition) => (unit ? `${label}, ${unit}` : label);

interface CaptionProps extends EditorProps {
  text?: string;
  hasCaret?: boolean;
  onUndo?(): void;
}

export function Caption({ id, settingDescription, dataSource, text, hasCaret = true, onUndo, ...row }: CaptionProps) {
  const { label, description, children } = settingDescription;
  return (
    <div className="setting-caption">
      {children ? (
        <button type="button" className="setting-label" aria-expanded={row.showChildren} onClick={row.toggleChildren}>
          {text ?? label}
          {hasCaret && <Caret isOpen={row.showChildren} />}
        </button>
      ) : (
        <span className="setting-label">{text ?? label}</span>
      )}
      <Tip className="setting-info" text={description}>
        <Icon name="info" />
      </Tip>
      {dataSource.overriddenValues[id] && (
        <IconButton icon="undo" label={`Reset ${label}`} onClick={onUndo ?? (() => dataSource.deleteValue(id))} />
      )}
    </div>
  );
}

/** A disabled control swallows the pointer: a cover over it lets the tip tell why it is disabled. */
export function Covered({ disabled, children }: { disabled: boolean; children: ReactNode }) {
  return (
    <div className="setting-control">
      {children}
      {disabled && <div className="setting-cover" />}
    </div>
  );
}

type FieldProps = Omit<ComponentProps<'input'>, 'value'> & {
  value: string;
  onType(text: string): void;
  /** By Enter, or by leaving the field. */
  onEnd?(text: string): void;
};

/** Shows what the user types until Enter or until the focus leaves, and the stored value otherwise. */
export function TypingField({ value, onType, onEnd, ...rest }: FieldProps) {
  const [typed, setTyped] = useState<string>();
  const end = ({ currentTarget }: SyntheticEvent<HTMLInputElement>) => {
    onEnd?.(currentTarget.value);
    setTyped(undefined);
  };
  return (
    <input
      className="crv-form-control"
      inputMode="decimal"
      {...rest}
      value={typed ?? value}
      onFocus={() => setTyped(value)}
      onBlur={end}
      onKeyDown={(event) => event.key === 'Enter' && end(event)}
      onChange={({ target }) => {
        setTyped(target.value);
        onType(target.value);
      }}
    />
  );
}
