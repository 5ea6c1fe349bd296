import type { EventManagerService } from '../core/eventManagerService';
import { Services } from '../core/services';
import { text, warn } from '../core/texts';
import type { PickingParameters, RegionPickingModeName } from '../tools/regionPickingModes';
import type { SidebarClient } from '../ui/panels/panelsManager';
import type { LoopOrRingSelectionData } from './faceSelectionService';
import { region } from './regions/regionRecord';
import { loopServiceOf, playLoopClick } from './settings/loopClicks';
import { PickingSettings } from './settings/pickingSettings';
import { FIRST_LIMIT, lockForTutorial } from './settings/settingsModel';
import { FACE_KINDS, MODE_OF } from './widget/widgetModes';

const STORED_MODES = ['findMaterial', 'findPolygon', 'findFace', 'findEdge', 'findVertex', 'findObject'] as const;

/** The state of the panel, as the recorder of tutorials keeps it with each step. */
export interface SelectionSettingsData {
  isPanelOpened: boolean;
  elementsAmount: number;
  lastSelectionMode: RegionPickingModeName | 'none';
  loopOrRingSelected: boolean;
  loopOrRingData: LoopOrRingSelectionData | null;
  selectRatioMax: number;
  segmentsAmountMax: number;
  activePickingModeName: RegionPickingModeName;
  selectionParameters: Record<string, PickingParameters>;
}

/** The panel with the settings of the active way of picking. */
interface SelectionToolService {
  /** Not while a tool's changes wait to be applied. */
  canChangeSettings(): boolean;
  setPickingMode(mode: RegionPickingModeName): void;
  /** The panel shows the mode that is active, and follows when the switch is through. */
  openPanel(mode: RegionPickingModeName, validate?: boolean): void;
  closePanel(): void;
  getSelectionSettings(): SelectionSettingsData;
  setDataFromTutorialUndoRedo(data: SelectionSettingsData): void;
  invokeCloseCallback(): void;
  invokeSelectAll(): void;
  invokeDeselectAll(): void;
  invokeSelectLoose(): void;
  invokeMouseClickOnDetailFromTutorialAutoPlaying(): void;
}

declare module '../core/services' {
  interface ServiceMap {
    selectionToolService: SelectionToolService;
  }
}

const TEMPLATE = '~currentDeployment/modules/selection/templates/selection.html';
const SUBSCRIBER = 'services/selectionToolService';
/** How tutorials name the panel. */
const PANEL_NAME = 'Selection settings';

const listSignals = ({ Central, Region, Tutorial }: EventManagerService) => [
  Central.SelectedObjectsLengthChanged,
  Central.RegionSelectionChanged,
  Central.PickingModeChanged,
  Region.LoopSelectionFirstPick,
  Region.LoopSelectionSecondPick,
  Tutorial.AvailableParametersChanged,
  Tutorial.TutorialActiveStepChanged,
  Tutorial.SetToolParametersFromAutoPlay,
];

class SettingsPanel implements SelectionToolService {
  #client: SidebarClient | undefined;
  /** Those of the last opening. */
  #settings: PickingSettings | undefined;
  #isOpen = false;
  readonly #loop = { elements: 0 };

  constructor() {
    const keep = (client: SidebarClient) => {
      this.#client = client;
    };
    const title = text('tools/view/selectionSettings/text');
    Services.panelsManager.registerClientForLeftSidebar('selectionSettings', title, keep, { showCloseIcon: true });
  }

  canChangeSettings(): boolean {
    return !Services.toolsAPI.complexTransform.chosen();
  }

  setPickingMode(mode: RegionPickingModeName): void {
    const { regionSelectionService: regions, tutorialModeService: player, tutorialRecordService: recorder } = Services;
    if (mode === regions.getActivePickingModeName()) return;
    if (player.isTutorialMode() && !player.isPickingModeChangeAvailable(mode)) return;
    const kind = FACE_KINDS.find((each) => MODE_OF[each] === mode);
    regions.trySetPickingMode(mode, true, kind);
    if (mode === 'findObject' && recorder.getTutorialRecordingStatus()) recorder.forceRecordPickingModeChange();
  }

  openPanel(mode: RegionPickingModeName, validate?: boolean): void {
    const player = Services.tutorialModeService;
    this.setPickingMode(mode);
    this.#show();
    if (validate && player.isTutorialMode()) player.validateButtonPress('selectionSettings');
  }

  closePanel(): void {
    this.#leave();
    this.#client?.highlightLeftPanelTitle(false, false);
    this.#client?.hide(true);
  }

  getSelectionSettings(): SelectionSettingsData {
    const { regionSelectionService: regions, toolsAPI } = Services;
    const tool = this.#settings?.model.tool;
    const lastSelectionMode = this.#settings?.mode.getName() ?? 'none';
    const loops = tool?.loopOrRingSelected ? loopServiceOf(lastSelectionMode) : undefined;
    return {
      isPanelOpened: this.#isOpen,
      elementsAmount: this.#loop.elements,
      lastSelectionMode,
      loopOrRingSelected: tool?.loopOrRingSelected ?? false,
      loopOrRingData: loops?.getLoopOrRingSelectionData() ?? null,
      selectRatioMax: tool?.selectRatio.max ?? FIRST_LIMIT,
      segmentsAmountMax: tool?.segmentsAmount.max ?? FIRST_LIMIT,
      activePickingModeName: regions.getActivePickingModeName(),
      selectionParameters: Object.fromEntries(
        STORED_MODES.map((name) => [name, toolsAPI.regionPickingModes[name].getParameters()]),
      ),
    };
  }

