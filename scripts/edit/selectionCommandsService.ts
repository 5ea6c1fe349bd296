import type { SceneObject } from '../../kernel/geometry/contracts';
import { Services } from '../core/services';
import { changeSelection } from '../history/selectionStep';
import { mayChangeSelection } from '../tools/heldObjects';
import { isAskedByTutorial, pressButton } from './tutorialButton';

type LassoMode = 'full' | 'partial' | 'path';

/** Changes the selection as a whole. */
interface SelectionCommandsService {
  selectAll(): Promise<void>;
  deselectAll(): Promise<void>;
  inverseSelection(): Promise<void>;
  performSelectionInversion(): Promise<void>;
  selectFirstObjectIfNoObjectSelected(force?: boolean): void;
  toggleMarqueeSelection(): void;
  toggleLassoSelection(): void;
  toggleLassoSelectionFull(): void;
  toggleLassoSelectionPartial(): void;
  toggleLassoSelectionPath(): void;
  canUseMarqueeSelection(): boolean;
  canUseLassoSelection(): boolean;
  isSelectAllHighlightedByTutorial(): boolean;
  isDeselectAllHighlightedByTutorial(): boolean;
}

declare module '../core/services' {
  interface ServiceMap {
    selectionCommandsService: SelectionCommandsService;
  }
}

const categoryOfSelection = () =>
  Services.regionSelectionService.hasSelection() ? 'regionSelection' : 'objectSelection';

const SELECT_ALL = {
  id: 'selectAll',
  name: 'Select All',
  action: 'Select All',
  purpose: 'select all',
  hotKeyId: 'selectAll',
  category: categoryOfSelection,
  menu: 'Edit',
};
const DESELECT_ALL = {
  id: 'deselectAll',
  name: 'Deselect All',
  action: 'Deselect All',
  purpose: 'deselect all',
  hotKeyId: 'deselectAll',
  category: 'objectSelection',
  menu: 'Edit',
};
const INVERT = {
  id: 'inverseSelection',
  name: 'Inverse Selection',
  action: 'Inverse Selection',
  purpose: 'inverse selection',
  hotKeyId: 'inverseSelection',
  category: categoryOfSelection,
};

function clearRegions(): void {
  const { regionSelectionService } = Services;
  if (regionSelectionService.hasSelection()) regionSelectionService.deselectRegions();
}

function selectEverything(): void {
  const { regionSelectionService, threejsService } = Services;
  if (regionSelectionService.getActivePickingModeName() !== 'findObject') {
    regionSelectionService.selectAllRegionsByActivePickingMode();
    return;
  }
  const selected = new Set(threejsService.getSelectedObjects());
  const canJoin = (object: SceneObject) =>
    !selected.has(object) && threejsService.isVisible(object.uuid) && !threejsService.isLocked(object.uuid);
  const others = threejsService.getAllRealObjects(canJoin);
  changeSelection('selectAll', () => {
    clearRegions();
    threejsService.selectObjects(others);
  });
}

/** Exchanges the selected objects for the other visible ones, and tells of it once. */
function exchangeSelection(): void {
  const { threejsService, eventManagerService } = Services;
  const selected = [...threejsService.getSelectedObjects()];
  const taken = new Set(selected);
  const isOther = (object: SceneObject) => !taken.has(object) && threejsService.isVisible(object.uuid);
  const others = threejsService.getAllRealObjects(isOther);
  eventManagerService.setNoSelectedObjectsLengthChangedEvent = true;
  try {
    threejsService.deselectObjects(selected);
    threejsService.selectObjects(others);
  } finally {
    eventManagerService.setNoSelectedObjectsLengthChangedEvent = false;
  }
  eventManagerService.selectedObjectsLengthChanged(threejsService.getSelectedObjects().length);
}

