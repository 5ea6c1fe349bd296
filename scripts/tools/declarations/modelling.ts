import type { SceneObject } from '../../../kernel/geometry/contracts';
import type { DeclarationSources } from '../predefinedToolsProvider';
import type { ToolsAPI } from '../toolsAPI';

const MODULES = '~currentDeployment/modules';

/** Several objects, or one that is made of parts. */
const acceptsSeveralOrGroup = (selected: () => readonly SceneObject[]) => (count: number) =>
  count > 1 || (count === 1 && (selected()[0]?.geometry._groupObject._children.length ?? 0) > 0);

/** Tools that join, repair and sweep whole objects. */
export function declareTools(toolsAPI: ToolsAPI, { selectedObjects }: DeclarationSources): void {
  const { Toolkit, SelectionFilters, SelectionRestrictions, ApplyBasedToolsRelations } = toolsAPI;

  const declareBoolean = (id: string, hotKey: string) =>
    Toolkit.addTool(id)
      .forSelection(acceptsSeveralOrGroup(selectedObjects), SelectionRestrictions.withoutProfiles)
      .assignToolGroup('boolean')
      .addGlobalFlag('booleanTool')
      .blockSelectionChanges()
      .confirmSelectionClearing()
      .blockGPUSelection()
      .confirmAnimationReseting()
      .confirmDrawingResetting()
      .removeDimensionAtToolFinalization()
      .hideSelectedObjectsDimensions()
      .implementWith('booleanToolService')
      .assignContext('toolkit-complex')
      .assignHotkey(hotKey)
      .setUITemplate(`${MODULES}/boolean/templates/boolean.html`, true);
  declareBoolean('boolean', 'booleanOperations').declareAliases('combine', 'csg');
  declareBoolean('union', 'union').assignToolbarName('Boolean').declareAliases('join', 'add');
  declareBoolean('difference', 'difference').assignToolbarName('Boolean').declareAliases('subtract', 'cut');
  declareBoolean('intersection', 'intersection').assignToolbarName('Boolean').declareAliases('common', 'overlap');

  const declareMagicFix = (id: string) =>
    Toolkit.addTool(id)
      .setApplyBasedToolRelation(ApplyBasedToolsRelations.BlockApplyBasedTools)
      .confirmSelectionClearing()
      .enableRegionSelectionClearingOnActivation(true)
      .blockVisibilityModeChanges()
      .blockSelectionChanges()
      .blockGPUSelection()
      .blockRenderingModeChanges()
      .confirmAnimationReseting()
      .confirmDrawingResetting()
      .removeDimensionAtToolFinalization()
      .hideSelectedObjectsDimensions()
      .implementWith('magicFixService')
      .assignContext('toolkit-complex')
      .assignToolbarName('Tools')
      .assignHotkey(id)
      .setUITemplate(`${MODULES}/tools/magicFix/templates/magicFix.html`, true);
  declareMagicFix('magicFix').forSelection(SelectionFilters.oneObject).declareAliases('repair', 'voxel', 'remesh');
  declareMagicFix('magicBlocks')
    .forSelection(SelectionFilters.oneObject, SelectionRestrictions.withoutProfiles)
    .declareAliases('bricks', 'voxel');

  Toolkit.addTool('followPath')
    .forSelection(SelectionFilters.twoObjects, SelectionRestrictions.needsProfile)
    .confirmSelectionClearing()
    .blockGPUSelection()
    .blockSelectionChanges()
    .blockVisibilityModeChanges()
    .blockRenderingModeChanges()
    .implementWith('followPathService')
    .assignContext('toolkit-complex')
    .assignToolbarName('Tools')
    .assignHotkey('followPath')
    .setUITemplate(`${MODULES}/tools/followPath/templates/followPath.html`, true)
    .declareAliases('sweep', 'pipe');

  Toolkit.addTool('revolve')
    .forSelection(SelectionFilters.oneObject, SelectionRestrictions.withoutVertices)
    .setComplexityLimit(1000)
    .setProfileComplexityLimit(5000)
    .blockGPUSelection()
    .blockSelectionChanges()
    .blockVisibilityModeChanges()
    .blockDND()
    .hideSelectedObjectsDimensions()
    .implementWith('revolveService')
    .assignContext('toolkit-complex')
    .assignToolbarName('Tools')
    .assignHotkey('revolve')
    .setUITemplate(`${MODULES}/tools/revolve/templates/revolve.html`, true)
    .declareAliases('lathe', 'rotate profile');
}
