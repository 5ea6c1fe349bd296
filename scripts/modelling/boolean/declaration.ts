import type { SceneObject } from '../../../kernel/geometry/contracts';
import { haveSeveralDrawings, shareDrawing } from '../../scene/objects/storedDrawings';
import type { DeclarationSources } from '../../tools/predefinedToolsProvider';
import type { ToolsAPI } from '../../tools/toolsAPI';

/** Several objects, or one that is made of parts. */
const acceptsSeveralOrGroup = (selected: () => readonly SceneObject[]) => (count: number) =>
  count > 1 || (count === 1 && (selected()[0]?.geometry._groupObject._children.length ?? 0) > 0);

export function declareTools(
  { Toolkit, SelectionRestrictions }: ToolsAPI,
  { selectedObjects }: DeclarationSources,
): void {
  const declareBoolean = (id: string, hotKey: string, losesDrawing = haveSeveralDrawings) =>
    Toolkit.addTool(id)
      .forSelection(acceptsSeveralOrGroup(selectedObjects), SelectionRestrictions.withoutProfiles)
      .assignToolGroup('boolean')
      .addGlobalFlag('booleanTool')
      .blockSelectionChanges()
      .confirmSelectionClearing()
      .blockGPUSelection()
      .confirmAnimationReseting()
      .confirmDrawingResetting(losesDrawing)
      .removeDimensionAtToolFinalization()
      .hideSelectedObjectsDimensions()
      .implementWith('booleanToolService')
      .assignContext('toolkit-complex')
      .assignHotkey(hotKey)
      .setUITemplate('~currentDeployment/modules/boolean/templates/boolean.html', true);
  declareBoolean('boolean', 'booleanOperations', shareDrawing).declareAliases('combine', 'csg');
  declareBoolean('union', 'union').assignToolbarName('Boolean').declareAliases('join', 'add');
  // What is left of an object keeps its drawing.
  declareBoolean('difference', 'difference', shareDrawing)
    .assignToolbarName('Boolean')
    .declareAliases('subtract', 'cut');
  declareBoolean('intersection', 'intersection').assignToolbarName('Boolean').declareAliases('common', 'overlap');
}
