/*
 * Holds the state of one opened panel and carries out what its buttons ask for. Actions change the
 * macro in the model and then go through refresh, which renumbers the steps and works out their
 * limits, units and highlights again. Buttons pass a tutorial check before they act, while copying
 * has its own chain of checks before it hands the macro to copySeries. The values in the macro are
 * in the user's unit and axes, so a change of either must convert them.
 */
import { Services } from '../../core/services';
import { text, warn } from '../../core/texts';
import { inTurn } from '../../core/turns';
import type { MacroCodec, MacrosModel } from '../../tools/parameters/macrosManagerFactory';
import { markWorkspace, readMarkedWorkspace, readWorkspace } from '../../tools/parameters/macroWorkspace';
import {
  isTutorialAtWork,
  isTutorialPlaying,
  listSelectedInTutorialOrder,
  performGated,
} from '../../tools/tutorialGate';
import type { SidebarClient } from '../../ui/panels/panelsManager';
import { askToClearMacro, gateOf } from './clearMacroDialog';
import { checkCopying, copySeries } from './copySeries';
import {
  CopyOffsetMacro,
  CopyOffsetStep,
  hasLengths,
  MOST_COPIES,
  NO_OFFSET,
  OPERATIONS,
  type StoredMacro,
} from './macro';
import { MACRO_TOOL, readStoredMacro } from './macroFile';
import { type CopyOffsetData, recordCopies } from './macroRecording';
import { MacroTutorial, removeButtonOf } from './macroTutorial';

/**
 * A mirror has neither a length nor an entry here, so its unit becomes an empty text.
 */
const OTHER_UNITS: Partial<Record<CopyOffsetStep['operationId'], string>> = {
  rotate: '°',
  twist: '°',
  skew: '%',
  taper: '%',
};

/** The names that a row of the list of steps has in reach. */
type Row = { step: CopyOffsetStep };

/** The panel from its opening to its closing: the macro, and all that its buttons do. */
export class CopyOffsetPanel {
  /**
   * This same object is handed to the template and to the macros manager, so it is changed in
   * place and not replaced.
   */
  readonly model;
  readonly tutorial: MacroTutorial;
  data: CopyOffsetData = { macro: null, clearUsed: false };
  #macros: MacrosModel<CopyOffsetMacro> | undefined;
  #isCopying = false;
  /**
   * The unit and axes in which the present values are written. It must change together with the
   * values, or the next conversion would start from the wrong unit.
   */
  #workspace = readWorkspace();

  constructor(
    private readonly client: SidebarClient,
    closeCallback: () => Promise<void>,
  ) {
    this.model = {
      macro: new CopyOffsetMacro(),
      ...checkCopying(),
      maxAmountOfCopies: MOST_COPIES,
      isTutorialPlaying: isTutorialPlaying(),
      isZUp: readWorkspace().swapsAxes,
      blockedByTutorialsFeatures: {},
      closeCallback,
      submitForm: (event: Event) => event.preventDefault(),
      addOffsets: () => this.addStep(),
      removeFromMacro: (_: Event, { step }: Row) => this.#removeIfAllowed(step),
      validateStepParameters: (_: Event, { step }: Row) => this.#stepChanged(step),
      validateAmountOfCopies: () => this.tutorial.amountChanged(),
      multipleCopies: () => this.copy(),
      restoreDefaultValues: () => this.#restoreDefaults(),
      clearSelectedMacro: () => this.#askToClear(),
    };
    // Created after the model because it takes the model as an argument. The callbacks above that
    // use the tutorial run only later.
    this.tutorial = new MacroTutorial(this.model, () => this.refresh());
  }

