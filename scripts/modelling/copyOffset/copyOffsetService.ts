/*
 * Registers a service that keeps at most one open panel and ties it to the sidebar, to events and
 * to tutorials. Opening creates the panel if there is none, waits for its stored macros and then
 * shows it; closing drops it, so the next opening starts with a new one. The event handlers look
 * up the panel of the moment, which lets them be subscribed once. The sidebar must have handed
 * over its client before the first opening.
 */
import { Services } from '../../core/services';
import { text, warn } from '../../core/texts';
import { isTutorialPlaying } from '../../tools/tutorialGate';
import type { SidebarClient } from '../../ui/panels/panelsManager';
import { CopyOffsetPanel } from './copyOffsetPanel';
import { type CopyOffsetData, PANEL_NAME, recordClosing } from './macroRecording';
import { removeButtonOf } from './macroTutorial';

const SUBSCRIBER = 'services/copyOffsetService';
const TEMPLATE = '~currentDeployment/modules/tools/copyOffset/templates/copyOffset.html';
/** A tutorial's step for the dialog begins only after that for the button has ended. */
const CONFIRMATION_DELAY = 500;

/** Makes rows and rings of copies by a macro of steps. It is a panel of the sidebar, not a tool. */
interface CopyOffsetService {
  openCopyOffsetPanel(): Promise<void>;
  /** Unfolds what the open panel has for macros. */
  showMacros(): void;
  /** Whether the command that opens the panel can be used. */
  canOpenPanel(): boolean;
  isPanelOpened(): boolean;
  isActive(): void;
  closePanel(): void;
  /** These do what the panel's buttons do, for tutorials. */
  invokeCloseCallback(): void;
  multipleCopies(): Promise<void>;
  invokeAddSegment(): Promise<void>;
  invokeButtonPress(buttonId: string): void;
  clearMacro(): void;
  getCopyOffsetData(): CopyOffsetData;
  /** Ignored while the panel is closed. */
  setCopyOffsetData(data: Partial<CopyOffsetData>): void;
}

declare module '../../core/services' {
  interface ServiceMap {
    copyOffsetService: CopyOffsetService;
  }
}

/**
 * A playing tutorial must expect this very feature. Apart from that, no animation may be
 * recording, no complex transform may be chosen, and something must be selected.
 */
function canOpenPanel(): boolean {
  const { toolsAPI, threejsService, mainService } = Services;
  if (isTutorialPlaying() && toolsAPI.getExpectedByTutorialNonToolFeatureId() !== 'copyOffset') return false;
  const isBusy = mainService.getAnimationRecordingStatus() || toolsAPI.complexTransform.chosen();
  return !isBusy && threejsService.getSelectedObjects().length > 0;
}

function validateButtonPress(buttonId: string): void {
  if (isTutorialPlaying()) Services.tutorialModeService.validateButtonPress(buttonId);
}

