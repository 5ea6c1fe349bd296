import { DrawingFonts } from '../../../kernel/drawing/drawingFonts';
import { isSameValue, type ParameterValues } from '../../../kernel/tutorial/steps';
import { Services } from '../../core/services';
import { copyAsSaved } from './recording';

/** Names of parameters as the steps call them. */
export type ParameterLabels = Readonly<Record<string, string>>;

/** The tool of a step, and the last word of its action type's key. */
export type OfTool = [toolId: string, toolName: string, category: string];
/** The placement is "Edit", "View", "toolPanel", "rightPanel", a group of the toolbar, or none for a button there. */
export type StartedTool = [
  toolId: string,
  typeId: string,
  name: string,
  placement: string | undefined,
  hotKey: string | undefined,
  category: string,
];
export type ChangedValues = [newValues: ParameterValues, previousValues: ParameterValues, labels?: ParameterLabels];

export const SET_PARAMETERS = 'Set parameters';

/** "bevelOffset" reads "Bevel Offset". */
export const labelFromName = (name: string): string =>
  (name.match(/\p{L}[^\P{L}\p{Lu}]*/gu) ?? []).map((word) => word[0].toUpperCase() + word.slice(1)).join(' ');

export const labelOf = (name: string, labels?: ParameterLabels): string => labels?.[name] ?? labelFromName(name);

/** The new values that differ from the previous ones or have none there; undefined when there is no such value. */
export function findChanges(values: ParameterValues, previous: ParameterValues): ParameterValues | undefined {
  const changed = Object.entries(values).filter(
    ([name, value]) => value !== undefined && !isSameValue(value, previous[name]),
  );
  return changed.length > 0 ? copyAsSaved(Object.fromEntries(changed)) : undefined;
}

/** Fonts are chosen by their names. */
const nameValue = (name: string, value: unknown) =>
  (name === 'font' && DrawingFonts.getFontStylesList().find((font) => font.value === value)?.label) || value;

export const listChanges = (changes: ParameterValues, labels?: ParameterLabels): string =>
  Object.entries(changes)
    .map(([name, value]) => `${labelOf(name, labels)} to ${nameValue(name, value)}`)
    .join(', ');

export const whereParametersAre = (place?: string): string =>
  place ? ` (this parameters can be found in ${place})` : '';

/** In the order of the names. */
export const pick = (values: ParameterValues, ...names: string[]): ParameterValues =>
  Object.fromEntries(names.map((name) => [name, values[name]]));

export const omit = (values: ParameterValues, ...names: string[]): ParameterValues =>
  Object.fromEntries(Object.entries(values).filter(([name]) => !names.includes(name)));

export function nameSelection(wordForRegions: string): string {
  if (Services.regionSelectionService.hasSelection()) return wordForRegions;
  return Services.threejsService.getSelectedObjects().length === 1 ? 'object' : 'objects';
}
