import type { DeclarationSources, PrimitiveSetting } from '../../tools/predefinedToolsProvider';
import type { Tool } from '../../tools/tool';
import type { ToolsAPI } from '../../tools/toolsAPI';

export function declareSetting(tool: Tool, setting: PrimitiveSetting): void {
  const { name, defaultValue, min, max, isUnit, gridSizeFactor, gridSizeMinFactor, keepDefaultValue } = setting;
  if (setting.type === 'number') {
    tool.declareNumberParameter(name, Number(defaultValue), min, max, isUnit, gridSizeFactor, gridSizeMinFactor);
  } else if (setting.type === 'boolean') {
    tool.declareBooleanParameter(name, defaultValue, keepDefaultValue);
  } else if (setting.type === 'string') {
    tool.declareStringParameter(name, String(defaultValue));
  } else if (setting.type === 'choice') {
    tool.declareChoiceParameter(name, defaultValue, ...(setting.options ?? []));
  }
}

/** A tool for each shape of the catalogue. */
export function declareTools({ Primitives, SelectionFilters }: ToolsAPI, { primitives }: DeclarationSources): void {
  for (const [id, shape] of Object.entries(primitives())) {
    if (shape.ifCreateTool === false || shape.ifCreateTool === 0) continue;
    const tool = Primitives.addTool(id)
      .forSelection(SelectionFilters.any)
      .blockGPUSelection()
      .blockSelectionChanges()
      .enableRegionSelectionClearingOnActivation(true)
      .blockDND()
      .ignoreSelectionClearing()
      .implementWith('primitivesCreationToolService')
      .setNameFactoryByStringId(`primitives/${id}/name`)
      .setIconClassFactoryByStringId(`primitives/${id}/iconClass`)
      .setUITemplate(shape.uiTemplate ?? `templates/tools/${id}-primitives-insertion.html`, true)
      .assignToolbarName('3D Shapes')
      .assignHotkey(`primitives/${id}`);
    for (const setting of Object.values(shape.settings ?? {})) declareSetting(tool, setting);
  }
}
