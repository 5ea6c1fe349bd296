import type { SettingValue } from '../settings/expression';

/** One layer of given settings. Null as a bound means "no bound"; a missing key leaves it to the next layer. */
export interface SettingsContainerData {
  values: Record<string, SettingValue>;
  min: Record<string, number | null>;
  max: Record<string, number | null>;
  locked: Record<string, true>;
}

export interface SubProfileData extends SettingsContainerData {
  id: string;
  name: string;
  isDefault: boolean;
}

export interface PrinterProfileData {
  name: string;
  defaultValues: SettingsContainerData;
  variance: SubProfileData[];
  /** Absent when the printer uses the built-in list. */
  quality?: SubProfileData[];
  material?: SubProfileData[];
}

/** "profiles.json": the printers by their ids. */
export type PrinterCatalogue = Record<string, PrinterProfileData>;

export enum SubProfileDataType {
  Quality,
  Material,
  Variance,
}

export interface UserProfileData {
  id: string;
  name: string;
  values: Record<string, SettingValue>;
  /** The unnamed working set; it exists only as the single entry of the list. */
  implicit: boolean;
}

export const layerOf = (values: Record<string, SettingValue>): SettingsContainerData => ({
  values,
  min: {},
  max: {},
  locked: {},
});

export const DEFAULT_CUSTOM_FDM_PROFILE: Readonly<PrinterProfileData> = {
  name: 'Custom FDM printer',
  defaultValues: layerOf({}),
  variance: [],
};

/** By name, whatever its letter case. */
export const listPrinters = (catalogue: PrinterCatalogue) =>
  Object.entries(catalogue)
    .map(([id, profile]) => ({ id, name: profile.name, profile }))
    .sort((one, other) => one.name.localeCompare(other.name, 'en', { sensitivity: 'accent' }));
