import { Vector3 } from 'three';
import type { PlainPoint } from '../../kernel/geometry/contracts';
import { Services } from '../core/services';
import type { Tool } from '../tools/tool';
import type { ToolImplementation } from '../tools/toolImplementation';
import type { AxisEntry, AxisId } from '../ui/controls/axisInputs';
import { makeAxisField, ShownUnit } from './axisFields';
import { PanelMemory } from './panelMemory';
import { TransformPanel } from './transformPanel';

export type NudgeKey = 'addX' | 'minusX' | 'addY' | 'minusY' | 'addZ' | 'minusZ';

/** The tools that transform: their panel, and what their keys do. */
export interface TransformationsService extends ToolImplementation {
  repeatLastTransformationFromHotKey(): Promise<void>;
  /** Makes the last transformation of the mode again, with a word when there is none. */
  repeat(mode?: string): Promise<void>;
  resetPositionFromHotKey(): void;
  /** Brings the selection's origin point to the middle of the floor. */
  resetPositionValues(): void;
  /** Moves the selection by one millimetre, or changes what the tool in use changes by one. */
  transformToNewPosition(key: NudgeKey): false | undefined;
  setTransformationMode(mode: string): Promise<void>;
  makeAxisDataEntry(
    id: AxisId,
    labelText: string,
    labelClass: string,
    value: number,
    min: number,
    max: number,
    visibility?: boolean,
    mode?: string,
    tabindex?: number,
    checkboxDisabled?: boolean,
  ): AxisEntry;
  isPanelOpened(): boolean;
  getOriginSettings(): { layer: string; position: string } | undefined;
}

declare module '../core/services' {
  interface ServiceMap {
    transformationsService: TransformationsService;
  }
}

const NOTICES: Readonly<Record<string, string>> = {
  bend: 'messages/bendToolActivateNotification',
  twist: 'messages/twistToolActivateNotification',
  inflate: 'messages/inflateToolActivateNotification',
};

const NUDGES: Readonly<Record<NudgeKey, PlainPoint>> = {
  addX: { x: 1, y: 0, z: 0 },
  minusX: { x: -1, y: 0, z: 0 },
  addY: { x: 0, y: 1, z: 0 },
  minusY: { x: 0, y: -1, z: 0 },
  addZ: { x: 0, y: 0, z: 1 },
  minusZ: { x: 0, y: 0, z: -1 },
};

const text = (key: string, scope?: object) => Services.localizationService.tryResolveTemplateString(key, scope);

/** Whether a playing tutorial asks for the button; tells the user when it does not. */
function isButtonAllowed(id: string, action: string): boolean {
  const tutorial = Services.tutorialModeService;
  if (!tutorial.isTutorialMode() || tutorial.isButtonPressAvailable(id)) return true;
  Services.notificationsManager.warning(text('messages/tutorials/actionBlockedByTutorial', { action }));
  return false;
}

/** Tells tutorials, the recorded and the playing one, that a button was pressed. */
function reportButton(id: string, name: string, phrase: string, hotKeyId: string): void {
  const { tutorialRecordService: recorder, tutorialModeService: tutorial, hotKeysService } = Services;
  if (recorder.getTutorialRecordingStatus()) {
    recorder.recordPressButton(id, name, phrase, hotKeysService.getHotkeyTextById(hotKeyId), 'transformObject');
  }
  if (tutorial.isTutorialMode()) tutorial.validateButtonPress(id);
}

