import type { SceneObject } from '../../kernel/geometry/contracts';
import { Services } from '../core/services';
import { warn } from '../core/texts';
import { isNeededByTool } from '../tools/heldObjects';
import { isAskedByTutorial, pressButton, type TutorialButton, warnAboutTool } from './tutorialButton';

const UNRECORDED_DELAY = 200;

/** Hides objects and shows them again. What is left out of the arguments is recorded for undo. */
interface VisibilityService {
  setVisibilityForObjectsImpl(
    visible: boolean,
    objects: readonly SceneObject[],
    all?: boolean,
    record?: boolean,
    keepSelection?: boolean,
    keepRegions?: boolean,
  ): boolean;
  /** Makes one step of the history of whatever is hidden and shown among these objects and their parts. */
  changeVisibility(objects: readonly SceneObject[], change: () => void): boolean;
  /** Answers whether the change took place; hidden objects are deselected. */
  setVisibilityForObjects(visible: boolean, objects: readonly SceneObject[], record?: boolean): boolean;
  setVisibility(visible: boolean, record?: boolean): boolean;
  setVisibilityWithoutDeselectObjects(visible: boolean, record?: boolean): boolean;
  showSelectedObjects(record?: boolean): boolean;
  showSelectedObjectsWithoutDeselectObjects(record?: boolean): boolean;
  tryHideSelectedObjects(record?: boolean): Promise<void>;
  hideSelectedObjects(record?: boolean): Promise<void>;
  showHideAll(visible: boolean, skipUndo?: boolean): boolean;
  /** Leaves only the selected objects visible. */
  hideAllWithoutDeselectObjects(visible?: boolean, skipUndo?: boolean): Promise<void>;
  showAll(): Promise<void>;
  hideAll(): Promise<void>;
  initializeViewMenu(): void;
  getHiddenObjectsCount(): number;
  updateHiddenObjectsCounter(): void;
  /** Flips with every change that can be undone. */
  getVisibilityFlag(): boolean;
  /** Whether something of the selection can be shown or hidden. */
  getVisibilityOption(): { show: boolean; hide: boolean };
  isIsolateHighlightedByTutorial(): boolean;
  isHideHighlightedByTutorial(): boolean;
  isHideAllHighlightedByTutorial(): boolean;
  isShowAllHighlightedByTutorial(): boolean;
}

declare module '../core/services' {
  interface ServiceMap {
    visibilityService: VisibilityService;
  }
}

const button = (id: string, name: string, purpose: string, hotKeyId: string, action = name): TutorialButton => ({
  id,
  name,
  action,
  purpose,
  hotKeyId,
  category: 'changeVisibility',
});
const HIDE = button('hide', 'Hide', 'hide selected object', 'hide');
const ISOLATE = button('isolate', 'Isolate', 'isolate selected objects', 'isolate');
const SHOW_ALL = button('showAll', 'Show All', 'show all objects', 'showAll', 'Show all');
const HIDE_ALL = button('hideAll', 'Hide All', 'hide all objects', 'hideAll', 'Hide all');

function isBlockedByTool(): boolean {
  const { toolsAPI } = Services;
  if (!toolsAPI.isVisibilityChangesBlocked()) return false;
  warnAboutTool('messages/visibilityModeChangingBlockedByTool', toolsAPI.activeTool()?.getName());
  return true;
}

