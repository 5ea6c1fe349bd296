import { type ComponentType, memo, useState } from 'react';
import type { SettingDataSource } from '../../profiles/settingDataSource';
import { SettingsContainerEditor } from '../../profiles/settingsContainerEditor';
import { settingDefinitions } from '../../settings/settingDefinitions';
import { classes } from '../controls/basics';
import { useObserved } from '../hooks';
import { AdhesionSetting, BooleanSetting, BooleanSettingWithChildren, EnumSetting, StrSetting } from './choiceEditors';
import type { EditorProps } from './editorParts';
import { MinMax } from './minMax';
import { FloatRangeSetting, FloatSetting, IntRangeSetting, IntSetting } from './numberEditors';
import { getPrecision } from './numberTexts';

interface RowOptions {
  dataSource: SettingDataSource;
  showMinMaxLock?: boolean;
  /** The profile editor sets values for prints that are not set up yet. */
  ignoreApplicable?: boolean;
}

const NOT_APPLICABLE = 'This setting disabled because some other setting makes this setting not applicable';
const BY_PROFILE = 'This setting was disabled by printer profile';
const ALL_CHILDREN_OVERRIDDEN =
  "This setting disabled because all it's nested settings were overridden, therefore this setting does not change anything.";

const SHOW_CHILDREN_BY_DEFAULT_FOR = ['speed_print'];
const RESETTING_CHILDREN = ['travel_compensate_overlapping_walls_enabled', 'support_interface_enable'];

const withDescendants = (id: string): string[] => [
  id,
  ...(settingDefinitions[id].children ?? []).flatMap(withDescendants),
];

function getComponent(id: string, { min, max }: SettingDataSource): ComponentType<EditorProps> {
  if (id === 'adhesion_type') return AdhesionSetting;
  if (RESETTING_CHILDREN.includes(id)) return BooleanSettingWithChildren;
  const hasBothBounds = min[id] !== null && max[id] !== null;
  switch (settingDefinitions[id].type) {
    case 'float':
      return hasBothBounds ? FloatRangeSetting : FloatSetting;
    case 'int':
    case 'extruder':
      return hasBothBounds ? IntRangeSetting : IntSetting;
    case 'bool':
      return BooleanSetting;
    case 'enum':
      return EnumSetting;
    case 'str':
    case 'polygon':
    case 'polygons':
      return StrSetting;
    default:
      throw new Error(`Unsupported type of ${id}`);
  }
}

function isAllChildrenOverridden(id: string, dataSource: SettingDataSource): boolean {
  const isOverridden = (child: string) =>
    dataSource.overriddenValues[child] || isAllChildrenOverridden(child, dataSource);
  return settingDefinitions[id].children?.every(isOverridden) ?? false;
}

function findWhyDisabled(id: string, { dataSource, ignoreApplicable }: RowOptions): string | null {
  if (dataSource.locked[id]) return BY_PROFILE;
  if (!ignoreApplicable && !dataSource.applicable[id]) return NOT_APPLICABLE;
  return isAllChildrenOverridden(id, dataSource) ? ALL_CHILDREN_OVERRIDDEN : null;
}

/** Is drawn anew only for notices of its own setting and of those nested in it. */
const Setting = memo(({ id, ...options }: RowOptions & { id: string }) => {
  const { dataSource, showMinMaxLock } = options;
  useObserved(...withDescendants(id).map((watched) => dataSource.onChange.of(watched)));
  const [showChildren, setShowChildren] = useState(SHOW_CHILDREN_BY_DEFAULT_FOR.includes(id));
  const settingDescription = settingDefinitions[id];
  const whyDisabled = findWhyDisabled(id, options);
  const shared = { id, settingDescription, precision: getPrecision(settingDescription.unit) };
  const Editor = getComponent(id, dataSource);
  return (
    <>
      <div className={classes('setting', whyDisabled !== null && 'is-disabled')} data-setting={id}>
        <Editor
          {...shared}
          dataSource={dataSource}
          disabled={whyDisabled !== null}
          whyDisabled={whyDisabled}
          showChildren={showChildren}
          toggleChildren={() => setShowChildren(!showChildren)}
        />
        {showMinMaxLock && dataSource instanceof SettingsContainerEditor && (
          <MinMax {...shared} dataSource={dataSource} />
        )}
      </div>
      {showChildren && settingDescription.children && <SettingsPanel ids={settingDescription.children} {...options} />}
    </>
  );
});

export function SettingsPanel({ ids, ...options }: RowOptions & { ids: readonly string[] }) {
  return (
    <div className="settings">
      {ids.map((id) => (
        <Setting key={id} id={id} {...options} />
      ))}
    </div>
  );
}
