/*
 * Declares the toolbar tool for a generator: looks up its template and settings by id, configures
 * the tool in one chain, then adds the settings one by one.
 */
import type { ServiceName } from '../core/services';
import type { DeclarationSources } from '../tools/predefinedToolsProvider';
import type { ToolsAPI } from '../tools/toolsAPI';
import { declareSetting } from './shapes/declaration';

/** A tool with the settings of the generator of that id; the aliases are words that find it. */
export function declareGenerator(
  { Helpers, SelectionFilters }: ToolsAPI,
  { primitives }: DeclarationSources,
  id: string,
  service: ServiceName,
  aliases: readonly string[],
): void {
  // An id without an entry still gets a tool, with an empty template and no settings.
  const { uiTemplate = '', settings = [] } = primitives()[id] ?? {};
  const tool = Helpers.addTool(id)
    .forSelection(SelectionFilters.any)
    .blockGPUSelection()
    .blockSelectionChanges()
    .enableRegionSelectionClearingOnActivation(true)
    .blockDND()
    .ignoreSelectionClearing()
    .implementWith(service)
    .setUITemplate(uiTemplate, true)
    .assignToolbarName('3D Shapes')
    .declareAliases(...aliases);
  // Object.values accepts a list as well as a record of settings.
  for (const setting of Object.values(settings)) declareSetting(tool, setting);
}