Services.addFactory('transformationsService', [
  'eventManagerService',
  (events): TransformationsService => {
    const memory = new PanelMemory();
    let panel: TransformPanel | undefined;
    let lastMode: string | undefined;

    const subscriber = events.getSubscriber('services/transformationsService');
    const showValues = () => panel?.showValues();
    const refresh = () => panel?.refresh();
    events.Transformation.ObjectTransformationRunning.subscribe(subscriber, showValues);
    events.Transformation.UpdateTransformationValue.subscribe(subscriber, showValues);
    events.Transformation.ObjectTransformationCompleted.subscribe(subscriber, refresh);
    events.Central.SelectedObjectsLengthChanged.subscribe(subscriber, refresh);
    events.Central.RegionSelectionChanged.subscribe(subscriber, refresh);
    events.Central.UndoRedoUsed.subscribe(subscriber, refresh);
    const changeLimits = () => {
      panel?.updateLimits();
      showValues();
    };
    events.Preferences.UnitsChanged.subscribe(subscriber, changeLimits);
    events.Preferences.GridDimensionChanged.subscribe(subscriber, changeLimits);

    const service: TransformationsService = {
      async activate(tool: Tool) {
        const { objectTransformationsService: engine, mainService, notificationsManager } = Services;
        const mode = tool.getTransformationId();
        const isTaught =
          Services.tutorialRecordService.getTutorialRecordingStatus() || Services.tutorialModeService.isTutorialMode();
        if (isTaught) memory.forget(mode);
        lastMode = mode;
        const set = mainService.getTransformations()._modeMap.get(mode);
        if (set?._bendingPlane) set.setBendingPlane('xz');
        if (NOTICES[mode]) notificationsManager.info(text(NOTICES[mode]));
        await engine.setCurrentTransformationMode(mode);
        engine.applyDefaultOriginPoint(mode);
      },
      async deactivate() {
        panel = undefined;
        Services.mainService.getTransformations().disableManualGizmoPosition();
        await Services.objectTransformationsService.setCurrentTransformationMode('none');
      },
      createUIModel(tool: Tool) {
        const set = Services.mainService.getTransformations()._modeMap.get(tool.getTransformationId());
        if (!set) throw new Error(`The tool ${tool.id} names no set of handles.`);
        panel = new TransformPanel(tool, set, memory);
        return panel;
      },

      repeatLastTransformationFromHotKey: () => service.repeat(),
      async repeat(mode = lastMode) {
        const { repeatTransformationService: store, objectTransformationsService: engine } = Services;
        const canRepeat = mode !== undefined && store.isRepeatLastTransformationAvailableByMode(mode);
        if (!canRepeat || !Services.threejsService.isObjectSelected()) {
          Services.notificationsManager.warning(text('messages/noActionToRepeat'));
          return;
        }
        if (!isButtonAllowed('repeatLastAction', 'Repeat last transformation')) return;
        await engine.repeatLastTransformationByMode(mode);
        reportButton(
          'repeatLastAction',
          'Repeat the last action',
          'repeat last transformation',
          'repeatTransformation',
        );
        refresh();
      },

      resetPositionFromHotKey() {
        if (!isButtonAllowed('centerObject', 'Center object')) return;
        service.resetPositionValues();
        reportButton('centerObject', 'Center object', 'center object', 'transformationCenter');
      },
      resetPositionValues() {
        const { mainService, objectTransformationsService: engine, threejsService } = Services;
        if (!threejsService.isObjectSelected()) return;
        const move = mainService.getTransformations()._moveTransformation;
        const { _mode } = move;
        move.setMode('moveTo');
        move.updateDimensions();
        try {
          engine.applyTypedValues(new Vector3(), 'move', { staysSilent: true });
        } finally {
          move.setMode(_mode);
          mainService.updateHolder();
          refresh();
        }
      },

      transformToNewPosition(key) {
        const { tutorialRecordService, tutorialModeService, notificationsManager } = Services;
        const controller = Services.mainService.getTransformations();
        if (!panel || controller._transforming) return false;
        if (tutorialRecordService.getTutorialRecordingStatus()) {
          notificationsManager.warning(text('messages/tutorials/functionalityBlockedByTutorial'));
          return false;
        }
        if (tutorialModeService.isTutorialMode()) {
          notificationsManager.warning(text('messages/tutorials/optionBlockedByTutorial'));
          return false;
        }
        const set = controller._modeMap.get(panel.mode);
        if (!set) return false;
        set.updateDimensions();
        const target = set._dimensions.clone().add(NUDGES[key]);
        Services.objectTransformationsService.applyTypedValues(target, panel.mode, { isRepeatable: false });
        refresh();
        return undefined;
      },
      setTransformationMode: (mode) => Services.objectTransformationsService.setCurrentTransformationMode(mode),
      makeAxisDataEntry(id, labelText, labelClass, value, min, max, visibility = true, mode = 'move', ...rest) {
        const [tabindex, checkboxDisabled] = rest;
        const unit = new ShownUnit(mode);
        const field = makeAxisField(id, {
          unit,
          mode,
          value,
          min,
          max,
          available: visibility,
          labelClass,
          checkboxDisabled,
        });
        return Object.assign(field, { labelText, tabindex: tabindex ?? field.tabindex });
      },
      isPanelOpened: () => panel !== undefined,
      getOriginSettings: () => panel && { layer: panel.originLayer, position: panel.originPosition },
    };
    return service;
  },
]);
