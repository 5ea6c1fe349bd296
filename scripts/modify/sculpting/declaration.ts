import type { ToolsAPI } from '../../tools/toolsAPI';
import { BRUSHES, DEFAULT_SETTINGS, LIMITS } from './brushes';

export function declareTools({ Sculpting, SelectionFilters, SelectionRestrictions }: ToolsAPI): void {
  for (const [id, { aliases, hasDirection }] of Object.entries(BRUSHES)) {
    const tool = Sculpting.addTool(id)
      .forSelection(SelectionFilters.oneObject, SelectionRestrictions.withoutProfiles)
      .ignoreSelectionClearing()
      .blockGPUSelection()
      .blockSelectionChanges()
      .blockRegionSelectionChanges()
      .blockVisibilityModeChanges()
      .allowAnimationRecording()
      .blockWhenTutorialRecording()
      .confirmAnimationReseting()
      .confirmDrawingResetting()
      .removeDimensionAtToolFinalization()
      .hideSelectedObjectsDimensions()
      .implementWith('sculptingToolService')
      .assignContext('toolkit-complex')
      .assignHotkey(`sculpting${id[0].toUpperCase()}${id.slice(1)}`)
      .setUITemplate('~currentDeployment/modules/sculpting/templates/sculpting.html', true)
      .declareBooleanParameter('showPositive', hasDirection, true)
      .declareNumberParameter('size', DEFAULT_SETTINGS.size, LIMITS.size.min, LIMITS.size.max)
      .declareAliases(...aliases);
    if (id === 'masking') tool.addGlobalFlag('showPositiveAsEraser');
  }
}