  setDataFromTutorialUndoRedo(data: SelectionSettingsData): void {
    const { lastSelectionMode: mode, selectionParameters, loopOrRingData } = data;
    if (!data.isPanelOpened && this.#isOpen) this.closePanel();
    else if (data.isPanelOpened && !this.#isOpen && mode !== 'none') this.openPanel(mode);
    const settings = this.#settings;
    const before = settings?.mode.getParameters();
    for (const name of STORED_MODES)
      Services.toolsAPI.regionPickingModes[name].setParameters(selectionParameters[name]);
    this.#loop.elements = data.elementsAmount;
    if (loopOrRingData) loopServiceOf(mode)?.setLoopOrRingSelectionFromData(loopOrRingData);
    if (!settings || !before) return;
    settings.model.tool.loopOrRingSelected = data.loopOrRingSelected;
    settings.limit('segmentsAmount', data.segmentsAmountMax);
    settings.limit('selectRatio', data.selectRatioMax);
    if (loopOrRingData && settings.hasOtherPatternThan(before)) settings.renewLoop();
  }

  invokeCloseCallback(): void {
    this.closePanel();
    if (Services.tutorialModeService.isTutorialMode()) Services.tutorialModeService.validatePanelClose(PANEL_NAME);
  }

  invokeSelectAll(): void {
    this.#settings?.model.tool.selectAll();
  }

  invokeDeselectAll(): void {
    this.#settings?.model.tool.deselectAll();
  }

  invokeSelectLoose(): void {
    this.#settings?.model.tool.selectLoose();
  }

  invokeMouseClickOnDetailFromTutorialAutoPlaying(): void {
    playLoopClick().catch(globalThis.reportAppError);
  }

  #show(): void {
    const mode = Services.regionSelectionService.getActivePickingMode();
    if (!mode) return;
    this.#leave();
    this.#settings = new PickingSettings(mode, this.#loop, () => this.#closeByUser());
    this.#isOpen = true;
    const title = mode.getSelectionModeName() || text('tools/view/seletionSettings/text');
    void this.#client?.showTemplate(TEMPLATE, this.#settings.model, title);
    this.#listen(this.#settings);
  }

  #leave(): void {
    const { eventManagerService: events } = Services;
    this.#settings?.mode.onPanelClose();
    this.#isOpen = false;
    for (const signal of listSignals(events)) signal.unsubscribe(events.getSubscriber(SUBSCRIBER));
  }

  async #closeByUser(): Promise<void> {
    const { tutorialModeService: player, tutorialRecordService: recorder } = Services;
    if (player.isTutorialMode() && !player.isPanelCloseAvailable(PANEL_NAME)) {
      warn('messages/tutorials/panelCloseBlockedByTutorial');
      return Promise.reject(false);
    }
    this.#leave();
    if (player.isTutorialMode()) player.validatePanelClose(PANEL_NAME);
    if (!recorder.getTutorialRecordingStatus()) return;
    recorder.registerSelectionChangeIfNeeded();
    recorder.recordPanelClose(PANEL_NAME, 'regionSelection');
  }

  #listen(settings: PickingSettings): void {
    const { eventManagerService: events, regionSelectionService: regions, tutorialModeService: player } = Services;
    const { Central, Region, Tutorial } = events;
    const subscriber = events.getSubscriber(SUBSCRIBER);
    const isOutdated = () => regions.getActivePickingMode() !== settings.mode;
    // A tool may leave another mode behind without a word.
    Central.SelectedObjectsLengthChanged.subscribe(subscriber, () => {
      if (isOutdated()) this.#show();
      else settings.followObjects();
    });
    Central.RegionSelectionChanged.subscribe(subscriber, () => {
      if (region()._verticesToTransform.length === 0) settings.model.tool.loopOrRingSelected = false;
    });
    Central.PickingModeChanged.subscribe(subscriber, () => {
      if (regions.isPickingModePaused()) this.closePanel();
      else if (isOutdated()) this.#show();
    });
    Region.LoopSelectionFirstPick.subscribe(subscriber, () => settings.startLoop());
    Region.LoopSelectionSecondPick.subscribe(subscriber, (count, ...picks) => settings.finishLoop(count, picks));
    Tutorial.AvailableParametersChanged.subscribe(subscriber, () => lockForTutorial(settings.model));
    Tutorial.TutorialActiveStepChanged.subscribe(subscriber, () => {
      this.#client?.highlightLeftPanelTitle(false, player.isTutorialMode() && player.isPanelCloseAvailable(PANEL_NAME));
      lockForTutorial(settings.model);
    });
    Tutorial.SetToolParametersFromAutoPlay.subscribe(subscriber, () => settings.playExpected());
  }
}

Services.addFactory('selectionToolService', () => new SettingsPanel());
