/*
 * Shows sub-profiles side by side as a table, with a column for each profile and an indented row
 * for each setting and its descendants. `SubProfilesView` builds the `SubProfiles` model, and the
 * table redraws when that model reports a change in the list or a name. Changes of settings do not
 * pass that way: each `Label` watches its own setting in its column's editor. A click on a cell or
 * a head stores what was clicked, and a single popup shows the matching form.
 */
import { memo, useState } from 'react';
import type { SubProfileData } from '../profiles/profileData';
import type { SettingsContainerEditor } from '../profiles/settingsContainerEditor';
import { Button, classes, Icon, LinkButton, Sign } from '../screens/controls/basics';
import { FormPopup, Position } from '../screens/controls/popup';
import { useModel, useObserved } from '../screens/hooks';
import { labelWithUnit } from '../screens/rows/editorParts';
import { FLOAT, getPrecision } from '../screens/rows/numberTexts';
import { SettingsPanel } from '../screens/rows/setting';
import { settingDefinitions } from '../settings/settingDefinitions';
import { CopySettings } from './copySettings';
import { type Column, SubProfiles } from './subProfiles';

const INDENT_CHARACTERS = 2;

/**
 * The setting itself comes first, then its parent and so on up to the root.
 */
function withAncestors(id: string): string[] {
  const { parent } = settingDefinitions[id];
  return [id, ...(parent ? withAncestors(parent) : [])];
}

/**
 * Flattens the tree depth first, so that children follow right after their setting, one level
 * deeper. A setting without children ends the recursion through the empty default of `ids`.
 */
function rowsOf(ids: readonly string[] = [], depth = 0): { id: string; depth: number }[] {
  return ids.flatMap((id) => [{ id, depth }, ...rowsOf(settingDefinitions[id].children, depth + 1)]);
}

function valueText(id: string, { values, manualValues }: SettingsContainerEditor): string {
  const { type, unit, options } = settingDefinitions[id];
  const value = values[id];
  if (type === 'float' || type === 'int') return FLOAT.toText(Number(value), getPrecision(unit), manualValues[id]);
  if (type === 'bool') return value ? '✔' : '✘';
  // Options show their text; a value that matches none, or a setting without options, shows as it
  // is.
  return options?.find((option) => option.id === value)?.value ?? String(value);
}

/**
 * Memoised, so a redraw of the table, as on each letter typed into a name, leaves the cell alone
 * while `id` and `dataSource` stay the same. The cell then depends on what it observes: the
 * ancestors are watched too, because an own value on one of them also marks this cell as
 * overridden. The undo icon appears for the setting's own value only.
 */
const Label = memo(({ id, dataSource }: { id: string; dataSource: SettingsContainerEditor }) => {
  const chain = withAncestors(id);
  useObserved(...chain.map((watched) => dataSource.onChange.of(watched)));
  return (
    <span className={classes('cell-value', chain.some((link) => dataSource.overriddenValues[link]) && 'overridden')}>
      <span>{valueText(id, dataSource)}</span>
      {dataSource.overriddenValues[id] && <Icon name="undo" />}
      {dataSource.locked[id] && <Sign sign="🔒" />}
    </span>
  );
});

interface TableProps {
  ids: readonly string[];
  table: SubProfiles;
}

/**
 * Observes nothing itself: the name typed here goes into the model, whose notice redraws `Table`
 * and with it this form.
 */
function ProfileActions({ ids, table, column, onDeleted }: TableProps & { column: Column; onDeleted(): void }) {
  const { name, isDefault } = column.settingsContainerData;
  // The popup closes with the deletion, as it would otherwise go on showing a column that the
  // table no longer has.
  const remove = () => {
    table.delete(column);
    onDeleted();
  };
  return (
    <>
      <div className="inline-form">
        <input
          className="crv-form-control"
          aria-label="Name"
          value={name}
          onChange={({ target }) => table.rename(column, target.value)}
        />
        <Button disabled={isDefault} onClick={() => table.setDefault(column)}>
          Set Default
        </Button>
      </div>
      <CopySettings ids={ids} editor={column} />
      <div className="inline-form">
        <Button onClick={() => table.move(column, -1)}>←</Button>
        <Button onClick={() => table.move(column, 1)}>→</Button>
        <Button className="danger" onClick={remove}>
          Delete
        </Button>
      </div>
    </>
  );
}

/** The popup of one cell, or without a setting that of a column's head. */
interface Opened {
  anchor: HTMLElement;
  column: Column;
  settingId?: string;
}

/**
 * The popup's key names the column and the setting, so a click on another cell mounts a new popup
 * instead of passing new props to the old one.
 */
function Table({ ids, table }: TableProps) {
  useObserved(table.onChange);
  const [opened, setOpened] = useState<Opened>();
  const close = () => setOpened(undefined);
  // The popup is anchored to the element around the button, and to the button itself only where it
  // has no parent.
  const open = (button: HTMLElement, column: Column, settingId?: string) =>
    setOpened({ anchor: button.parentElement ?? button, column, settingId });
  return (
    <>
      <table className="sub-profiles">
        <thead>
          <tr>
            <td />
            {table.columns.map((column) => (
              <th key={column.settingsContainerData.id} scope="col">
                <LinkButton onClick={({ currentTarget }) => open(currentTarget, column)}>
                  {column.settingsContainerData.name}
                </LinkButton>
                {column.settingsContainerData.isDefault && <small>(default)</small>}
              </th>
            ))}
            <td>
              <Sign sign="➕" /> <LinkButton onClick={() => table.add()}>add profile</LinkButton>
            </td>
          </tr>
        </thead>
        <tbody>
          {rowsOf(ids).map(({ id, depth }) => (
            <tr key={`${depth} ${id}`} data-row={id}>
              <th scope="row" style={{ textIndent: `${depth * INDENT_CHARACTERS}ch` }}>
                {labelWithUnit(settingDefinitions[id])}
              </th>
              {table.columns.map((column) => (
                <td key={column.settingsContainerData.id}>
                  <button type="button" onClick={({ currentTarget }) => open(currentTarget, column, id)}>
                    <Label id={id} dataSource={column} />
                  </button>
                </td>
              ))}
              <td />
            </tr>
          ))}
        </tbody>
      </table>
      {opened && (
        <FormPopup
          key={`${opened.column.settingsContainerData.id} ${opened.settingId}`}
          positionAnchor={opened.anchor}
          position={Position.Right}
          hide={close}
          disableScroll
        >
          {opened.settingId ? (
            <SettingsPanel ids={[opened.settingId]} dataSource={opened.column} showMinMaxLock ignoreApplicable />
          ) : (
            <ProfileActions ids={ids} table={table} column={opened.column} onDeleted={close} />
          )}
        </FormPopup>
      )}
    </>
  );
}

interface ViewProps {
  ids: readonly string[];
  parentSettingsContainer: SettingsContainerEditor;
  /** Is edited in place. */
  subProfilesData: SubProfileData[];
  subProfilesDataChanged?(): void;
}

export function SubProfilesView({
  ids,
  parentSettingsContainer,
  subProfilesData,
  subProfilesDataChanged = () => {},
}: ViewProps) {
  const table = useModel(() => new SubProfiles(subProfilesData, parentSettingsContainer, subProfilesDataChanged));
  // Nothing is drawn while `useModel` gives no model.
  return table && <Table ids={ids} table={table} />;
}