  /** Without the stored macros the panel works all the same. */
  async loadMacros(): Promise<void> {
    const codec: MacroCodec<CopyOffsetMacro> = {
      makeEmptyMacro: (count) => new CopyOffsetMacro({}, count),
      // The workspace is stored along with the values, since a bare number such as 50 does not
      // tell its unit.
      packMacro: (macro) => markWorkspace(macro.toStored()),
      unpackMacro: ({ content }) => {
        this.data.clearUsed = true;
        const macro = new CopyOffsetMacro(readStoredMacro(content));
        // The stored values are read as they were written, then converted from the workspace
        // marked in the content to the present one.
        macro.convert(readMarkedWorkspace(content), readWorkspace());
        return macro;
      },
    };
    this.#macros = await Services.macrosManagerFactory.integrateMacrosManagerIntoUI(
      { dataScope: 'services/copyOffsetService', itemType: 'macro' },
      this.model,
      codec,
      {
        loadingMessageId: 'messages/macros/loadingList/copyOffset',
        blockLoadInTutorials: false,
        fileTool: MACRO_TOOL,
        macroShown: () => this.refresh(),
      },
    );
    // Comes after the manager has been assigned, so that the fresh macro is also marked as unsaved
    // there.
    this.showMacro();
  }

  /**
   * Converts the typed values from the remembered workspace to the present one: a move of 50 in
   * millimetres becomes 1.9685 in inches. Calling it without a change of workspace leaves the
   * meaning of the values alone.
   */
  followWorkspace(): void {
    const workspace = readWorkspace();
    this.model.macro.convert(this.#workspace, workspace);
    this.#workspace = workspace;
    this.refresh();
  }

  /**
   * Brings all that is derived from the macro up to date, and has to follow each change of the
   * steps. Tidying comes first because it sets the index of each step, from which the names of the
   * remove buttons are made.
   */
  refresh(): void {
    const { macro } = this.model;
    const { mainService } = Services;
    const { swapsAxes } = readWorkspace();
    this.model.isZUp = swapsAxes;
    macro.tidy();
    for (const step of macro.steps) {
      const { operationId } = step;
      // The limits depend on the operation, the grid and the upward axis, so they are set again
      // even if only one of these has changed.
      step.setLimits(mainService.getGridSize(), swapsAxes ? 'z' : 'y');
      step.unit = hasLengths(operationId) ? mainService.getUnits() : (OTHER_UNITS[operationId] ?? '');
      step.offsetOptions = OPERATIONS.map((value) => ({
        value,
        label: text(`copyOffset/operations/${value}`),
        selected: value === operationId,
      }));
    }
    this.tutorial.highlight();
  }

  /**
   * Writes both the answer and its reason into the model, so the button and its explanation change
   * together.
   */
  checkCopying(): boolean {
    return Object.assign(this.model, checkCopying()).canExecute;
  }

  /** As a macro that is not saved; a new one when none is given. */
  showMacro(stored?: Partial<StoredMacro>): void {
    this.model.macro = new CopyOffsetMacro(stored);
    // There is no manager yet while the stored macros are loading, and a macro can be shown before
    // that.
    this.#macros?.markMacroAsUnsaved();
    this.refresh();
  }

  clear(): void {
    this.data.clearUsed = true;
    this.showMacro();
  }

  addStep(): Promise<void> {
    return performGated({
      ...gateOf('Add option', (player) => player.isAddStepOrSegmentAvailable('copyOffset')),
      perform: () => void this.model.macro.steps.push(new CopyOffsetStep(NO_OFFSET)),
      // A new step starts with index 0, and the refresh that follows gives it its real place.
      report: (player) => player.stepOrSegmentAdded(),
    }).then(() => this.refresh());
  }

  /**
   * Only marks the step. It stays in the list, and the other steps keep their indexes, until
   * dropRemovedSteps runs after a copying with a tutorial at work.
   */
  removeStep(step: CopyOffsetStep): void {
    step.removed = true;
    if (isTutorialPlaying()) Services.tutorialModeService.validateButtonPress(removeButtonOf(step.index));
    this.refresh();
  }

  async copy(): Promise<void> {
    await inTurn(() => this.#copy());
  }

  async #copy(): Promise<void> {
    if (isTutorialPlaying() && !Services.tutorialModeService.isButtonPressAvailable('multipleCopies')) {
      warn('messages/tutorials/actionFinalizationBlockedByTutorial');
      return;
    }
    // Checked again here, because tutorials and other callers reach this method without the
    // panel's button.
    if (this.#isCopying || !this.checkCopying()) return;
    this.refresh();
    // Only a form that reports an invalid field stops the copying; without a form the comparison
    // is with undefined, and it goes on.
    if (this.client.getContentHolder().querySelector('form')?.reportValidity() === false) return;
    // Locked objects count for checkCopying but are left out here, so a selection of nothing but
    // locked objects gets as far as this warning.
    const objects = listSelectedInTutorialOrder().filter(({ locked }) => !locked);
    if (objects.length === 0) {
      warn('messages/noSelectedObject');
      return;
    }
    const { tutorialRecordService: recorder } = Services;
    if (recorder.getTutorialRecordingStatus()) recorder.registerSelectionChangeIfNeeded();
    this.#isCopying = true;
    const isCopied = await copySeries(objects, this.model.macro.toCopyForm(readWorkspace()));
    this.#isCopying = false;
    if (isCopied && isTutorialAtWork()) this.#tellTutorial();
  }

  /**
   * The record is made while removed steps are still in the macro, since afterwards they could no
   * longer be told of. Dropping them renumbers the rest: of steps 0, 1 and 2 with 1 removed, step
   * 2 becomes 1.
   */
  #tellTutorial(): void {
    const { macro } = this.model;
    const { tutorialModeService: player, tutorialRecordService: recorder } = Services;
    if (recorder.getTutorialRecordingStatus()) this.data = recordCopies(this.data, macro);
    macro.dropRemovedSteps();
    if (isTutorialPlaying()) {
      player.refreshObjectsMap();
      player.validateButtonPress('multipleCopies');
    }
    this.refresh();
  }

  #stepChanged(step: CopyOffsetStep): void {
    this.refresh();
    this.tutorial.stepChanged(step);
  }

  #removeIfAllowed(step: CopyOffsetStep): Promise<void> {
    const gate = gateOf('Remove macro option', (player) => player.isButtonPressAvailable(removeButtonOf(step.index)));
    return performGated({ ...gate, perform: () => this.removeStep(step) });
  }

  /**
   * Replaces the steps alone; the name and the amount of copies stay as they are.
   */
  #restoreDefaults(): void {
    this.model.macro.steps = [new CopyOffsetStep(NO_OFFSET)];
    this.refresh();
  }

  #askToClear(): Promise<void> {
    return performGated({
      ...gateOf('Clear', (player) => player.isButtonPressAvailable('clearMacro')),
      // Performing means opening the dialog, not clearing. The macro changes only when a button
      // there calls one of these two callbacks.
      perform: () =>
        askToClearMacro(
          () => this.clear(),
          async () => this.#macros?.saveMacro(),
        ),
      report: (player) => player.validateButtonPress('clearMacro'),
    });
  }
}