Services.addFactory('visibilityService', () => {
  const SUBSCRIBER = 'services/visibilityService';
  const { eventManagerService: events, threejsService } = Services;
  let hiddenCount = 0;
  let flag = false;
  let options = { show: false, hide: false };
  const refreshOptions = () => {
    options = threejsService.getVisibilityOptionStatus();
  };
  events.GUI.ContextChanged.subscribe(refreshOptions, SUBSCRIBER);
  events.Central.CurrentSceneChanged.subscribe(() => service.updateHiddenObjectsCounter(), SUBSCRIBER);

  const announce = () => {
    service.updateHiddenObjectsCounter();
    events.Central.SceneUpdated.broadcast(events.SceneUpdateReasons.VisibilityChange);
  };
  const change = (visible: boolean, objects: readonly SceneObject[], keepSelection: boolean, keepRegions: boolean) => {
    const selected = threejsService.getSelectedObjects();
    const isAnySelected = objects.some((object) => selected.includes(object));
    for (const object of objects) threejsService.setVisibility(object, visible);
    const { regionSelectionService } = Services;
    if (isAnySelected && !keepRegions && regionSelectionService.hasSelection())
      regionSelectionService.deselectRegions();
    if (!visible && !keepSelection) threejsService.deselectObjects(objects);
  };
  const recordChange = (objects: readonly SceneObject[], changeThem: () => void) => {
    // Hidden objects lose their selection, which belongs to the step as well.
    const operation = Services.undoRedoLogService.beginActionForUndo('visibilityChange').captureCurrentSelection();
    operation.captureObjectsVisibility(objects);
    changeThem();
    flag = !flag;
    operation.operationCompleted();
    events.objectTransformationCompleted();
    announce();
  };

  const service: VisibilityService = {
    setVisibilityForObjectsImpl(
      visible,
      given,
      all = false,
      record = true,
      keepSelection = false,
      keepRegions = false,
    ) {
      const objects = [...given];
      if (!visible && isNeededByTool(objects, all)) return false;
      if (record) {
        recordChange(objects, () => change(visible, objects, keepSelection, keepRegions));
      } else {
        change(visible, objects, keepSelection, keepRegions);
        setTimeout(() => {
          announce();
          Services.mainService.updateHolder();
        }, UNRECORDED_DELAY);
      }
      refreshOptions();
      return true;
    },
    changeVisibility(objects, changeThem) {
      if (isNeededByTool(objects)) return false;
      recordChange(objects, changeThem);
      refreshOptions();
      return true;
    },
    setVisibilityForObjects: (visible, objects, record) =>
      service.setVisibilityForObjectsImpl(visible, objects, false, record),
    setVisibility: (visible, record) =>
      service.setVisibilityForObjects(visible, threejsService.getSelectedObjects(), record),
    setVisibilityWithoutDeselectObjects: (visible, record) =>
      service.setVisibilityForObjectsImpl(visible, threejsService.getSelectedObjects(), false, record, true),
    showSelectedObjects: (record) => service.setVisibility(true, record),
    showSelectedObjectsWithoutDeselectObjects: (record) =>
      service.setVisibilityForObjectsImpl(true, threejsService.getSelectedObjects(), false, record, true, true),
    async tryHideSelectedObjects(record) {
      await pressButton(HIDE, () => isBlockedByTool() || service.setVisibility(false, record));
    },
    async hideSelectedObjects(record) {
      await pressButton(HIDE, () => service.setVisibility(false, record));
    },
    showHideAll: (visible, skipUndo) =>
      service.setVisibilityForObjectsImpl(visible, threejsService.getAllRealObjects(), true, !skipUndo),
    async hideAllWithoutDeselectObjects(visible = false, skipUndo = false) {
      const selected = new Set(threejsService.getSelectedObjects());
      const canChange = (object: SceneObject) => threejsService.isVisible(object.uuid) !== visible;
      const others = threejsService.getAllRealObjects((object) => !selected.has(object) && canChange(object));
      await pressButton(ISOLATE, () =>
        others.length === 0
          ? warn('messages/nothingElseToHide')
          : service.setVisibilityForObjectsImpl(visible, others, false, !skipUndo, true, true),
      );
    },
    async showAll() {
      await pressButton(SHOW_ALL, () => isBlockedByTool() || service.showHideAll(true));
    },
    async hideAll() {
      await pressButton(HIDE_ALL, () => isBlockedByTool() || service.showHideAll(false));
    },
    initializeViewMenu() {
      Services.selectionCommandsService.selectFirstObjectIfNoObjectSelected();
      service.updateHiddenObjectsCounter();
      Services.uiContext.refreshProperties();
    },
    getHiddenObjectsCount: () => hiddenCount,
    updateHiddenObjectsCounter() {
      hiddenCount = threejsService.getAmountOfHiddenObjects();
    },
    getVisibilityFlag: () => flag,
    getVisibilityOption: () => options,
    isIsolateHighlightedByTutorial: () => isAskedByTutorial(ISOLATE.id),
    isHideHighlightedByTutorial: () => isAskedByTutorial(HIDE.id),
    isHideAllHighlightedByTutorial: () => isAskedByTutorial(HIDE_ALL.id),
    isShowAllHighlightedByTutorial: () => isAskedByTutorial(SHOW_ALL.id),
  };
  return service;
});
