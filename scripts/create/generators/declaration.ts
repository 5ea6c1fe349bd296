import type { DeclarationSources } from '../../tools/predefinedToolsProvider';
import type { ToolsAPI } from '../../tools/toolsAPI';
import { declareSetting } from '../shapes/declaration';

/** Words that find the tool. */
const TOOLS: Readonly<Record<string, readonly string[]>> = {
  shapeGenerator: ['vase', 'stack', 'prism', 'segments'],
  screwGenerator: ['bolt', 'nut', 'thread'],
  spiralGenerator: ['spring', 'helix', 'coil'],
  gearGenerator: ['cog', 'rack', 'pinion', 'teeth'],
};

export function declareTools({ Helpers, SelectionFilters }: ToolsAPI, { primitives }: DeclarationSources): void {
  for (const [id, aliases] of Object.entries(TOOLS)) {
    const { uiTemplate = '', settings = [] } = primitives()[id] ?? {};
    const tool = Helpers.addTool(id)
      .forSelection(SelectionFilters.any)
      .blockGPUSelection()
      .blockSelectionChanges()
      .enableRegionSelectionClearingOnActivation(true)
      .blockDND()
      .ignoreSelectionClearing()
      .implementWith(id === 'shapeGenerator' ? 'shapeCreationService' : 'primitivesCreationToolService')
      .setUITemplate(uiTemplate, true)
      .assignToolbarName('3D Shapes')
      .declareAliases(...aliases);
    for (const setting of Object.values(settings)) declareSetting(tool, setting);
  }
}