Services.addFactory('copyOffsetService', [
  'panelsManager',
  'eventManagerService',
  (panelsManager, { Central, Preferences, ApplicationTools, Tutorial }): CopyOffsetService => {
    // Defined from opening to closing, and so also the answer to whether the panel is open.
    let panel: CopyOffsetPanel | undefined;
    let client: SidebarClient | undefined;
    // Kept beside the panel so that a second opening during the load waits for the same load and
    // does not start another.
    let loading: Promise<void> | undefined;

    // Highlights the title while the tutorial waits for this panel to be closed, and takes the
    // highlight away at other steps.
    function followStep(): void {
      client?.highlightLeftPanelTitle(
        false,
        isTutorialPlaying() && Services.tutorialModeService.isPanelCloseAvailable(PANEL_NAME),
      );
      panel?.refresh();
    }

    // Stops the panel's tutorial part before the reference is dropped, as it could not be reached
    // afterwards. Calling it with no open panel does no harm, since each call is optional.
    function closePanel(): void {
      client?.highlightLeftPanelTitle(false, false);
      client?.hide(true);
      panel?.tutorial.stop();
      panel = undefined;
    }

    function invokeCloseCallback(): void {
      closePanel();
      if (isTutorialPlaying()) Services.tutorialModeService.validatePanelClose(PANEL_NAME);
    }

    async function closeByIcon(): Promise<void> {
      if (isTutorialPlaying() && !Services.tutorialModeService.isPanelCloseAvailable(PANEL_NAME)) {
        warn('messages/tutorials/panelCloseBlockedByTutorial');
        // The rejection tells the caller that the panel was not closed; the user has already had
        // the warning.
        throw false;
      }
      // The data belongs to the panel, so it is recorded before the close callback drops the
      // panel.
      if (panel) recordClosing(panel.data);
      invokeCloseCallback();
    }

    async function openCopyOffsetPanel(): Promise<void> {
      if (!client) throw new Error('The Copy Offsets panel has no sidebar to show in.');
      if (isTutorialPlaying()) Services.tutorialModeService.validateToolActivation('copyOffset');
      if (!panel) {
        panel = new CopyOffsetPanel(client, closeByIcon);
        loading = panel.loadMacros();
      }
      const opened = panel;
      // Each opening starts a new record, even when the panel was open already and keeps its
      // macro.
      opened.data = { macro: null, clearUsed: false };
      await loading;
      // While the macros were loading, the panel may have been closed, or closed and opened anew.
      // Going on would then show a model that is no longer the current one.
      if (panel !== opened) return;
      // A panel that is already on view is only brought to the front, without building its
      // template again.
      if (client.isVisible() && client.hasContent()) client.makeCurrent();
      else await client.showTemplate(TEMPLATE, opened.model, text('messages/copyOffset/title'));
      followStep();
    }

    panelsManager.registerClientForLeftSidebar('copyWithOffsets', 'Copy Offsets', (registered) => {
      client = registered;
    });
    // A change of selection affects only whether copying is possible, so the steps are left alone.
    Central.SelectedObjectsLengthChanged.subscribe(SUBSCRIBER, () => panel?.checkCopying());
    Central.RegionSelectionChanged.subscribe(SUBSCRIBER, () => panel?.checkCopying());
    Central.WorkspaceSettingsApplied.subscribe(SUBSCRIBER, () => panel?.refresh());
    // The unit and the orientation change what the typed numbers mean, so these two events convert
    // the values; a plain refresh would keep the numbers and move the copies.
    Preferences.UnitsChanged.subscribe(SUBSCRIBER, () => panel?.followWorkspace());
    Central.OrientationChanged.subscribe(SUBSCRIBER, () => panel?.followWorkspace());
    ApplicationTools.StateChanged.subscribe(SUBSCRIBER, () => panel?.checkCopying());
    Tutorial.AvailableParametersChanged.subscribe(SUBSCRIBER, () => panel?.refresh());
    Tutorial.TutorialActiveStepChanged.subscribe(SUBSCRIBER, followStep);
    Tutorial.SetToolParametersFromAutoPlay.subscribe(SUBSCRIBER, () => panel?.tutorial.playStep());

    return {
      openCopyOffsetPanel,
      showMacros() {
        const [macros] = client?.findInContent('.copy-offset-macros') ?? [];
        macros?.setAttribute('open', '');
        macros?.scrollIntoView({ block: 'nearest' });
      },
      canOpenPanel,
      closePanel,
      invokeCloseCallback,
      isPanelOpened: () => panel !== undefined,
      isActive() {},
      multipleCopies: async () => panel?.copy(),
      invokeAddSegment: async () => panel?.addStep(),
      // Finds the step whose remove button has this id and removes it without asking the tutorial
      // for leave. An id that matches no step does nothing.
      invokeButtonPress(buttonId) {
        const step = panel?.model.macro.steps.find(({ index }) => removeButtonOf(index) === buttonId);
        if (step) panel?.removeStep(step);
      },
      // Clears at once without showing the dialog, then reports the two presses that a user would
      // have made: the button now, and the confirmation 500 milliseconds later. Whether a tutorial
      // is playing is checked anew for the second.
      clearMacro() {
        panel?.clear();
        validateButtonPress('clearMacro');
        setTimeout(() => validateButtonPress('clearPopUp'), CONFIRMATION_DELAY);
      },
      // The defaults come first, so a closed panel still gives a complete record.
      getCopyOffsetData: () => ({ macro: null, clearUsed: false, ...panel?.data }),
      setCopyOffsetData({ macro = null, clearUsed = false }) {
        if (!panel) return;
        panel.data = { macro, clearUsed };
        // The record calls the operation by another name than the stored steps do. Without a macro
        // this is undefined, and the panel then shows a single move of 0, 0, 0 and one copy.
        const steps = macro?.steps.map(({ operation, x, y, z }) => ({ operationId: operation, x, y, z }));
        panel.showMacro({ steps, amountOfCopies: macro?.amountOfCopies });
        // Has to follow showMacro, which builds new steps that are not yet marked as taught.
        for (const step of panel.model.macro.steps) step.isTaught = macro !== null;
      },
    };
  },
]);
