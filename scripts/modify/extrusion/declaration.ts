import type { ToolsAPI } from '../../tools/toolsAPI';
import { changesShape } from '../changesShape';

export function declareTools({ Toolkit, SelectionFilters, SelectionRestrictions }: ToolsAPI): void {
  const declareExtrusion = (id: string, restriction: 'withoutVerticesSelection' | 'withoutProfileVerticesSelection') =>
    changesShape(Toolkit.addTool(id))
      .forSelection(SelectionFilters.oneObject, SelectionRestrictions[restriction])
      .setComplexityLimit(150_000)
      .setProfileComplexityLimit(5000)
      .bindTransformationId('extrusion', true, true)
      .ignoreSelectionClearing()
      .blockVisibilityModeChanges()
      .blockGPUSelection()
      .blockSelectionChanges()
      .blockRegionSelectionChanges()
      .implementWith('extrusionToolService')
      .assignHotkey(id)
      .setUITemplate('~currentDeployment/modules/modify/extrusion/templates/extrusion.html', true);
  declareExtrusion('extrusion', 'withoutVerticesSelection').declareAliases('extrude', 'push', 'pull');
  declareExtrusion('inset', 'withoutProfileVerticesSelection').declareAliases('offset face', 'border');
}