/** A tool at work on the selection loses it: the user decides. */
async function mayLeaveTool(): Promise<boolean> {
  const { toolsAPI, threejsService, dialogsHelper, localizationService } = Services;
  const { complexTransform, dynamicTransform } = toolsAPI;
  const isToolAtWork = complexTransform.chosen() || (dynamicTransform.chosen() && !dynamicTransform.isPaused());
  if (!threejsService.isObjectSelected() || !isToolAtWork) return true;
  const key = 'menus/tools/regionSelection/inverseSelection/inversionWillAffectCurrentTool';
  if (!(await dialogsHelper.confirmAction({ message: localizationService.tryResolveString(key) }))) return false;
  if (complexTransform.chosen()) await complexTransform.tryCancelChanges();
  return true;
}

/** Some tools invert what they work on instead. */
function invertInTool(): boolean {
  const { toolsAPI } = Services;
  const tool = [toolsAPI.activeTool(), toolsAPI.complexTransform.tryGetTool()].find((one) => one?.canInvertOperand());
  tool?.invertOperand();
  return tool !== undefined;
}

async function invert(): Promise<void> {
  const { regionSelectionService } = Services;
  if (regionSelectionService.hasSelection()) {
    changeSelection('regionSelectionInverted', () => regionSelectionService.inverseSelection());
  } else await service.performSelectionInversion();
}

function toggleLasso(mode?: LassoMode): void {
  const { lassoSelectionService, selectionCanvasService } = Services;
  if (!lassoSelectionService.canUseLassoSelection()) return;
  if (selectionCanvasService.isMarqueeSeleSelectionActive()) selectionCanvasService.toggleMarqueeSelection();
  lassoSelectionService.toggleLassoSelection(mode);
}

const service: SelectionCommandsService = {
  async selectAll() {
    const picksObjects = Services.regionSelectionService.getActivePickingModeName() === 'findObject';
    if (!picksObjects || mayChangeSelection()) await pressButton(SELECT_ALL, selectEverything);
  },
  async deselectAll() {
    if (!mayChangeSelection()) return;
    await pressButton(DESELECT_ALL, () =>
      changeSelection('deselectAll', () => {
        clearRegions();
        Services.threejsService.deselectAllObjects();
      }),
    );
  },
  async inverseSelection() {
    if (!invertInTool()) await pressButton(INVERT, invert);
  },
  async performSelectionInversion() {
    if (!Services.mainService.isObjectSelectionModeOn() || !(await mayLeaveTool())) return;
    changeSelection('invertSelection', exchangeSelection);
  },
  selectFirstObjectIfNoObjectSelected(force) {
    const { threejsService, toolsAPI, objectTransformationsService, uiContext } = Services;
    if (threejsService.isObjectSelected()) return;
    if (!force && !toolsAPI.isObjectAutoSelectionOnUIActionsEnabled()) return;
    const first = threejsService.getAllRealObjects((object) => threejsService.isVisible(object.uuid))[0];
    if (!first) return;
    objectTransformationsService.setIfNoObjectSelectedThanSelectMode(true);
    threejsService.selectObject(first);
    uiContext.refreshProperties();
  },
  toggleMarqueeSelection() {
    const { lassoSelectionService, selectionCanvasService } = Services;
    if (!selectionCanvasService.canUseMarqueeSelection()) return;
    if (lassoSelectionService.isLassoSeleSelectionActive()) lassoSelectionService.toggleLassoSelection(false);
    selectionCanvasService.toggleMarqueeSelection();
  },
  toggleLassoSelection: () => toggleLasso(),
  toggleLassoSelectionFull: () => toggleLasso('full'),
  toggleLassoSelectionPartial: () => toggleLasso('partial'),
  toggleLassoSelectionPath: () => toggleLasso('path'),
  canUseMarqueeSelection: () => Services.selectionCanvasService.canUseMarqueeSelection(),
  canUseLassoSelection: () => Services.lassoSelectionService.canUseLassoSelection(),
  isSelectAllHighlightedByTutorial: () => isAskedByTutorial('selectAll'),
  isDeselectAllHighlightedByTutorial: () => isAskedByTutorial('deselectAll'),
};

Services.addFactory('selectionCommandsService', () => service);
