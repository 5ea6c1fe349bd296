import { TYPES } from './attributes';
import type { EditedMaterials } from './editedMaterials';
import type { MaterialGate } from './materialGate';
import { createChoice, type Row } from './panelRows';

const materialDropdownSettings = [
  { value: 'materials', label: 'Materials' },
  { value: 'textures', label: 'Textures' },
  { value: 'maps', label: 'Maps' },
  { value: 'uv', label: 'UV' },
  { value: 'light', label: 'Light' },
] as const;

const mapsDropdownSettings = [
  { value: 'bump', label: 'Bump' },
  { value: 'normal', label: 'Normal' },
  { value: 'roughness', label: 'Roughness' },
  { value: 'matcap', label: 'Matcap' },
  { value: 'environment', label: 'Environment' },
] as const;

const lightDropdownSettings = [
  { value: 'lightSettings', label: 'Light Settings' },
  { value: 'shadowSettings', label: 'Shadow Settings' },
] as const;

/** Which page of the panel shows; the next use of the tool begins there. */
export interface PanelOptions {
  materialSettingOption: (typeof materialDropdownSettings)[number]['value'];
  mapSettingOption: (typeof mapsDropdownSettings)[number]['value'];
  lightSettingOption: (typeof lightDropdownSettings)[number]['value'];
  /** Whether the islands of a layout have handles, or the picture under them. */
  gizmoMode: 'profile' | 'texture';
  /** Faces are laid flat for all materials, not only for the current one. */
  applyToAllMaterials: boolean;
  /** Islands are drawn in the colours of their materials. */
  colorProfiles: boolean;
}

export const FIRST_OPTIONS: Readonly<PanelOptions> = {
  materialSettingOption: 'materials',
  mapSettingOption: 'bump',
  lightSettingOption: 'lightSettings',
  gizmoMode: 'profile',
  applyToAllMaterials: false,
  colorProfiles: false,
};

/** The three drop-downs that choose the page, by the names of their handlers. */
export function createPageRows(
  options: PanelOptions,
  materials: EditedMaterials,
  gate: MaterialGate,
  leavePage: () => void,
) {
  return {
    changeMaterialSettingOption: createChoice(gate, {
      parameter: 'settings',
      comparedBy: 'value',
      options: () => materialDropdownSettings,
      current: () => materialDropdownSettings.find(({ value }) => value === options.materialSettingOption),
      choose({ value }, { wasReplaced }) {
        if (value !== options.materialSettingOption) leavePage();
        options.materialSettingOption = value;
        if (value === 'maps' && !wasReplaced && materials.takes({ types: TYPES.matcap }))
          options.mapSettingOption = 'matcap';
      },
    }),
    changeMapSettingOption: createChoice(gate, {
      parameter: 'mapSettings',
      comparedBy: 'value',
      options: () => mapsDropdownSettings,
      current: () => mapsDropdownSettings.find(({ value }) => value === options.mapSettingOption),
      choose({ value }) {
        options.mapSettingOption = value;
      },
    }),
    changeLightSettingOption: createChoice(gate, {
      parameter: 'lightSettingOption',
      comparedBy: 'value',
      recordedLabel: 'Light Option',
      options: () => lightDropdownSettings,
      current: () => lightDropdownSettings.find(({ value }) => value === options.lightSettingOption),
      choose({ value }) {
        options.lightSettingOption = value;
      },
    }),
  } satisfies Record<string, Row>;
}
